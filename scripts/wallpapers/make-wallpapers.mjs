// Draws the built-in wallpapers with shaders in the installed browser. Names as arguments select some; --preview DIR
// draws small versions for working on a scene.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { chromium } from 'playwright';
import { wallpapers } from './pictures.mjs';

const root = path.resolve(import.meta.dirname, '../..');
const publicFolder = path.join(root, 'src/pages/public');
const readShader = (name) => readFileSync(path.join(import.meta.dirname, name), 'utf8');

const FULL = { width: 3840, height: 2160 };
/**
 * Scale for slow scenes. Landscapes take minutes at full size, and look the same after compression if they are drawn
 * slightly smaller.
 */
const RENDER_SCALES = { terrain: 2 / 3 };
/** Compression quality by scene. Smooth gradients need a higher one than details, which hide losses. */
const QUALITIES = {
  stars: 0.72,
  rock: 0.72,
  'washed-sand': 0.75,
  planet: 0.78,
  terrain: 0.85,
  filaments: 0.8,
  shore: 0.85,
  watercolor: 0.8,
};
const THUMBNAIL = { width: 480, height: 270 };

/** Draws a wallpaper's scene in tiles and returns it in several sizes as base64. Runs in the browser's page. */
async function render({ shader, colors, settings, seed, width, height, files }) {
  // Playwright sends this function to the page as source text, so it can use only its argument and
  // the browser's globals, not the constants and imports of this module.
  const canvas = new OffscreenCanvas(width, height);
  // The drawing buffer has to be preserved because the picture is built up over several draws and
  // copied only afterwards.
  const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true });
  const program = gl.createProgram();
  const addShader = (type, source) => {
    const compiled = gl.createShader(type);
    gl.shaderSource(compiled, source);
    gl.compileShader(compiled);
    if (!gl.getShaderParameter(compiled, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(compiled));
    gl.attachShader(program, compiled);
  };
  // The vertex numbers 0, 1 and 2 give the corners (-1, -1), (3, -1) and (-1, 3). This one
  // triangle covers the whole picture, so no vertex buffer is needed.
  addShader(
    gl.VERTEX_SHADER,
    `#version 300 es
    void main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0, 1); }`,
  );
  addShader(gl.FRAGMENT_SHADER, shader);
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(gl.getProgramInfoLog(program));
  // biome-ignore lint/correctness/useHookAtTopLevel: it is no React hook
  gl.useProgram(program);
  gl.uniform2f(gl.getUniformLocation(program, 'size'), width, height);
  gl.uniform1f(gl.getUniformLocation(program, 'seed'), seed);
  gl.uniform3fv(gl.getUniformLocation(program, 'colors'), colors);
  gl.uniform1fv(gl.getUniformLocation(program, 'settings'), settings);
  const tile = 480;
  gl.enable(gl.SCISSOR_TEST);
  // Each draw is cut to a strip of the full width and 480 rows, and `finish` waits for it, so a
  // slow shader never gets the whole picture in one go. A height of 2160 takes five strips; the
  // last reaches past the edge, where nothing is drawn.
  for (let y = 0; y < height; y += tile) {
    gl.scissor(0, y, width, tile);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.finish();
  }
  return Promise.all(
    files.map(async ({ type, quality, ...size }) => {
      const target = new OffscreenCanvas(size.width, size.height);
      const context = target.getContext('2d', { alpha: false });
      context.imageSmoothingQuality = 'high';
      // This scales the one drawing to each size: down for a thumbnail, and up for a scene that
      // was rendered smaller than its file.
      context.drawImage(canvas, 0, 0, size.width, size.height);
      const bytes = new Uint8Array(await (await target.convertToBlob({ type, quality })).arrayBuffer());
      let text = '';
      // Each byte becomes an argument of fromCharCode, and the number of arguments is limited, so
      // the bytes go in pieces. btoa needs one character per byte.
      for (let start = 0; start < bytes.length; start += 32768) {
        text += String.fromCharCode(...bytes.subarray(start, start + 32768));
      }
      return btoa(text);
    }),
  );
}

/**
 * Converts an sRGB level from 0 to 1 into linear light. For `#ff8000`, parseColor gives about 1,
 * 0.216 and 0.
 */
const toLinear = (level) => (level <= 0.04045 ? level / 12.92 : ((level + 0.055) / 1.055) ** 2.4);
const parseColor = (color) =>
  [1, 3, 5].map((start) => toLinear(Number.parseInt(color.slice(start, start + 2), 16) / 255));
/**
 * Pads with zeros up to the fixed length of the shader's array: two colors are 6 numbers, followed
 * by 18 zeros. A list longer than `length` throws a RangeError.
 */
const fill = (values, length) => [...values, ...Array(length - values.length).fill(0)];

const describeFile = (filePath, size, quality) => ({
  ...size,
  filePath,
  quality,
  type: filePath.endsWith('.jpg') ? 'image/jpeg' : 'image/webp',
});

/**
 * A quality set on the wallpaper itself wins over that of its scene, and 0.92 is the fallback. The
 * largest file must come first, because its size decides the size of the drawing. A preview is a
 * single small JPEG without a thumbnail.
 */
function planFiles({ full, thumb, scene, quality = QUALITIES[scene] ?? 0.92 }, previewFolder) {
  if (previewFolder) {
    const filePath = path.join(previewFolder, `${path.basename(full, '.webp')}.jpg`);
    return [describeFile(filePath, { width: 960, height: 540 }, 0.92)];
  }
  const files = [describeFile(path.join(publicFolder, full), FULL, quality)];
  if (thumb) files.push(describeFile(path.join(publicFolder, thumb), THUMBNAIL, 0.8));
  return files;
}

const args = process.argv.slice(2);
/**
 * `splice` also takes the option and its folder out of `args`, so that only names are left for the
 * selection below. The option is recognized only in first place.
 */
const previewFolder = args[0] === '--preview' ? args.splice(0, 2)[1] : null;
/**
 * A name matches any part of the file path, so one word can select several wallpapers.
 */
const chosen = wallpapers.filter(({ full }) => args.length === 0 || args.some((name) => full.includes(name)));
/**
 * SwiftShader draws WebGL on the processor, so this also works on machines without a graphics
 * card.
 */
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'],
});
try {
  const page = await browser.newPage();
  for (const wallpaper of chosen) {
    const files = planFiles(wallpaper, previewFolder);
    // Terrain is drawn at 2560 by 1440 for a file of 3840 by 2160, and at 640 by 360 for a
    // preview.
    const renderScale = RENDER_SCALES[wallpaper.scene] ?? 1;
    const pictures = await page.evaluate(render, {
      shader: `${readShader('common.glsl')}\n${readShader(`scenes/${wallpaper.scene}.glsl`)}`,
      colors: fill(wallpaper.colors.flatMap(parseColor), 24),
      settings: fill(wallpaper.settings, 16),
      seed: wallpaper.seed ?? 0,
      width: Math.round(files[0].width * renderScale),
      height: Math.round(files[0].height * renderScale),
      files,
    });
    // The pictures come back in the order of `files`, so the index pairs each with its path.
    for (const [index, { filePath }] of files.entries()) {
      mkdirSync(path.dirname(filePath), { recursive: true });
      const bytes = Buffer.from(pictures[index], 'base64');
      writeFileSync(filePath, bytes);
      console.log(`${path.relative(root, filePath)}: ${Math.round(bytes.length / 1024)} KB`);
    }
  }
} finally {
  // A shader that doesn't compile rejects `evaluate`; the browser must be closed then too.
  await browser.close();
}
