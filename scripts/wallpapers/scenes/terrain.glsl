// A landscape under a sun or moon. Colours: 0 the sky above and 1 at the horizon, 2 steep ground, 3 flat ground, 4 haze,
// 5 sun, 6 snow or the second colour of the rows,
// 7 water.
// Settings: 0 kind (0 mountains, 1 hills, 2 dunes), 1 camera height, 2 look up, 3 sun's side, 4 sun's height, 5 haze,
// 6 snow line, 7 water level, 8 relief, 9 rows (below 0: flowers), 10 size of the sun, 11 stars, 12 exposure, 13 clouds, 14 the main peak's place and 15 its height.
vec3 slopedNoise(vec2 p) {
  vec2 cell = floor(p);
  vec2 f = p - cell;
  vec2 u = f * f * f * (f * (f * 6.0 - 15.0) + 10.0);
  vec2 du = 30.0 * f * f * (f * (f - 2.0) + 1.0);
  float a = hash(cell), b = hash(cell + vec2(1, 0)), c = hash(cell + vec2(0, 1)), d = hash(cell + vec2(1, 1));
  float k = a - b - c + d;
  return vec3(a + (b - a) * u.x + (c - a) * u.y + k * u.x * u.y, du * (vec2(b - a, c - a) + k * u.yx));
}

float mountains(vec2 p, int octaves) {
  vec2 slope = vec2(0);
  float sum = 0.0, strength = 1.0;
  p *= 0.21;
  for (int octave = 0; octave < octaves; octave++) {
    vec3 n = slopedNoise(p);
    slope += n.yz * strength * 1.6;
    sum += strength * n.x / (1.0 + dot(slope, slope));
    strength *= 0.48;
    p = NEXT_OCTAVE * p;
  }
  return sum;
}

float hills(vec2 p, int octaves) {
  float sum = 0.0, strength = 0.6;
  p = p * 0.24 + 4.0;
  for (int octave = 0; octave < min(octaves, 4); octave++) {
    sum += strength * slopedNoise(p).x;
    strength *= octave == 0 ? 0.42 : 0.2;
    p = NEXT_OCTAVE * p;
  }
  return sum;
}

/** Long slopes to the wind and steep ones away from it, along crests that wind through the desert. */
float dunes(vec2 p, int octaves) {
  vec2 q = p + 0.9 * vec2(noise(p * 0.22), noise(p * 0.22 + 31.0)) + 0.16 * vec2(noise(p * 0.9 + 3.0), noise(p * 0.9 + 37.0));
  float across = dot(q, vec2(0.30, 0.16));
  float wave = fract(across);
  float crest = wave < 0.68 ? smoothstep(-0.15, 0.74, wave) : 1.0 - smoothstep(0.64, 1.02, wave);
  float height = 0.75 * crest * (0.35 + 0.9 * slopedNoise(q * 0.23).x) + 0.35 * slopedNoise(p * 0.13 + 7.0).x;
  if (octaves > 7) height += 0.0016 * sin(dot(q, vec2(33.0, 22.0)) + 2.0 * noise(p * 1.7)) * smoothstep(0.66, 0.5, wave);
  return height;
}

float ground(vec2 p, int octaves) {
  vec2 here = p;
  p += seed * 3.17;
  if (settings[0] < 0.5) {
    // A valley before the camera, and a main peak at the end of it.
    float rise = smoothstep(2.0, 13.0, here.y + 0.8 * abs(here.x));
    float peak = exp(-0.16 * dot(here - vec2(settings[14], 13.0), here - vec2(settings[14], 13.0)));
    return settings[8] * (mountains(p, octaves) * (0.12 + rise) + 0.9 * settings[15] * peak - 0.12);
  }
  if (settings[0] < 1.5) return settings[8] * hills(p, octaves);
  return settings[8] * dunes(p, octaves);
}

vec3 sunDirection() {
  return normalize(vec3(sin(settings[3]) * cos(settings[4]), sin(settings[4]), cos(settings[3]) * cos(settings[4])));
}

vec3 sky(vec3 ray, bool isReflected) {
  vec3 sun = sunDirection();
  float up = max(ray.y, 0.0);
  vec3 color = mix(colors[1], colors[0], 1.0 - exp(-up * 4.2));
  float toSun = max(dot(ray, sun), 0.0);
  color += colors[5] * (0.22 * pow(toSun, 6.0) * exp(-up * 3.0) + 0.3 * pow(toSun, 60.0) + 0.3 * pow(toSun, 600.0));
  if (settings[11] > 0.0 && !isReflected) {
    vec2 at = ray.xy / max(ray.z, 0.2) * 190.0;
    vec2 cell = floor(at);
    vec2 place = 0.2 + 0.6 * hash2(cell);
    float brightness = pow(hash(cell + 77.0), 14.0) * settings[11];
    color += vec3(0.85, 0.92, 1.0) * brightness * smoothstep(0.17, 0.0, length(at - cell - place)) * smoothstep(0.02, 0.2, up);
  }
  if (settings[13] > 0.0) {
    vec2 at = ray.xz / (up + 0.12) * 0.55 + seed;
    float cover = clouds(at * vec2(0.8, 1.7), 6);
    float lit = cover - clouds((at + 0.06 * sun.xz) * vec2(0.8, 1.7), 4);
    float density = smoothstep(0.02, 0.5, cover) * smoothstep(0.0, 0.12, up);
    vec3 cloud = mix(colors[4], colors[5] * 0.5 + colors[4] * 0.6, 0.5 + clamp(lit * 2.0, -0.4, 0.5));
    color = mix(color, cloud, settings[13] * density);
  }
  if (settings[10] > 0.0) {
    float edge = length(ray - sun) - settings[10];
    vec3 disc = colors[5] * (1.15 + 0.35 * clouds((ray.xy - sun.xy) / settings[10] * 1.6, 5));
    color = mix(color, disc, smoothstep(1.5 * grain(), -1.5 * grain(), edge));
  }
  return color;
}

float march(vec3 from, vec3 ray, float start, float limit, int octaves) {
  float t = start;
  float last = start;
  // Mountains are steep: longer steps would pass through their crests.
  float stride = settings[0] < 0.5 ? 0.3 : 0.45;
  for (int step = 0; step < 400; step++) {
    vec3 at = from + ray * t;
    // Small forms matter only near the ground.
    float above = at.y - ground(at.xz, 5);
    if (above < 0.12 * settings[8]) above = at.y - ground(at.xz, octaves);
    if (above < 0.0004 * t) {
      for (int halving = 0; halving < 5; halving++) {
        float middle = 0.5 * (last + t);
        vec3 place = from + ray * middle;
        if (place.y < ground(place.xz, octaves)) t = middle;
        else last = middle;
      }
      return t;
    }
    if (t > limit || (at.y > 2.0 * settings[8] && ray.y > 0.0)) return -1.0;
    last = t;
    t += max(stride * above, 0.0016 * t);
  }
  return t;
}

float shade(vec3 from, vec3 sun) {
  float light = 1.0;
  float t = 0.02;
  for (int step = 0; step < 32; step++) {
    vec3 at = from + sun * t;
    float above = at.y - ground(at.xz, 4);
    light = min(light, 14.0 * above / t);
    if (light < 0.0 || at.y > 2.0 * settings[8]) break;
    t += clamp(above, 0.04, 0.5);
  }
  return smoothstep(0.0, 1.0, light);
}

vec3 surface(vec3 at, float t, vec3 ray) {
  float reach = max(0.0007 * t, 0.0006);
  int octaves = 11;
  vec3 normal = normalize(vec3(
    ground(at.xz - vec2(reach, 0), octaves) - ground(at.xz + vec2(reach, 0), octaves),
    2.0 * reach,
    ground(at.xz - vec2(0, reach), octaves) - ground(at.xz + vec2(0, reach), octaves)));
  vec3 sun = sunDirection();
  float flatness = smoothstep(0.55, 0.9, normal.y);
  vec3 color = mix(colors[2], colors[3], flatness);
  color *= 0.85 + 0.35 * clouds(at.xz * 5.0, 4);
  if (settings[9] > 0.0) {
    // Rows of bushes, each field in its own direction, with paths between the fields.
    vec2 place = at.xz * 0.3 + 0.4 * vec2(noise(at.xz * 0.3), noise(at.xz * 0.3 + 8.0));
    vec2 field = floor(place);
    vec2 border = min(fract(place), 1.0 - fract(place));
    vec2 along = rotation(0.5 + 1.1 * hash(field)) * at.xz;
    float width = settings[9];
    float leaves = clouds(at.xz * 42.0, 3) * exp(-0.25 * t);
    float row = sin(along.x * width + 1.2 * noise(at.xz * 0.8)) + 0.9 * leaves;
    float blur = clamp(width * t * 0.003, 0.0, 1.0);
    float bushes = mix(smoothstep(-0.3, 0.55, row), 0.6, blur) * smoothstep(0.006, 0.02, min(border.x, border.y));
    color = mix(color, colors[6] * (0.75 + 0.5 * hash(field + 5.0)) * (1.0 + 0.9 * leaves), bushes);
  } else if (settings[9] < 0.0) {
    // Flowers in patches; far away only their mean colour is left.
    vec2 place = at.xz * 95.0 + 0.3 * vec2(noise(at.xz * 30.0), noise(at.xz * 30.0 + 9.0));
    vec2 cell = floor(place);
    float meadow = smoothstep(-0.15, 0.35, clouds(at.xz * 1.6 + 3.0, 3));
    vec3 petals = mix(colors[6], colors[7], step(0.7, hash(cell + 9.0))) * (0.8 + 0.4 * hash(cell + 21.0));
    float radius = 0.18 + 0.2 * hash(cell + 30.0);
    float bloom = step(hash(cell), 0.6 * meadow) * smoothstep(radius, 0.6 * radius, length(place - cell - 0.4 - 0.2 * hash2(cell + 3.0)));
    color *= 0.75 + 0.5 * noise(at.xz * vec2(160.0, 50.0)) * exp(-0.5 * t);
    vec3 distant = mix(colors[6], colors[7], 0.3);
    float away = smoothstep(0.7, 2.6, t);
    color = mix(color, mix(petals, distant, away), mix(bloom, 0.2 * meadow, away));
  } else if (settings[6] < 9.0) {
    float snow = smoothstep(settings[6] - 0.12, settings[6] + 0.2, at.y + 0.16 * clouds(at.xz * 1.7, 5));
    color = mix(color, colors[6], snow * smoothstep(0.38, 0.66, normal.y));
  }
  float lit = clamp(dot(normal, sun), 0.0, 1.0);
  if (lit > 0.0) lit *= shade(at + normal * 0.004, sun);
  vec3 ambient = mix(colors[4], colors[0], 0.5) * (0.4 + 0.6 * normal.y);
  float bounce = clamp(0.3 - 0.7 * dot(normal, normalize(vec3(sun.x, 0, sun.z))), 0.0, 1.0);
  return color * (colors[5] * 2.3 * lit + ambient * 0.75 + colors[4] * 0.12 * bounce);
}

vec3 addHaze(vec3 color, float t, float height, vec3 ray) {
  float density = settings[5] * exp(-max(height, 0.0) * 0.9 / max(settings[8], 0.3));
  float haze = 1.0 - exp(-pow(density * t, 1.35));
  float toSun = pow(max(dot(ray, sunDirection()), 0.0), 8.0);
  return mix(color, colors[4] + colors[5] * 0.35 * toSun, haze);
}

vec3 view(vec3 from, vec3 ray, bool isReflected) {
  float t = march(from, ray, 0.02, 42.0, isReflected ? 8 : 10);
  if (t < 0.0 || t > 42.0) return sky(ray, isReflected);
  vec3 at = from + ray * t;
  return addHaze(surface(at, t, ray), t, at.y, ray);
}

vec3 paint(vec2 p) {
  vec2 screen = (p - vec2(size.x / size.y * 0.5, 0.5)) * 1.1;
  vec3 ray = normalize(vec3(screen.x, screen.y + settings[2], 1.55));
  vec3 from = vec3(0, settings[1], 0);
  from.y = max(from.y, ground(from.xz, 6) + 0.08);
  vec3 color;
  float toWater = settings[7] > 0.0 && ray.y < 0.0 ? (settings[7] - from.y) / ray.y : -1.0;
  float toGround = toWater > 0.0 ? march(from, ray, 0.02, toWater + 0.01, 10) : -1.0;
  if (toWater > 0.0 && (toGround < 0.0 || toGround >= toWater)) {
    vec3 at = from + ray * toWater;
    vec2 wave = vec2(clouds(at.xz * vec2(5.0, 16.0), 4), clouds(at.xz * vec2(5.0, 16.0) + 40.0, 4));
    wave *= 0.045 / (1.0 + 0.25 * toWater);
    vec3 normal = normalize(vec3(wave.x, 1, wave.y * 2.0));
    vec3 mirrored = reflect(ray, normal);
    mirrored.y = abs(mirrored.y);
    float fresnel = 0.08 + 0.92 * pow(1.0 - clamp(dot(normal, -ray), 0.0, 1.0), 4.0);
    vec3 deep = colors[7] * (0.6 + 0.4 * smoothstep(6.0, 0.0, toWater));
    color = mix(deep, view(at + vec3(0, 0.002, 0), mirrored, true), fresnel);
    color = addHaze(color, toWater, 0.0, ray);
  } else {
    color = view(from, ray, false);
  }
  color *= settings[12];
  // Bright tones roll off softly instead of clipping.
  return color * (1.0 + color * 0.12) / (1.0 + color * 0.5) * 1.28;
}
