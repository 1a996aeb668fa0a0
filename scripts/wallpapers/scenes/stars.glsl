// A night sky with the band of the galaxy: 0 the sky, 1 to 3 the band from its rim to its core, 4 the stars, 5 the dust.
vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec2 q = rotation(0.5) * (p - vec2(width * 0.5, 0.5));
  float band = q.y + 0.1 * clouds(q * 1.5 + seed, 3);
  float core = exp(-band * band * 15.0);
  float cloud = clouds(q * vec2(2.0, 3.4) + 2.0, 7);
  float dust = smoothstep(0.02, 0.42, clouds(q * vec2(2.6, 5.0) + 0.6 * cloud + 9.0, 7) + 0.22 * exp(-band * band * 260.0)) * core;
  vec3 color = mix(colors[0], colors[1], core * (0.55 + 0.6 * cloud));
  color = mix(color, colors[2], pow(core, 2.6) * smoothstep(-0.25, 0.5, cloud) * 0.8);
  color += colors[3] * 0.5 * pow(core, 9.0) * smoothstep(-0.3, 0.6, cloud) * exp(-q.x * q.x * 1.5);
  color = mix(color, colors[5], 0.8 * dust);
  for (float layer = 0.0; layer < 4.0; layer++) {
    vec2 at = p * mix(165.0, 16.0, layer / 3.0) + layer * 31.0;
    vec2 cell = floor(at);
    float chance = hash(cell + seed);
    float brightness = pow(chance, mix(16.0, 26.0, layer / 3.0)) * (0.45 + 1.1 * core * (1.0 - layer / 3.0));
    float radius = mix(0.16, 0.035, layer / 3.0);
    float away = length(at - cell - 0.25 - 0.5 * hash2(cell + 3.0));
    vec3 tint = mix(vec3(0.72, 0.83, 1.0), vec3(1.0, 0.85, 0.68), hash(cell + 60.0));
    color += colors[4] * tint * brightness * (1.0 - 0.7 * dust) * (1.7 * smoothstep(radius, radius * 0.3, away) + 0.35 * step(2.5, layer) * exp(-away * 26.0));
  }
  return color;
}
