// Glass discs before each other: 0 and 1 the ground, 2 to 5 the discs, 6 the light on their rims.
// Settings: discs, size, depth of the shadows.
vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec3 color = mix(colors[0], colors[1], smoothstep(0.0, 1.1, p.y * 0.7 + 0.3 * p.x / width));
  for (float index = 0.0; index < settings[0]; index++) {
    float t = index / (settings[0] - 1.0);
    float turn = 2.4 * index + seed;
    vec2 center = vec2(width * (0.12 + 0.8 * fract(index * 0.618 + 0.1)), 0.5 + 0.42 * sin(turn));
    float radius = settings[1] * mix(0.62, 0.2, t) * (0.8 + 0.4 * hash(vec2(index, seed)));
    vec2 q = p - center;
    float inside = radius - length(q);
    float shadow = length(q - vec2(0.02, -0.045)) - radius;
    color *= 1.0 - settings[2] * exp(-max(shadow, 0.0) * 13.0) * step(inside, 0.0);
    float at = t * 3.0;
    vec3 tint = at < 1.0 ? mix(colors[2], colors[3], at) : at < 2.0 ? mix(colors[3], colors[4], at - 1.0) : mix(colors[4], colors[5], at - 2.0);
    float across = dot(q / radius, normalize(vec2(-0.5, 0.85)));
    vec3 disc = tint * (0.78 + 0.42 * across);
    disc = mix(disc, color * (0.7 + tint), 0.3 + 0.3 * smoothstep(0.2, -1.0, across));
    float rim = max(inside, 0.0);
    disc += colors[6] * (0.55 * exp(-rim * 240.0) + 0.14 * exp(-rim * 26.0)) * smoothstep(-0.5, 1.0, across);
    color = mix(color, disc, smoothstep(-grain(), grain(), inside));
  }
  return color;
}
