// Mountains in watercolour: 0 the paper, 1 the sky's wash, 2 the far and 3 the near mountains, 4 the sun.
// Settings: mountains, height.
float pigment(vec2 p, float index) {
  float blot = clouds(p * 2.4 + index * 6.0, 5);
  float backrun = smoothstep(0.0, 0.045, abs(clouds(p * 1.5 + index * 9.0, 6) - 0.08));
  return (0.75 + 0.55 * blot) * mix(1.28, 1.0, backrun);
}

vec3 paint(vec2 p) {
  float width = size.x / size.y;
  float tooth = clouds(p * 170.0, 3);
  vec3 color = colors[0];
  float wash = smoothstep(0.35, 1.1, p.y + 0.25 * clouds(p * 1.4 + 4.0, 5)) * pigment(p, 20.0);
  color = mix(color, colors[1], clamp(wash, 0.0, 1.0) * 0.85);
  float away = length(p - vec2(width * 0.68, 0.7)) + 0.012 * clouds(p * 9.0, 4);
  color = mix(color, colors[4], smoothstep(0.092, 0.087, away) * 0.75 * pigment(p, 30.0));
  for (float index = 0.0; index < settings[0]; index++) {
    float t = index / (settings[0] - 1.0);
    float line = mix(0.5, 0.02, t) + settings[1] * crests(vec2(p.x * mix(1.5, 0.8, t) + index * 7.3, index * 3.1 + seed), 5);
    line += 0.008 * clouds(vec2(p.x * 22.0, index), 4);
    float below = line - p.y;
    vec3 paint = mix(colors[2], colors[3], t);
    float load = mix(0.85, 0.12, smoothstep(0.0, mix(0.3, 0.5, t), below + 0.08 * clouds(p * 3.0 + index, 4)));
    load = (load + 0.3 * exp(-below * 190.0)) * pigment(p, index) * (1.0 + 0.13 * tooth);
    color = mix(color, color * mix(vec3(1), paint, clamp(load, 0.0, 1.0)), smoothstep(-grain(), 2.0 * grain(), below));
  }
  return color * (1.0 + 0.035 * tooth);
}
