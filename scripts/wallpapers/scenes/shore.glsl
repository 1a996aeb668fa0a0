// A beach from above: 0 dry and 1 wet sand, 2 shallow and 3 deep water, 4 foam, 5 the light on the waves.
// Settings: angle of the shore, its place, glitter.
float lace(vec2 p) {
  p += 0.35 * vec2(noise(p * 1.7), noise(p * 1.7 + 9.0));
  float threads = 1.0 - abs(noise(p * 2.3));
  return smoothstep(0.8, 0.98, max(threads, 1.0 - abs(noise(p * 4.9 + 7.0))));
}

vec3 paint(vec2 p) {
  vec2 q = rotation(settings[0]) * (p - vec2(size.x / size.y * 0.5, 0.5));
  float shore = q.y - settings[1] + 0.13 * noise(vec2(q.x * 1.1, seed)) + 0.035 * noise(vec2(q.x * 4.3, seed + 4.0));
  float sandGrain = clouds(q * vec2(5.0, 9.0), 6);
  vec3 sand = colors[0] * (1.0 + 0.1 * sandGrain + 0.05 * noise(q * 90.0));
  sand = mix(sand, colors[1], smoothstep(-0.17, -0.02, shore + 0.02 * sandGrain));
  float depth = max(shore, 0.0);
  vec3 water = mix(colors[2], colors[3], 1.0 - exp(-depth * 2.6));
  float caustics = pow(1.0 - abs(noise(q * 13.0 + 1.4 * vec2(noise(q * 6.0), noise(q * 6.0 + 5.0)))), 6.0);
  water += colors[5] * 0.28 * caustics * exp(-depth * 4.5);
  float swell = clouds(vec2(q.x * 2.2, shore * 11.0) + 2.0, 5);
  water *= 1.0 + 0.3 * swell;
  water += colors[5] * settings[2] * smoothstep(0.34, 0.62, clouds(vec2(q.x * 16.0, shore * 52.0), 4)) * smoothstep(0.0, 0.5, depth);
  vec3 color = mix(sand, mix(sand * 0.82, water, smoothstep(0.0, 0.13, shore)), smoothstep(-grain(), 2.0 * grain(), shore));
  color *= 1.0 - 0.16 * exp(-abs(shore + 0.006) * 150.0) * step(shore, 0.0);
  for (float wave = 0.0; wave < 4.0; wave++) {
    float front = shore - wave * 0.15 - 0.05 * noise(vec2(q.x * 1.6 + wave * 7.0, seed + wave)) * (1.0 + wave * 0.4);
    float strength = (wave < 0.5 ? 1.0 : 0.85 - 0.17 * wave) * smoothstep(-0.35, 0.2, noise(vec2(q.x * 0.9 + wave * 5.0, wave)) + (wave < 0.5 ? 1.0 : 0.05));
    float crest = smoothstep(-2.0 * grain(), 0.004, front) * exp(-max(front, 0.0) * 95.0);
    float trail = smoothstep(0.0, 0.01, front) * exp(-max(front, 0.0) * mix(17.0, 26.0, wave / 3.0));
    float foam = max(crest * 1.1, trail * (0.18 + lace(vec2(q.x, front * 1.4 + wave) * 9.0)));
    color = mix(color, colors[4], clamp(foam, 0.0, 1.0) * strength);
  }
  return color;
}
