/*
 * Answers a request for capture sources once the screen permission is granted. It gathers the
 * displays and windows that capture-sources describes, then has ffmpeg grab one picture of each as
 * a thumbnail. The thumbnails are taken in parallel, and a single failed grab rejects the whole
 * request.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { DesktopCapturer, DesktopCapturerSource, Size, SourcesOptions } from 'electron';
import type { Rectangle } from '../../desktop-records';
import { NativeImage } from '../native-image';
import { askPermission } from '../windows/ask-permission';
import { grabScreenArguments, screenSources, windowSources } from './capture-sources';

const DEFAULT_THUMBNAIL: Size = { width: 150, height: 150 };
/**
 * Without this limit execFile would stop ffmpeg at its much smaller default, which a large PNG can
 * exceed.
 */
const MAX_PICTURE_BYTES = 64 * 1024 * 1024;

async function takeThumbnail(bounds: Rectangle, { width, height }: Size): Promise<NativeImage> {
  // A zero side gives an empty image without starting ffmpeg, whose scale filter would read 0 as
  // the source's own size.
  if (width === 0 || height === 0) return NativeImage.empty();
  // Keeps the proportions: 1000x600 fitted into 150x150 becomes 150x90.
  const scale = `scale=${width}:${height}:force_original_aspect_ratio=decrease`;
  const { stdout } = await promisify(execFile)(
    'ffmpeg',
    [...grabScreenArguments(bounds), '-frames:v', '1', '-vf', scale, '-f', 'image2pipe', '-c:v', 'png', '-'],
    { encoding: 'buffer', maxBuffer: MAX_PICTURE_BYTES },
  );
  return NativeImage.fromBuffer(stdout);
}

export const desktopCapturer = {
  async getSources({ types, thumbnailSize = DEFAULT_THUMBNAIL }: SourcesOptions): Promise<DesktopCapturerSource[]> {
    if (!(await askPermission('screen'))) throw new Error('Failed to get sources.');
    const sources = [
      ...(types.includes('screen') ? screenSources() : []),
      ...(types.includes('window') ? await windowSources() : []),
    ];
    return Promise.all(
      sources.map(async ({ id, name, displayId, bounds }) => ({
        id,
        name,
        display_id: displayId,
        thumbnail: (await takeThumbnail(bounds, thumbnailSize)) as unknown as DesktopCapturerSource['thumbnail'],
        appIcon: NativeImage.empty() as unknown as DesktopCapturerSource['appIcon'],
      })),
    );
  },
} satisfies Pick<DesktopCapturer, 'getSources'>;
