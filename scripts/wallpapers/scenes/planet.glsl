// The edge of a planet: 0 space, 1 the rim of the air, 2 the air near the ground, 3 sea, 4 land, 5 clouds, 6 the sun.
// Settings: sun's x, daylight, stars, lights of the cities.
vec3 paint(vec2 p) {
  float width = size.x / size.y;
  vec2 center = vec2(width * 0.5, -1.62);
  float radius = 2.12;
  float height = length(p - center) - radius;
  vec2 sun = vec2(settings[0] * width, 0.53);
  float toSun = length(p - sun);
  float day = settings[1] * exp(-toSun * 0.55) + 0.06;
  vec3 color = colors[0];
  vec2 at = p * 150.0;
  vec2 cell = floor(at);
  color += settings[2] * pow(hash(cell), 22.0) * smoothstep(0.16, 0.04, length(at - cell - 0.25 - 0.5 * hash2(cell))) * smoothstep(0.04, 0.2, height);
  vec2 toCenter = (p - center) / radius;
  float bulge = sqrt(max(1.0 - dot(toCenter, toCenter), 0.0));
  vec2 map = toCenter / (0.3 + bulge) * 3.0 + seed;
  vec3 ground = mix(colors[3], colors[4], smoothstep(-0.02, 0.2, clouds(map * 1.3, 8)) * (0.8 + 0.6 * clouds(map * 5.0, 6)));
  float cover = clouds(map * vec2(1.6, 2.6) + 0.8 * vec2(clouds(map * 1.4, 4), clouds(map * 1.4 + 4.0, 4)), 8);
  float lit = day * (0.35 + 1.1 * smoothstep(0.0, 0.55, bulge));
  vec3 cities = colors[6] * settings[3] * smoothstep(0.5, 0.95, crests(map * 4.0, 5)) * smoothstep(0.0, 0.1, clouds(map * 1.3, 5)) * pow(hash(map * 210.0), 3.0);
  ground = mix(ground, colors[5], smoothstep(0.03, 0.4, cover)) * lit + cities * (1.0 - smoothstep(0.0, 0.4, cover));
  ground = mix(ground, colors[2] * day * 1.4, exp(height * 7.0) * 0.85);
  color = mix(color, ground, smoothstep(grain(), -grain(), height));
  float above = max(height, 0.0);
  color += (colors[2] * 1.2 * exp(-above * 62.0) + colors[1] * 0.85 * exp(-above * 17.0)) * day * 1.5 * step(0.0, height);
  color += colors[6] * (1.5 * exp(-toSun * 34.0) + 0.16 * exp(-toSun * 6.0) + 0.5 * exp(-abs(height) * 60.0 - toSun * 3.0)) * settings[1];
  return color / (1.0 + 0.2 * color) * 1.15;
}
