import type { Size } from '#contracts/base/geometry';
import { toLocalFileUrl, toPlaybackMediaUrl } from '#page-services/media/local-asset-url';
import { keepOpenedVideo, PREVIEW_MEDIA_SETTINGS } from '../../preview/playback/opened-video';

interface MediaFacts {
  /** Duration in seconds, or 0 if the file can't be played. */
  duration: number;
  /** Null for media without a picture. */
  dimensions: Size | null;
}

const MAX_CACHED_PROBES = 64;
const FAR_BEYOND_ANY_END_SECONDS = 1e10;
const probes = new Map<string, Promise<MediaFacts>>();
const unplayableUrls = new Set<string>();

/**
 * Returns the URL that plays a file. Browsers cache the data of a URL for minutes, so a file that couldn't be played
 * gets a new one. The user may have restored it from a backup.
 */
export async function toPlaybackUrl(filePath: string): Promise<string> {
  const firstUrl = await toPlaybackMediaUrl(toLocalFileUrl(filePath));
  let url = firstUrl;
  for (let attempt = 2; unplayableUrls.has(url); attempt++) url = `${firstUrl}&attempt=${attempt}`;
  return url;
}

function loadMetadata(url: string, isForPreview: boolean): Promise<MediaFacts> {
  const video = document.createElement('video');
  const hasDuration = () => video.duration > 0 && video.duration < Infinity;
  return new Promise((resolve) => {
    const answer = () => {
      const { videoWidth: width, videoHeight: height } = video;
      resolve({
        duration: hasDuration() ? video.duration : 0,
        dimensions: width > 0 && height > 0 ? { width, height } : null,
      });
      Object.assign(video, { onloadedmetadata: null, onseeked: null, onerror: null });
      if (isForPreview && hasDuration() && width > 0 && video.currentTime === 0) {
        keepOpenedVideo(video);
      } else {
        video.removeAttribute('src');
        video.load();
      }
    };
    // Makes the browser read the file to its end. Until then, the duration of a file that was recorded as a stream is
    // unknown.
    const seekToEnd = () => {
      video.currentTime = FAR_BEYOND_ANY_END_SECONDS;
    };
    video.onloadedmetadata = () => (video.duration === Infinity ? seekToEnd() : answer());
    Object.assign(video, isForPreview ? PREVIEW_MEDIA_SETTINGS : { preload: 'metadata' });
    Object.assign(video, { onseeked: answer, onerror: answer, muted: true, src: url });
  });
}

/**
 * Returns the duration and size of a media file from its metadata. Results are cached, except for files that couldn't
 * be read.
 */
export const probeMedia = (url: string): Promise<MediaFacts> => probeOnce(url, false);

/** Returns the duration and size of a video, and keeps the video open, so that the preview can start with it. */
export const probeVideoForPreview = (url: string): Promise<MediaFacts> => probeOnce(url, true);

function probeOnce(url: string, isForPreview: boolean): Promise<MediaFacts> {
  const known = probes.get(url);
  if (known) return known;
  const probe = loadMetadata(url, isForPreview);
  probes.set(url, probe);
  if (probes.size > MAX_CACHED_PROBES) probes.delete(probes.keys().next().value!);
  void probe.then(({ duration }) => {
    if (duration > 0) return;
    probes.delete(url);
    unplayableUrls.add(url);
  });
  return probe;
}
