import type { Input, InputVideoTrack } from 'mediabunny';

/** Loads the media library on first use, so that the application starts faster. */
export const loadMediabunny = () => import('mediabunny');

/** Opens a video file, and closes it once `read` has finished. */
export async function readVideo<Result>(filePath: string, read: (video: Input) => Promise<Result>): Promise<Result> {
  const { ALL_FORMATS, FilePathSource, Input } = await loadMediabunny();
  const video = new Input({ source: new FilePathSource(filePath), formats: ALL_FORMATS });
  try {
    return await read(video);
  } finally {
    video.dispose();
  }
}

/** Opens the pictures of a video file. Rejects if it has none. */
export const readVideoTrack = <Result>(
  filePath: string,
  read: (track: InputVideoTrack) => Promise<Result>,
): Promise<Result> =>
  readVideo(filePath, async (video) => {
    const track = await video.getPrimaryVideoTrack();
    if (!track) throw new Error(`"${filePath}" has no pictures.`);
    return read(track);
  });

/** Whether a video has sound. Resolves with false if the file is damaged or has an unknown format. */
export const hasSoundTrack = (filePath: string): Promise<boolean> =>
  readVideo(filePath, async (video) => (await video.getPrimaryAudioTrack()) !== null).catch(() => false);
