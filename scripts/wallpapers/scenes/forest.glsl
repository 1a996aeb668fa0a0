// Tall trunks in the mist: 0 the light, 1 the mist, 2 the far and 3 the near bark, 4 the lit side of the bark, 5 the ground.
// Settings: sun's x, strength of its rays, mist.
vec3 paint(vec2 p) {
  vec2 sun = vec2(settings[0] * size.x / size.y, 0.92);
  vec2 toSun = p - sun;
  float away = length(toSun);
  vec3 color = mix(colors[1], colors[0], exp(-away * 1.5));
  for (float index = 0.0; index < 7.0; index++) {
    float t = index / 6.0;
    float spacing = mix(0.05, 0.46, t * t);
    float cell = floor(p.x / spacing + index * 0.37);
    for (float near = -1.0; near <= 1.0; near++) {
      vec2 key = vec2(cell + near, index * 11.0 + seed);
      if (hash(key + 5.0) < 0.22) continue;
      float center = (cell + near + 0.5 - index * 0.37 + 0.62 * (hash(key) - 0.5)) * spacing;
      float side = clamp((sun.x - center) * 9.0, -1.0, 1.0);
      center += 0.03 * t * (hash(key + 2.0) - 0.5) * p.y;
      float foot = mix(0.33, -0.02, t) + 0.02 * hash(key + 8.0);
      float width = spacing * mix(0.09, 0.16, t) * (0.65 + 0.6 * hash(key + 3.0));
      width *= 1.0 - 0.25 * p.y + 0.9 * exp(-max(p.y - foot, 0.0) * mix(34.0, 11.0, t));
      float across = (p.x - center) / width;
      if (abs(across) > 1.4) continue;
      float grooves = clouds(vec2(across * 3.2 + hash(key) * 40.0, p.y * mix(9.0, 2.4, t)), 5);
      float edge = (1.0 - abs(across) + 0.05 * grooves) * width;
      float round = sqrt(max(1.0 - across * across, 0.0));
      float lit = clamp(0.5 * round + 0.85 * across * side, 0.0, 1.0);
      vec3 bark = mix(colors[2], colors[3], t);
      bark = mix(bark, colors[4], lit * 0.75 * exp(-abs(sun.x - center) * 0.7)) * (1.0 + 1.3 * t * grooves);
      color = mix(color, bark, smoothstep(-grain(), grain(), edge));
    }
    float floorLine = mix(0.36, 0.02, t) + 0.03 * clouds(vec2(p.x * mix(5.0, 1.6, t), index), 3);
    floorLine += mix(0.003, 0.05, t) * crests(vec2(p.x * mix(60.0, 11.0, t), index * 4.0), 5);
    if (p.y > floorLine + 0.01) {
      color = mix(color, mix(colors[1], colors[0], exp(-away * 1.9)), settings[2] * (1.0 - t) * (0.5 + 0.25 * clouds(p * 2.0 + index, 3)));
      continue;
    }
    vec3 fern = colors[5] * (0.75 + 0.9 * clouds(p * mix(60.0, 14.0, t), 5)) * mix(1.5, 0.55, t);
    fern = mix(fern, colors[0], 0.3 * exp(-away * 1.6) * (1.0 - t));
    color = mix(color, fern, smoothstep(-2.0 * grain(), 2.0 * grain(), floorLine - p.y));
    color = mix(color, mix(colors[1], colors[0], exp(-away * 1.9)), settings[2] * (1.0 - t) * (0.5 + 0.25 * clouds(p * 2.0 + index, 3)));
  }
  float angle = atan(toSun.x, -toSun.y);
  float shafts = smoothstep(-0.3, 1.1, noise(vec2(angle * 5.0, seed)) + 0.4 * noise(vec2(angle * 13.0, 4.0)));
  return color + colors[0] * settings[1] * shafts * exp(-away * 1.3) * smoothstep(0.0, 0.2, away);
}
