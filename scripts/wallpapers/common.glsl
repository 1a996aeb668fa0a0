#version 300 es
precision highp float;
precision highp int;

uniform vec2 size;
uniform vec2 origin;
uniform float seed;
/** Colours of the scene in linear light; what each stands for is said in the scene. */
uniform vec3 colors[8];
/** Numbers of the scene. */
uniform float settings[16];
out vec4 pixel;

const float PI = 3.14159265;

/** The size of a pixel, where the picture is 1 high. */
float grain() { return 1.0 / size.y; }

uint mixBits(uvec2 cell) {
  uint bits = cell.x * 1664525u + cell.y * 22695477u + uint(seed * 7919.0);
  bits = (bits ^ (bits >> 16)) * 2246822519u;
  bits = (bits ^ (bits >> 13)) * 3266489917u;
  return bits ^ (bits >> 16);
}
float hash(vec2 cell) { return float(mixBits(uvec2(ivec2(floor(cell)) + 100000)) >> 8) / 16777216.0; }
vec2 hash2(vec2 cell) { return vec2(hash(cell), hash(cell + 371.0)); }

mat2 rotation(float angle) { return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)); }

/** Smooth noise between -1 and 1. */
float noise(vec2 p) {
  vec2 cell = floor(p);
  vec2 f = p - cell;
  vec2 u = f * f * f * (f * (f * 6.0 - 15.0) + 10.0);
  vec4 angles = 2.0 * PI * vec4(hash(cell), hash(cell + vec2(1, 0)), hash(cell + vec2(0, 1)), hash(cell + vec2(1, 1)));
  vec4 slopes = vec4(
    dot(vec2(cos(angles.x), sin(angles.x)), f),
    dot(vec2(cos(angles.y), sin(angles.y)), f - vec2(1, 0)),
    dot(vec2(cos(angles.z), sin(angles.z)), f - vec2(0, 1)),
    dot(vec2(cos(angles.w), sin(angles.w)), f - vec2(1, 1)));
  return 1.4 * mix(mix(slopes.x, slopes.y, u.x), mix(slopes.z, slopes.w, u.x), u.y);
}

const mat2 NEXT_OCTAVE = mat2(1.6, 1.2, -1.2, 1.6);

/** Several octaves of noise, each half as strong as the one before. */
float clouds(vec2 p, int octaves) {
  float sum = 0.0;
  float strength = 0.5;
  for (int octave = 0; octave < octaves; octave++) {
    sum += strength * noise(p);
    p = NEXT_OCTAVE * p + 17.3;
    strength *= 0.5;
  }
  return sum;
}

/** Sharp crests between smooth valleys, 0 to 1. */
float crests(vec2 p, int octaves) {
  float sum = 0.0;
  float strength = 0.5;
  float last = 1.0;
  for (int octave = 0; octave < octaves; octave++) {
    float crest = 1.0 - abs(noise(p));
    crest *= crest;
    sum += strength * crest * last;
    last = crest;
    p = NEXT_OCTAVE * p + 9.1;
    strength *= 0.5;
  }
  return sum;
}

/** Colours on a line, evenly spaced. */
vec3 ramp3(vec3 a, vec3 b, vec3 c, float t) {
  t = clamp(t, 0.0, 1.0);
  return t < 0.5 ? mix(a, b, smoothstep(0.0, 0.5, t)) : mix(b, c, smoothstep(0.5, 1.0, t));
}

/** The colour at a point: `p.y` runs from 0 at the bottom to 1, `p.x` from 0 at the left to the picture's width. */
vec3 paint(vec2 p);

void main() {
  vec3 color = max(paint((gl_FragCoord.xy + origin) / size.y), 0.0);
  vec3 encoded = mix(color * 12.92, 1.055 * pow(color, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, color));
  // Without it, smooth tones would show their steps.
  vec2 dot = gl_FragCoord.xy + origin;
  float dither = hash(dot) + hash(dot + 9000.0) - 1.0;
  pixel = vec4(encoded + dither / 255.0, 1);
}
