// Threads of light in the dark: 0 and 1 the ground, 2 to 4 the light. Settings: threads, spread, glow.
vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec3 color = mix(colors[0], colors[1], smoothstep(1.3, 0.0, length((p - vec2(width * 0.62, 0.48)) * vec2(0.8, 1.3))));
  float x = p.x / width;
  for (float index = 0.0; index < settings[0]; index++) {
    float t = index / (settings[0] - 1.0);
    float pinch = 0.12 + 1.25 * pow(abs(x - 0.36), 1.3);
    float line = 0.5 + 0.16 * sin(x * 4.2 + seed) + settings[1] * (t - 0.5) * pinch * 1.5;
    line += 0.05 * sin(x * (6.0 + 3.0 * t) + t * 5.0) + 0.03 * noise(vec2(x * 5.0, t * 3.0));
    float slope = 0.16 * 4.2 * cos(x * 4.2 + seed) / width;
    float away = abs(p.y - line) / sqrt(1.0 + slope * slope);
    vec3 light = ramp3(colors[2], colors[3], colors[4], t + 0.25 * sin(x * 5.0));
    float strength = (0.35 + 0.65 * hash(vec2(index, 3))) * (0.45 + 0.55 * sin(x * 3.0 + index * 0.31));
    color += light * max(strength, 0.08) * (0.55 * smoothstep(0.0011, 0.0, away) + settings[2] * 0.045 * exp(-away * 70.0) + settings[2] * 0.012 * exp(-away * 14.0));
  }
  return color / (1.0 + 0.25 * color);
}
