// Clouds before an open sky: 0 and 1 the sky from top to bottom, 2 the lit and 3 the shaded side of the clouds, 4 the sun.
// Settings: cover, size, sun's x and y.
/** Round heaps with sharp furrows between them. */
float heaps(vec2 p) {
  float sum = 0.0;
  float strength = 0.5;
  for (int octave = 0; octave < 8; octave++) {
    sum += strength * abs(noise(p));
    p = NEXT_OCTAVE * p + 5.7;
    strength *= 0.52;
  }
  return sum;
}

float density(vec2 p) {
  vec2 q = p * settings[1];
  q += 0.18 * vec2(clouds(q * 1.7, 3), clouds(q * 1.7 + 5.0, 3));
  float puffs = 0.75 * heaps(q * 2.1 + seed) + 1.15 * clouds(q * 0.8 + seed, 3) + 0.2;
  return puffs - (1.0 - settings[0]) + 0.34 * smoothstep(0.75, 0.05, p.y);
}

vec3 paint(vec2 p) {
  vec2 sun = vec2(settings[2] * size.x / size.y, settings[3]);
  vec3 color = mix(colors[1], colors[0], pow(smoothstep(0.0, 1.0, p.y), 0.9));
  float away = length(p - sun);
  color += colors[4] * (0.35 * exp(-away * 3.0) + 0.25 * exp(-away * 12.0));
  float wisps = clouds(rotation(0.25) * p * vec2(1.0, 4.2) + 7.0, 6);
  color = mix(color, colors[2], 0.45 * smoothstep(0.05, 0.6, wisps));
  vec2 toSun = normalize(sun - p);
  float cloud = density(p);
  float shadow = 0.0;
  for (float step = 1.0; step <= 6.0; step++) shadow += max(density(p + toSun * step * 0.022), 0.0);
  float lit = exp(-shadow * 0.75) + 0.25 * smoothstep(0.3, 0.0, cloud);
  vec3 body = mix(colors[3], colors[2], clamp(lit, 0.0, 1.0)) + colors[4] * 0.3 * lit * exp(-away * 2.0);
  return mix(color, body, smoothstep(0.0, 0.22, cloud));
}
