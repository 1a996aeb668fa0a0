import type { Size } from '#contracts/base/geometry';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { preloadSmoothCursorAssets } from '#render-model/cursor/cursor-drawing';
import { getSegmentSourceEndTime } from '#render-model/timeline/segment-sources';
import { getWallpaperImage } from '#render-model/wallpaper/wallpaper-images';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import type { Editor } from '../editor/editor';
import { waitForBackground } from '../presets/desktop-wallpaper';
import { openFrame, startsAtOrAfter } from './drawing/held-picture';
import { PreviewCompositor } from './drawing/preview-compositor';
import { needsNewWarmUp, warmUpZooms } from './drawing/zoom-warm-up';
import { createFramePacer } from './playback/frame-pacer';
import { watchForLostVideos } from './playback/lost-videos';
import { MediaPair } from './playback/media-pair';
import { PREVIEW_MEDIA_SETTINGS, takeOpenedVideo } from './playback/opened-video';
import { createPictureStarts } from './playback/picture-starts';
import { measureSeeks, measureStart } from './playback/playback-metrics';
import { PreviewTransport } from './playback/preview-transport';
import { readPreviewInputs } from './preview-inputs';
import type { StageStore } from './stage-state';

/**
 * Interval between the steps of playback in a covered window, which gets no animation frames. Its sound must still
 * follow the cuts.
 */
const UNSEEN_STEP_MS = 50;
/** Longest time that a moved playhead waits to be drawn together with its picture. */
const PICTURE_WAIT_MS = 100;
/** Time without movement after which the playhead counts as resting. */
const REST_MS = 150;
/** Longer while the user looks for a place with the pointer or a drag, which often stop for a moment. */
const SEARCH_REST_MS = 500;
/** Fields of the editing layers' state that also change the drawn picture. */
const DRAWN_EDITS = ['draft', 'typedLayerId', 'frozenOffsetSeconds'] as const;

export interface PreviewReports {
  /** Called when playback has reached the end of the timeline and the store has stopped. */
  onPlaybackEnded?: (() => void) | undefined;
  /** Called when the picture begins to run after a request to play. */
  onPlaybackMediaStarted?: (() => void) | undefined;
  /** Called once for each recording or project that is loaded. */
  onFirstFramePainted?: (() => void) | undefined;
  onSeekLatencySample?: ((latencyMs: number, distanceSeconds: number) => void) | undefined;
  /** Called when the user's own file, from which the page reads the video, is gone. */
  onVideoLost?: ((url: string) => void) | undefined;
}

interface PreviewElements {
  /** Element into which the picture is fitted. The hidden media elements are added to it, too. */
  container: HTMLElement;
  canvas: HTMLCanvasElement;
}

function createMediaPair<Tag extends 'video' | 'audio'>(
  tag: Tag,
  label: string,
  parent: HTMLElement,
  opened: HTMLElementTagNameMap[Tag] | null = null,
) {
  const create = (): HTMLElementTagNameMap[Tag] =>
    Object.assign(document.createElement(tag), PREVIEW_MEDIA_SETTINGS, { muted: tag === 'video' });
  const elements = [opened ?? create(), create()] as const;
  parent.append(...elements);
  return new MediaPair(elements, label);
}

/** Plays and draws the editor's project on a canvas. Returns a function that ends this. */
export function startPreviewSession(
  editor: Editor,
  stage: StageStore,
  { container, canvas }: PreviewElements,
  getReports: () => PreviewReports,
): () => void {
  const { store } = editor;
  const listening = new AbortController();
  const opened = takeOpenedVideo();
  const video = createMediaPair('video', 'primary video', container, opened);
  const camera = createMediaPair('video', 'camera', container);
  const sound = createMediaPair('audio', 'video audio', container);
  const compositor = new PreviewCompositor(canvas, stage, requestFrame, onConverted);
  let inputs = readPreviewInputs(editor.getState());
  const pictureStarts = createPictureStarts(() => inputs);
  let endWarmUp = warmUpZooms(inputs);
  let frameRequest: number | null = null;
  /** True if the next frame must be drawn at once, without waiting for the picture at a moved playhead. */
  let mustDrawNextFrame = false;
  let pictureTimer: number | undefined;
  let restTimer: number | undefined;
  let paintedGeneration: number | null = null;
  /** False while the desktop's wallpaper may still replace a plain colour. */
  let isBackgroundFinal = false;
  /** State of the current playback. Null while paused. */
  let run: {
    isFrameDue: (nowMs: number) => boolean;
    lastFrameMs: number;
    timer: ReturnType<typeof setInterval>;
    reportStart: ((wasHeld: boolean) => void) | null;
  } | null = null;

  /** Plays nothing. Only used to read the latency of the sound output. */
  let latencyContext: AudioContext | null = null;

  const transport = new PreviewTransport({
    store,
    getInputs: () => inputs,
    now: () => performance.now(),
    video,
    camera,
    sound,
    getSoundLatency: () => latencyContext?.outputLatency ?? 0,
    onStarted(wasHeld) {
      run?.reportStart?.(wasHeld);
      if (run) run.reportStart = null;
      getReports().onPlaybackMediaStarted?.();
    },
    onEnded: () => getReports().onPlaybackEnded?.(),
  });

  function scheduleFrame(): void {
    if (!listening.signal.aborted) frameRequest ??= requestAnimationFrame(onFrame);
  }

  function requestFrame(): void {
    mustDrawNextFrame = true;
    scheduleFrame();
  }

  function syncMedia(): void {
    transport.sync();
    clearTimeout(restTimer);
    if (transport.isPlaying) return;
    const isSearching = inputs.hoverPreview !== null || editor.getDragStart() !== null;
    restTimer = window.setTimeout(() => transport.syncResting(), isSearching ? SEARCH_REST_MS : REST_MS);
  }

  /** Takes the pictures that have arrived. Returns whether the screen's picture at the playhead is still missing. */
  function updatePictures(): boolean {
    const { position, isPlaying } = transport;
    const isRunning = position && !position.card && isPlaying;
    // Opens the frames of screen and camera first. Converting one of them takes long enough for the other video to move
    // on.
    const [screenFrame, cameraFrame] = [openFrame(video), openFrame(camera)];
    // Ignores a frame from behind the segment's end, because a playing element continues between two steps, even past a
    // cut.
    const isKept =
      screenFrame && !(isRunning && startsAtOrAfter(screenFrame, getSegmentSourceEndTime(position.segment)));
    const take = isPlaying ? 'convertNow' : 'convertInWorker';
    const findFit = (picture: Size) => position && compositor.findFit(inputs, position, picture);
    if (isKept) compositor.screen[take](screenFrame, video.url, findFit);
    if (cameraFrame && (isKept || !isRunning)) compositor.camera[take](cameraFrame, camera.url);
    screenFrame?.close();
    cameraFrame?.close();
    return !isKept || video.element.seeking || compositor.screen.isConverting;
  }

  function onFrame(nowMs: number): void {
    frameRequest = null;
    if (run) {
      requestFrame();
      recordEditorPerformanceSample({ metric: 'playback-raf-gap', durationMs: nowMs - run.lastFrameMs });
      run.lastFrameMs = nowMs;
      if (!run.isFrameDue(nowMs)) return;
      transport.step();
    } else if ((video.element.seeking || compositor.isConverting) && !mustDrawNextFrame) {
      pictureTimer ??= window.setTimeout(requestFrame, PICTURE_WAIT_MS);
      return;
    }
    draw();
  }

  function draw(): void {
    mustDrawNextFrame = false;
    clearTimeout(pictureTimer);
    pictureTimer = undefined;
    const { position, isPlaying } = transport;
    if (!position) return;
    const startMs = performance.now();
    const isPictureLate = updatePictures();
    // Reads the video's size if it is still unknown. A project that is opened again may use files that are already
    // loaded, so no event reports their size.
    if (!inputs.document.sourceVideoDimensions) reportVideoSize();
    const { draft } = stage.getState();
    const drafted = draft && readPreviewInputs({ ...editor.getState(), document: draft(inputs.document) });
    const card = position.card && {
      ...position.card,
      filler: drafted?.document.fillerBlocks.find(({ id }) => id === position.card?.filler.id) ?? position.card.filler,
    };
    const hasDrawn = compositor.drawPreviewFrame(drafted ?? inputs, { ...position, card }, isPlaying, isPictureLate);
    if (isBackgroundFinal && compositor.isFullyLoaded) stage.update({ isComplete: true });
    if (!hasDrawn) return;
    recordEditorPerformanceSample({ metric: 'preview-draw', durationMs: performance.now() - startMs });
    const { loadGeneration } = editor.getView();
    if (paintedGeneration === loadGeneration) return;
    paintedGeneration = loadGeneration;
    getReports().onFirstFramePainted?.();
  }

  function followStore(): void {
    const { isPlaying } = store.getSnapshot();
    const isBeginning = isPlaying && !run;
    if (isBeginning) {
      run = {
        isFrameDue: createFramePacer(),
        lastFrameMs: performance.now(),
        timer: setInterval(() => {
          if (run && performance.now() - run.lastFrameMs > UNSEEN_STEP_MS) transport.step();
        }, UNSEEN_STEP_MS),
        reportStart: measureStart(video),
      };
    } else if (!isPlaying && run) {
      clearInterval(run.timer);
      run = null;
      void latencyContext?.suspend();
    }
    syncMedia();
    scheduleFrame();
    if (!isBeginning) return;
    // Opens the audio context only after playback has started, which shouldn't wait for it.
    latencyContext ??= new AudioContext({ latencyHint: 'playback' });
    // Ignores the error that occurs if the preview closes first.
    latencyContext.resume().catch(() => {});
  }

  function followEditor(): void {
    const before = inputs;
    inputs = readPreviewInputs(editor.getState(), before);
    if (inputs === before) return;
    pictureStarts.readVideos();
    if (inputs.document.projectId !== before.document.projectId) compositor.screen.clear();
    if (needsNewWarmUp(before, inputs)) {
      endWarmUp();
      endWarmUp = warmUpZooms(inputs);
    }
    syncMedia();
    requestFrame();
  }

  /** While scrubbing, takes the new picture before the next seek begins. */
  function onMediaArrived(): void {
    if (transport.isPlaying) return;
    updatePictures();
    syncMedia();
    if (!compositor.isConverting) requestFrame();
  }

  /** Called after a conversion. Takes the picture again if a newer one has arrived in the meantime. */
  function onConverted(): void {
    if (listening.signal.aborted) return;
    updatePictures();
    requestFrame();
  }

  function drawIfNew(): void {
    const countPictures = () => compositor.screen.revision + compositor.camera.revision;
    const before = countPictures();
    updatePictures();
    if (countPictures() !== before) requestFrame();
  }

  function reportVideoSize(): void {
    const { videoWidth: width, videoHeight: height } = video.element;
    // Ignores the size of a proxy (a lighter copy for playback), which is smaller than the original video.
    if (!(width > 0) || !inputs.document.videoSources.includes(video.url ?? '')) return;
    editor.edit(
      (document) => {
        const known = document.sourceVideoDimensions;
        const isKnown = known?.width === width && known.height === height;
        return isKnown || (known && video.url !== document.videoSrc)
          ? document
          : { ...document, sourceVideoDimensions: { width, height } };
      },
      { history: 'none' },
    );
  }

  /** Plays the original video if the cache has deleted the lighter copy (proxy) that is in use. */
  function replaceLostProxy(lostUrl: string): void {
    const { proxyUrls } = editor.getView();
    if (!proxyUrls.includes(lostUrl)) return;
    editor.setView({ proxyUrls: proxyUrls.map((url) => (url === lostUrl ? undefined : url)) });
  }

  const { signal } = listening;
  video.onError = replaceLostProxy;
  watchForLostVideos([...video.elements, ...sound.elements], (url) => getReports().onVideoLost?.(url), signal);
  measureSeeks(video, (latencyMs, distance) => getReports().onSeekLatencySample?.(latencyMs, distance));
  for (const element of [...video.elements, ...camera.elements]) {
    for (const type of ['loadeddata', 'seeked']) element.addEventListener(type, onMediaArrived, { signal });
    // Waits for the new frame itself, which can arrive after the `seeked` event.
    element.addEventListener('seeking', () => element.requestVideoFrameCallback(drawIfNew), { signal });
    element.addEventListener('loadstart', () => element.requestVideoFrameCallback(requestFrame), { signal });
  }
  // Requests the first frame of the element that began to load before the listeners were added.
  opened?.requestVideoFrameCallback(requestFrame);
  for (const element of video.elements) element.addEventListener('loadedmetadata', reportVideoSize, { signal });
  // Lets the sound wait until the playhead rests again. Sound that followed a dragged playhead would slow down the picture.
  for (const element of sound.elements) element.addEventListener('seeked', syncMedia, { signal });
  document.fonts.addEventListener('loadingdone', compositor.redraw, { signal });

  const resizes = new ResizeObserver(([entry]) => {
    if (entry) compositor.room = { width: entry.contentRect.width, height: entry.contentRect.height };
    draw();
  });
  // Observes device pixels, so that a move to another display is noticed, too.
  resizes.observe(container, { box: 'device-pixel-content-box' });

  let edited = stage.getState();
  const subscriptions = [
    editor.subscribe(followEditor),
    store.subscribe(followStore),
    store.registerBeforePause(() => transport.stop()),
    store.registerPictureStart(pictureStarts.find),
    stage.subscribe(() => {
      const before = edited;
      edited = stage.getState();
      if (DRAWN_EDITS.some((key) => edited[key] !== before[key])) requestFrame();
    }),
  ];
  // Loads the wallpaper at the same time as the video.
  const wallpaperUrl = getBackgroundPictureUrl(inputs.document.settings.background);
  if (wallpaperUrl) getWallpaperImage(wallpaperUrl);
  void waitForBackground(editor).then(() => {
    isBackgroundFinal = true;
    requestFrame();
  });
  preloadSmoothCursorAssets();
  pictureStarts.readVideos();
  followStore();

  return () => {
    listening.abort();
    resizes.disconnect();
    endWarmUp();
    clearTimeout(pictureTimer);
    clearTimeout(restTimer);
    for (const unsubscribe of subscriptions) unsubscribe();
    if (run) clearInterval(run.timer);
    void latencyContext?.close();
    if (frameRequest !== null) cancelAnimationFrame(frameRequest);
    for (const picture of [compositor.screen, compositor.camera]) picture.clear();
    for (const pair of [video, camera, sound]) {
      pair.release();
      for (const element of pair.elements) element.remove();
    }
  };
}
