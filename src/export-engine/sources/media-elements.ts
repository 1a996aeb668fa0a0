import { abortable, throwIfAborted } from '../abort';
import { isFilesystemMediaSource, readBlobFromSource } from './fetch-source';
import { describeMediaLoadError, type MediaElement } from './media-error';

/** Loads the video and image elements of an export, and releases all of them at its end. */
export class MediaElements {
  private readonly videos: HTMLVideoElement[] = [];
  private readonly objectUrls: string[] = [];
  private readonly released = new AbortController();
  /** Aborts loads that are still running when the elements are released. */
  private readonly signal: AbortSignal;

  constructor(
    private readonly normalizeSourceUrl: (source: string) => string,
    signal: AbortSignal | undefined,
  ) {
    this.signal = AbortSignal.any([this.released.signal, ...(signal ? [signal] : [])]);
  }

  /** Loads a video. `bytes` has the file's content if it was read before. */
  loadExportVideoElement(source: string, bytes?: ArrayBuffer | null): Promise<HTMLVideoElement> {
    const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto' });
    this.videos.push(video);
    return this.load(video, 'loadedmetadata', source, bytes);
  }

  loadExportImage(source: string): Promise<HTMLImageElement> {
    return this.load(Object.assign(new Image(), { crossOrigin: 'anonymous' }), 'load', source);
  }

  release(): void {
    this.released.abort();
    for (const video of this.videos.splice(0)) {
      video.pause();
      video.removeAttribute('src');
      video.load();
    }
    for (const url of this.objectUrls.splice(0)) URL.revokeObjectURL(url);
  }

  private async load<Element extends MediaElement>(
    element: Element,
    loadedEvent: string,
    source: string,
    bytes?: ArrayBuffer | null,
  ): Promise<Element> {
    let url = this.normalizeSourceUrl(source);
    // Loads a file through a blob URL. Played directly, the file would count as another origin and make the canvas
    // unreadable.
    if (bytes || isFilesystemMediaSource(url) || url.startsWith('file:')) {
      const blob = bytes ? new Blob([bytes]) : await readBlobFromSource(url, this.signal);
      throwIfAborted(this.signal);
      url = URL.createObjectURL(blob);
      this.objectUrls.push(url);
    }
    const loaded = new Promise<Element>((resolve, reject) => {
      element.addEventListener(loadedEvent, () => resolve(element), { once: true });
      element.addEventListener('error', (event) => reject(describeMediaLoadError(source, element, event)));
    });
    element.src = url;
    return abortable(loaded, this.signal);
  }
}
