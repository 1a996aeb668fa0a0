// Folded cloth: 0 the depth of the folds, 1 and 2 the cloth, 3 the light. Settings: folds, turn, softness.
float cloth(vec2 p) {
  vec2 q = rotation(settings[1]) * p;
  vec2 bend = vec2(clouds(q * 0.55 + seed, 2), clouds(q * 0.55 + seed + 6.0, 2));
  vec2 fine = vec2(clouds(q * 0.9 + 1.8 * bend, 2), clouds(q * 0.9 + 1.8 * bend + 3.0, 2));
  float phase = settings[0] * (q.y + 0.75 * bend.x + 0.3 * fine.y) + 1.6 * fine.x;
  return sin(phase) * 0.5 + 0.24 * sin(phase * 2.0 + 3.0 * bend.y) + 0.08 * sin(phase * 4.3 + 5.0 * fine.x);
}

vec3 paint(vec2 p) {
  float reach = 0.002;
  float height = cloth(p);
  vec2 slope = vec2(cloth(p + vec2(reach, 0)) - height, cloth(p + vec2(0, reach)) - height) / reach;
  vec3 normal = normalize(vec3(-slope * settings[2], 1));
  vec3 light = normalize(vec3(-0.45, 0.7, 0.6));
  float lit = dot(normal, light);
  vec3 base = mix(colors[1], colors[2], smoothstep(0.0, 1.0, 0.35 * p.x + 0.4 * p.y + 0.25 * height));
  vec3 color = mix(colors[0], base, smoothstep(-0.35, 0.75, lit + 0.18 * height));
  float shine = pow(max(dot(normal, normalize(light + vec3(0, 0, 1))), 0.0), 22.0);
  return color + colors[3] * 0.42 * shine + colors[3] * 0.08 * max(lit, 0.0);
}
