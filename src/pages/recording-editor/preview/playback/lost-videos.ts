import { isReadable } from '#page-services/media/is-readable';
import { HAVE_FUTURE_DATA, type PreviewMedia } from './media-element';

/** Time after which the file of a media element that is still loading is checked, because the file may be gone. */
const LONGEST_READ_MS = 500;

/**
 * Calls `onLost` when a video file of the user was renamed, moved or deleted. Its media elements then never finish a
 * seek, and most report no error.
 */
export function watchForLostVideos(
  elements: readonly PreviewMedia[],
  onLost: (url: string) => void,
  signal: AbortSignal,
): void {
  async function checkFile({ src, seeking, readyState, error }: PreviewMedia): Promise<void> {
    const isWaiting = seeking || error !== null || readyState < HAVE_FUTURE_DATA;
    if (isWaiting && src.startsWith('blob:') && !(await isReadable(src)) && !signal.aborted) onLost(src);
  }

  for (const element of elements) {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const checkLater = () => {
      clearTimeout(timer);
      timer = setTimeout(() => void checkFile(element), LONGEST_READ_MS);
    };
    for (const type of ['seeking', 'waiting', 'error']) element.addEventListener(type, checkLater, { signal });
  }
}
