// Bent sheets that lie over each other: 0 and 1 behind them, 2 to 5 from the first sheet to the last, 6 the light.
// Settings: sheets, bend, turn, distance, shadow, sheen, fan (the sheets turn about a point).
vec3 sheetColor(float t) {
  float at = t * 3.0;
  if (at < 1.0) return mix(colors[2], colors[3], at);
  if (at < 2.0) return mix(colors[3], colors[4], at - 1.0);
  return mix(colors[4], colors[5], at - 2.0);
}

vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec2 q = p - vec2(width * 0.5, 0.5);
  vec3 color = mix(colors[0], colors[1], smoothstep(-0.6, 0.7, q.y + 0.35 * q.x));
  float sheets = settings[0];
  for (float index = 0.0; index < sheets; index++) {
    float t = index / (sheets - 1.0);
    vec2 r = rotation(settings[2] + settings[6] * (t - 0.5)) * (q - vec2(0.0, -0.9 * step(0.01, abs(settings[6]))));
    r.y -= 0.9 * step(0.01, abs(settings[6]));
    float along = r.x * 1.1 + index * 0.37 + seed;
    float edge = mix(0.62, -0.62, t) * settings[3];
    edge += settings[1] * (sin(along * 1.7) * 0.6 + sin(along * 2.9 + 1.3 * index) * 0.28 + 0.35 * noise(vec2(along * 0.8, index * 3.7)));
    float slope = settings[1] * (cos(along * 1.7) * 1.1 + cos(along * 2.9 + 1.3 * index) * 0.9);
    float away = (r.y - edge) / sqrt(1.0 + slope * slope);
    float outside = max(away, 0.0);
    color *= 1.0 - settings[4] * (0.55 * exp(-outside * 26.0) + 0.45 * exp(-outside * 7.0)) * step(0.0, away);
    float depth = clamp(-away * 1.9, 0.0, 1.0);
    vec3 sheet = sheetColor(t);
    float turned = 0.5 + 0.5 * sin(along * 1.7 + 2.2 + t * 2.0);
    vec3 lit = mix(sheet * 0.62, sheet * 1.18, turned);
    lit = mix(lit, colors[6], settings[5] * (0.5 * exp(-depth * 42.0) + 0.3 * turned * exp(-depth * 5.0)));
    lit *= 1.0 - 0.3 * depth;
    color = mix(color, lit, smoothstep(grain(), -grain(), away));
  }
  return color;
}
