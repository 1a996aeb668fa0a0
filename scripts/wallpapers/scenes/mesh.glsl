// Colours that run into each other, 0 to 5. Settings: warp, folds, grain, size of the grain.
vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec2 q = vec2(p.x / width, p.y);
  vec2 bend = vec2(clouds(p * 0.7 + seed, 3), clouds(p * 0.7 + seed + 12.0, 3));
  q += settings[0] * bend + 0.4 * settings[0] * vec2(clouds(p * 1.3 + 2.0 * bend, 3), clouds(p * 1.3 + 2.0 * bend + 8.0, 3));
  vec3 sum = vec3(0);
  float total = 0.0;
  for (int index = 0; index < 6; index++) {
    vec2 place = vec2(mod(float(index) * 0.38197 * 2.0 + 0.12 + seed * 0.13, 1.0), fract(float(index) * 0.618 + 0.2));
    float weight = 1.0 / (0.0015 + pow(length((q - place) * vec2(1.25, 1.0)), 3.6));
    sum += colors[index] * weight;
    total += weight;
  }
  vec3 color = sum / total;
  float fold = sin(9.0 * (q.x * 0.7 + q.y) + 6.0 * bend.y);
  color *= 1.0 + settings[1] * fold * smoothstep(-0.3, 0.6, clouds(p * 0.8, 2) + 0.2);
  if (settings[2] > 0.0) {
    vec2 cell = p * 2160.0 / settings[3];
    color *= 1.0 + settings[2] * (hash(cell) + hash(cell + 50.0) - 1.0);
  }
  return color;
}
