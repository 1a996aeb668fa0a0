/** The video for export benchmarks: a document on a 1080p screen that scrolls for a third of the time. */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import { createSampleScene, createSampleSettings } from '../../../src/export-engine/testing/sample-scene';
import { projectFolder } from '../../../stand-ins/project-folder';
import { runMediaTool } from './export-helper';

const WALLPAPER = path.join(projectFolder(), 'src/pages/public/wallpapers/library/blue-ridge.webp');
const [PADDING, RADIUS] = [90, 24];
/**
 * Place of the recording in the 1920 x 1080 frame, for ffmpeg. It follows from the padding: 1080 -
 * 2 * 90 leaves a height of 900, 16:9 makes that 1600 wide, and (1920 - 1600) / 2 gives x = 160.
 * Another padding therefore needs other numbers here.
 */
const VIDEO = { x: 160, y: PADDING, width: 1600, height: 900 };
/**
 * The scene's zoom points and ffmpeg's zoom expression both read these values, which keeps the two
 * videos comparable.
 */
const ZOOM = { everySeconds: 10, from: 3, to: 7, level: 2 };

const svg = (width: number, height: number, content: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`);

/** Writes a video of a scrolling document, with sound. */
export async function makeScreenRecording(folder: string, height = 1080, seconds = 60): Promise<string> {
  const [page, file] = [path.join(folder, 'page.png'), path.join(folder, 'screen.mp4')];
  // Indent, colour and length vary with the row, so that scrolling changes the picture everywhere.
  // The last of the 130 rows lies at y = 3870, just inside the page's height of 3900.
  const line = (row: number) =>
    `<text x="${60 + (row % 5) * 30}" y="${30 * row}" font-size="19" fill="hsl(${row * 47} 50% 30%)">${`Row ${row} of the quarterly report, and what follows from it. `.repeat(1 + (row % 3))}</text>`;
  const lines = Array.from({ length: 130 }, (_, row) => line(row)).join('');
  await sharp(svg(1920, 3900, `<rect width="100%" height="100%" fill="#F6F7F9"/>${lines}`)).toFile(page);
  // Scrolls by 140 pixels a second for two seconds, and then rests for four. At t = 7, the offset
  // is 140 * (2 * 1 + 1) = 420. After 60 seconds it is 2800, close to the 2820 that the page
  // allows, so a longer video would reach the bottom. The inner quotes keep the expression's
  // commas from separating filters.
  const scroll = "crop=1920:1080:0:'140*(2*floor(t/6)+min(mod(t,6),2))'";
  // The picture is converted once, before `loop` repeats it endlessly; `-t` ends both picture and
  // sound. Scaling comes after the crop, because the scroll offsets are in pixels of the full-size
  // page.
  await runMediaTool(
    'ffmpeg',
    ...['-i', page, '-f', 'lavfi', '-i', 'sine=440:r=48000', '-t', String(seconds)],
    ...[
      '-vf',
      `scale=out_color_matrix=bt709,format=yuv420p,loop=-1:1,setpts=N/30/TB,fps=30,${scroll},scale=-2:${height}`,
    ],
    ...[
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-crf',
      '18',
      '-g',
      '10',
      '-colorspace',
      'bt709',
      '-c:a',
      'aac',
      file,
    ],
  );
  return file;
}

/** Creates a scene with a wallpaper, rounded corners, a shadow, zooms, and a cursor that sometimes rests. */
export function createScreenScene(file: string, seconds: number): ExportScene {
  const { background, video } = createSampleSettings({
    padding: PADDING,
    borderRadius: RADIUS,
    shadow: { enabled: true },
  });
  // One position every 16 ms, 3750 for a minute. `way` grows for two seconds and then stays the
  // same for two, which makes the cursor rest: it is 3 at 5 s, and 4 from 6 s to 8 s. Both
  // coordinates stay between 0.2 and 0.8.
  const positions = Array.from({ length: (1000 * seconds) / 16 }, (_, index) => {
    const time = index * 0.016;
    const way = 2 * Math.floor(time / 4) + Math.min(time % 4, 2);
    return { x: 0.5 + 0.3 * Math.sin(way), y: 0.5 + 0.3 * Math.cos(0.7 * way), timestamp: 16 * index };
  });
  // A zoom is created for each full ten seconds, since `Array.from` drops the fraction of a
  // length: 25 seconds give two, from 3 to 7 and from 13 to 17.
  return createSampleScene([file], {
    settings: { video, background: { ...background, wallpaperUploadUrl: WALLPAPER } },
    exportSettings: { format: 'mp4', frameRate: 30, resolution: '1080p', compression: 'socials' },
    sourceVideoDimensions: { width: 1920, height: 1080 },
    videoSegments: [{ id: 'whole', startTime: 0, endTime: seconds }],
    cursorData: { positions },
    zoomPoints: Array.from({ length: seconds / ZOOM.everySeconds }, (_, index) => ({
      id: `zoom-${index}`,
      startTime: index * ZOOM.everySeconds + ZOOM.from,
      endTime: index * ZOOM.everySeconds + ZOOM.to,
      zoomLevel: ZOOM.level,
      mode: 'manual',
      centerX: 0.4,
      centerY: 0.4,
    })),
  });
}

/**
 * Draws background and cursor in advance. Returns a function that creates the same video with ffmpeg alone, for
 * comparison.
 */
export async function preparePeer(file: string, folder: string): Promise<() => Promise<unknown>> {
  const [backdrop, cursor] = [path.join(folder, 'backdrop.png'), path.join(folder, 'cursor.png')];
  const frame = `x="${VIDEO.x}" y="${VIDEO.y}" width="${VIDEO.width}" height="${VIDEO.height}" rx="${RADIUS}"`;
  const shadow = `<filter id="blur"><feGaussianBlur stdDeviation="20"/></filter><rect ${frame} filter="url(#blur)" opacity="0.5"/>`;
  // Cuts a rounded hole into the wallpaper and its shadow. Laid over the video, this picture
  // rounds the corners without a mask for each frame. The hole needs an alpha channel, which the
  // wallpaper may lack.
  await sharp(WALLPAPER)
    .resize(1920, 1080)
    .ensureAlpha()
    .composite([{ input: svg(1920, 1080, shadow) }, { input: svg(1920, 1080, `<rect ${frame}/>`), blend: 'dest-out' }])
    .toFile(backdrop);
  writeFileSync(
    cursor,
    await sharp(svg(40, 60, '<path d="M2 2V50L14 38H36Z" stroke="#FFF" stroke-width="3"/>'))
      .png()
      .toBuffer(),
  );
  const time = `mod(in_time,${ZOOM.everySeconds})`;
  // The video goes below the backdrop and the cursor above it, and the zoom comes last so that it
  // enlarges all three. The zoom level rises within a second: 1.5 at 3.5 s, 2 from 4 s to 6 s, and
  // 1.5 again at 6.5 s. At level 2, the offset 0.3 * 960 = 288 puts the centre at 768, which is
  // the scene's 0.4 of 1920.
  const graph = [
    `[0:v]scale=${VIDEO.width}:${VIDEO.height}:flags=bilinear,pad=1920:1080:${VIDEO.x}:${VIDEO.y}[video]`,
    '[video][1:v]overlay[framed]',
    "[framed][2:v]overlay=x='960+480*sin(t/2)':y='540+270*cos(t/3)'," +
      `zoompan=z='1+${ZOOM.level - 1}*clip(min(${time}-${ZOOM.from},${ZOOM.to}-${time}),0,1)':x='0.3*(iw-iw/zoom)':y='0.3*(ih-ih/zoom)':d=1:s=1920x1080:fps=30`,
  ];
  // `-y` replaces the result of an earlier call, so the function can be run and timed repeatedly.
  return () =>
    runMediaTool(
      'ffmpeg',
      ...['-y', '-i', file, '-i', backdrop, '-i', cursor, '-filter_complex', graph.join(';')],
      ...[
        '-c:v',
        'libx264',
        '-preset',
        'veryfast',
        '-b:v',
        '14M',
        '-c:a',
        'aac',
        '-movflags',
        '+faststart',
        path.join(folder, 'peer.mp4'),
      ],
    );
}
