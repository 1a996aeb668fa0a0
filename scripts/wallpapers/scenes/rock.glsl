// Rock in a raking light: 0 to 3 its layers, 4 the light, 5 the shadow.
// Settings: layers, bend, how far the layers stand out, roughness, angle.
float layerAt(vec2 p) {
  vec2 q = rotation(settings[4]) * p;
  vec2 bend = vec2(clouds(q * 0.8 + seed, 3), clouds(q * 0.8 + seed + 8.0, 3));
  return (q.y + settings[1] * bend.x + 0.35 * settings[1] * bend.y * q.x) * settings[0];
}

float relief(vec2 p) {
  float layer = layerAt(p);
  float index = floor(layer);
  float f = layer - index;
  float step = mix(hash(vec2(index, 1)), hash(vec2(index + 1.0, 1)), smoothstep(0.55, 1.0, f));
  return settings[2] * step * 0.06 + settings[3] * (0.03 * clouds(p * vec2(4.0, 7.0), 8) + 0.012 * crests(p * 6.0, 6));
}

vec3 paint(vec2 p) {
  float layer = layerAt(p);
  float tone = 0.5 + 0.5 * noise(vec2(layer * 0.7, seed)) + 0.35 * noise(vec2(layer * 3.1, 5.0)) + 0.12 * noise(vec2(layer * 13.0, 9.0));
  float at = clamp(tone, 0.0, 1.0) * 3.0;
  vec3 stone = at < 1.0 ? mix(colors[0], colors[1], at) : at < 2.0 ? mix(colors[1], colors[2], at - 1.0) : mix(colors[2], colors[3], at - 2.0);
  float reach = 0.0015;
  vec2 slope = vec2(relief(p + vec2(reach, 0)) - relief(p - vec2(reach, 0)), relief(p + vec2(0, reach)) - relief(p - vec2(0, reach))) / (2.0 * reach);
  float lit = dot(normalize(vec3(-slope, 0.8)), normalize(vec3(-0.55, 0.75, 0.62)));
  stone *= 1.0 + 0.16 * settings[3] * clouds(p * 24.0, 4);
  vec3 color = mix(colors[5] * stone, stone, smoothstep(-0.1, 0.85, lit));
  color += colors[4] * stone * 0.9 * pow(max(lit, 0.0), 3.0);
  float broad = clouds(p * 0.9 + 3.0, 3);
  return color * (0.82 + 0.55 * broad + 0.25 * p.y);
}
