// Ripples that the sea has left in the sand: 0 the sand, 1 its shadows, 2 the light, 3 the sky in the water between them.
vec2 bendRipples(vec2 p) { return p + 0.2 * vec2(clouds(p * 1.1 + seed, 3), clouds(p * 1.1 + seed + 6.0, 3)); }

float ripples(vec2 p) {
  vec2 q = bendRipples(rotation(-0.32) * p);
  float phase = q.y * 17.0 + 1.5 * noise(q * vec2(1.4, 2.2)) + 0.5 * noise(q * 5.0);
  float wave = 0.5 + 0.5 * sin(2.0 * PI * phase / 2.4 + 0.7 * sin(2.0 * PI * phase / 2.4));
  float strength = 0.55 + 0.6 * noise(q * vec2(1.2, 2.4) + 4.0);
  return 0.017 * wave * strength + 0.05 * clouds(q * 0.9, 3) + 0.0003 * noise(p * 150.0);
}

vec3 paint(vec2 p) {
  float reach = 0.0012;
  float height = ripples(p);
  vec2 slope = vec2(ripples(p + vec2(reach, 0)) - height, ripples(p + vec2(0, reach)) - height) / reach;
  float lit = dot(normalize(vec3(-slope, 0.55)), normalize(vec3(-0.35, 0.8, 0.45)));
  vec3 color = mix(colors[1], colors[0], smoothstep(0.05, 0.85, lit));
  color += colors[2] * 0.32 * pow(max(lit, 0.0), 7.0);
  float level = 0.004 + 0.02 * clouds(p * 0.8 + 11.0, 3);
  float water = smoothstep(0.0, 0.006, level - height + 0.002);
  vec3 mirror = mix(colors[3], colors[2], smoothstep(0.2, 1.0, p.y) * 0.7) * (0.9 + 0.3 * clouds(p * vec2(3.0, 9.0), 3));
  return mix(color, mirror, 0.8 * water) * (0.88 + 0.24 * p.y);
}
