// Wooded ridges that fade into the distance: 0 and 1 the sky from top to horizon, 2 the farthest and 3 the nearest ridge,
// 4 the haze between them, 5 the sun.
// Settings: ridges, height, roughness, sun's x and y.
float ridgeTop(float x, float index, float t) {
  vec2 at = vec2(x * mix(2.4, 0.9, t) + index * 13.7, index * 5.1 + seed);
  float line = mix(0.5 + 0.6 * clouds(at * 0.7, 4), crests(at * 0.8, 5), settings[2]);
  float trees = mix(0.001, 0.011, t) * (0.5 + crests(vec2(x * mix(160.0, 46.0, t), index * 3.0), 3));
  return mix(0.55, -0.1, pow(t, 1.1)) + settings[1] * mix(0.6, 1.0, t) * line + trees;
}

vec3 paint(vec2 p) {
  vec3 color = mix(colors[1], colors[0], pow(smoothstep(0.35, 1.05, p.y), 0.8));
  float away = length(p - vec2(settings[3] * size.x / size.y, settings[4]));
  color += colors[5] * (0.45 * exp(-away * 3.5) + 0.5 * exp(-away * 16.0));
  float veil = clouds(vec2(p.x * 1.1, p.y * 5.5) + 3.0, 6);
  color = mix(color, colors[5], 0.45 * smoothstep(0.0, 0.6, veil) * smoothstep(0.45, 0.75, p.y));
  for (float index = 0.0; index < settings[0]; index++) {
    float t = index / (settings[0] - 1.0);
    float below = ridgeTop(p.x, index, t) - p.y;
    vec3 slope = mix(colors[2], colors[3], pow(t, 0.8));
    slope *= 1.0 + 0.22 * t * clouds(vec2(p.x * 9.0, below * 14.0 + index * 7.0), 5);
    slope = mix(slope, colors[4] + colors[5] * 0.25 * exp(-away * 2.0), smoothstep(0.0, mix(0.14, 0.42, t), below) * mix(0.8, 0.35, t));
    color = mix(color, slope, smoothstep(-grain(), grain(), below));
  }
  return color;
}
