import type { Rectangle } from '../../src/contracts/base/geometry';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { type FrameNumber, readFrameNumber } from './numbered-video';

export const PREVIEW_CANVAS = 'canvas[aria-label="Preview"]';

/** Position of a 16:9 video on the canvas with the default padding and without a zoom. */
export const DEFAULT_VIDEO_PLACE: Rectangle = { x: 0.0593, y: 0.0593, width: 0.8814, height: 0.8814 };

/** Returns the preview's canvas as a PNG. */
export async function previewPicture(editor: RemoteWindow): Promise<Buffer> {
  const url = String(await editor.evaluate(`document.querySelector('${PREVIEW_CANVAS}')?.toDataURL() ?? ''`));
  return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64');
}

/** Returns the frame number that the preview shows, or null if there is none at this position. */
export async function shownFrame(editor: RemoteWindow, at = DEFAULT_VIDEO_PLACE): Promise<FrameNumber | null> {
  const picture = await previewPicture(editor);
  return picture.length > 0 ? readFrameNumber(picture, at) : null;
}

export async function untilFrameShows(
  editor: RemoteWindow,
  { source = 0, frame }: { source?: number; frame: number },
  at = DEFAULT_VIDEO_PLACE,
): Promise<void> {
  await until(`frame ${frame} of source ${source} in the preview`, async () => {
    const shown = await shownFrame(editor, at);
    return (shown?.source === source && shown.frame === frame) || undefined;
  });
}
