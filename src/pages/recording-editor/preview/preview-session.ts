import type { VideoTime } from '#contracts/base/time-axes';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { preloadSmoothCursorAssets } from '#render-model/cursor/cursor-drawing';
import { getSegmentSourceEndTime } from '#render-model/timeline/segment-sources';
import { getWallpaperImage } from '#render-model/wallpaper/wallpaper-images';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import type { Editor } from '../editor/editor';
import { untilBackgroundIsComplete } from '../presets/desktop-wallpaper';
import { findFrameStart, openFrame, startsAtOrAfter } from './drawing/held-picture';
import { PreviewCompositor } from './drawing/preview-compositor';
import { needsNewWarmUp, warmUpZooms } from './drawing/zoom-warm-up';
import { createFramePacer } from './playback/frame-pacer';
import { watchForLostVideos } from './playback/lost-videos';
import { MediaPair } from './playback/media-pair';
import { PREVIEW_MEDIA_SETTINGS, takeOpenedVideo } from './playback/opened-video';
import { measureSeeks, measureStart } from './playback/playback-metrics';
import { getSourceTime } from './playback/preview-position';
import { PreviewTransport } from './playback/preview-transport';
import { readPreviewInputs } from './preview-inputs';
import type { StageStore } from './stage-state';

/** A covered window gets no animation frames, and its sound must still follow the cuts. */
const UNSEEN_STEP_MS = 50;
/** A moved playhead is drawn together with its picture, unless that takes longer than this. */
const PICTURE_WAIT_MS = 100;
/** A playhead that has not moved for so long is at rest. */
const REST_MS = 150;
/** What the layers over the picture change in it. */
const DRAWN_EDITS = ['draft', 'typedLayerId', 'frozenOffsetSeconds'] as const;

export interface PreviewReports {
  /** Playing has reached the end of the timeline, and the store has stopped. */
  onPlaybackEnded?: (() => void) | undefined;
  /** The picture has begun to run after a request to play. */
  onPlaybackMediaStarted?: (() => void) | undefined;
  /** Once for each recording or project that is loaded. */
  onFirstFramePainted?: (() => void) | undefined;
  onSeekLatencySample?: ((latencyMs: number, distanceSeconds: number) => void) | undefined;
  /** The user's own file, from which the page reads the video, is gone. */
  onVideoLost?: ((url: string) => void) | undefined;
}

interface PreviewElements {
  /** The room that the picture is fitted into. The hidden media elements are put there too. */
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

/** Plays and draws the editor's project on a canvas, until the function that it gives is called. */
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
  let endWarmUp = warmUpZooms(inputs);
  let frameRequest: number | null = null;
  /** Whether the next frame must be drawn even if only the playhead has moved since the last one. */
  let isFrameAwaited = false;
  let pictureTimer: number | undefined;
  let restTimer: number | undefined;
  let paintedGeneration: number | null = null;
  /** Before that, the desktop's wallpaper can still take the place of a plain colour. */
  let hasItsBackground = false;
  /** What lives as long as one stretch of playing. */
  let run: {
    isFrameDue: (nowMs: number) => boolean;
    lastFrameMs: number;
    timer: ReturnType<typeof setInterval>;
    reportStart: ((wasHeld: boolean) => void) | null;
  } | null = null;

  /** Plays nothing, but knows how long sound is on its way. */
  let loudspeaker: AudioContext | null = null;

  const transport = new PreviewTransport({
    store,
    getInputs: () => inputs,
    now: () => performance.now(),
    video,
    camera,
    sound,
    getSoundLatency: () => loudspeaker?.outputLatency ?? 0,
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
    isFrameAwaited = true;
    scheduleFrame();
  }

  function syncMedia(): void {
    transport.sync();
    clearTimeout(restTimer);
    if (!transport.isPlaying) restTimer = window.setTimeout(() => transport.settle(), REST_MS);
  }

  function takePictures(): void {
    const { position, isPlaying } = transport;
    const isRunning = position && !position.card && isPlaying;
    // Both are opened before either is converted, which takes long enough for the other to move on.
    const [screenFrame, cameraFrame] = [openFrame(video), openFrame(camera)];
    // An element that plays runs on between two steps, also past a cut.
    const isKept =
      screenFrame && !(isRunning && startsAtOrAfter(screenFrame, getSegmentSourceEndTime(position.segment)));
    const take = isPlaying ? 'take' : 'takeLater';
    const findFit = () => position && compositor.findFit(inputs, position);
    if (isKept) compositor.screen[take](screenFrame, video.url, findFit);
    if (cameraFrame && (isKept || !isRunning)) compositor.camera[take](cameraFrame, camera.url);
    screenFrame?.close();
    cameraFrame?.close();
  }

  /** Not while playing, and not from a lighter copy, whose pictures begin at other times. */
  function readPictureStart(): VideoTime | null {
    const { position, isPlaying } = transport;
    const isSource = inputs.document.videoSources.includes(video.url ?? '');
    if (!position || position.card || isPlaying || inputs.hoverPreview || !isSource) return null;
    const frame = openFrame(video);
    const startTime = frame && findFrameStart(frame, getSourceTime(position));
    frame?.close();
    return startTime === null ? null : position.time - getSourceTime(position) + startTime;
  }

  function onFrame(nowMs: number): void {
    frameRequest = null;
    if (run) {
      requestFrame();
      recordEditorPerformanceSample({ metric: 'playback-raf-gap', durationMs: nowMs - run.lastFrameMs });
      run.lastFrameMs = nowMs;
      if (!run.isFrameDue(nowMs)) return;
      transport.step();
    } else if ((video.element.seeking || compositor.isConverting) && !isFrameAwaited) {
      pictureTimer ??= window.setTimeout(requestFrame, PICTURE_WAIT_MS);
      return;
    }
    draw();
  }

  function draw(): void {
    isFrameAwaited = false;
    clearTimeout(pictureTimer);
    pictureTimer = undefined;
    const { position, isPlaying } = transport;
    if (!position) return;
    const startMs = performance.now();
    takePictures();
    // A project that is opened again can play from the files that are loaded already.
    if (!inputs.document.sourceVideoDimensions) reportVideoSize();
    const { draft } = stage.getState();
    const drafted = draft && readPreviewInputs({ ...editor.getState(), document: draft(inputs.document) });
    const card = position.card && {
      ...position.card,
      filler: drafted?.document.fillerBlocks.find(({ id }) => id === position.card?.filler.id) ?? position.card.filler,
    };
    const hasDrawn = compositor.drawPreviewFrame(drafted ?? inputs, { ...position, card }, isPlaying);
    if (hasItsBackground && compositor.isWhole) stage.update({ isComplete: true });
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
      void loudspeaker?.suspend();
    }
    syncMedia();
    scheduleFrame();
    if (!isBeginning) return;
    // Opening it can take a moment, for which the start shouldn't wait.
    loudspeaker ??= new AudioContext({ latencyHint: 'playback' });
    // Refused when the preview closes first.
    loudspeaker.resume().catch(() => {});
  }

  function followEditor(): void {
    const before = inputs;
    inputs = readPreviewInputs(editor.getState(), before);
    if (inputs === before) return;
    if (inputs.document.projectId !== before.document.projectId) compositor.screen.forget();
    if (needsNewWarmUp(before, inputs)) {
      endWarmUp();
      endWarmUp = warmUpZooms(inputs);
    }
    syncMedia();
    requestFrame();
  }

  /** While scrubbing, the picture is taken before the seek that was waiting begins. */
  function onMediaArrived(): void {
    if (transport.isPlaying) return;
    takePictures();
    syncMedia();
    if (!compositor.isConverting) requestFrame();
  }

  /** While a picture was converted, the media may have got a newer one. */
  function onConverted(): void {
    if (listening.signal.aborted) return;
    takePictures();
    requestFrame();
  }

  function drawIfNew(): void {
    const countPictures = () => compositor.screen.revision + compositor.camera.revision;
    const before = countPictures();
    takePictures();
    if (countPictures() !== before) requestFrame();
  }

  function reportVideoSize(): void {
    const { videoWidth: width, videoHeight: height } = video.element;
    // A proxy is smaller than what it stands for.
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

  /** The cache can drop a proxy that is in use. The source then plays in its place. */
  function leaveLostProxy(lostUrl: string): void {
    const { proxyUrls } = editor.getView();
    if (!proxyUrls.includes(lostUrl)) return;
    editor.setView({ proxyUrls: proxyUrls.map((url) => (url === lostUrl ? undefined : url)) });
  }

  const { signal } = listening;
  video.onError = leaveLostProxy;
  watchForLostVideos([...video.elements, ...sound.elements], (url) => getReports().onVideoLost?.(url), signal);
  measureSeeks(video, (latencyMs, distance) => getReports().onSeekLatencySample?.(latencyMs, distance));
  for (const element of [...video.elements, ...camera.elements]) {
    for (const type of ['loadeddata', 'seeked']) element.addEventListener(type, onMediaArrived, { signal });
    // The new frame can reach the element after its event has said that the seek is over.
    element.addEventListener('seeking', () => element.requestVideoFrameCallback(drawIfNew), { signal });
    element.addEventListener('loadstart', () => element.requestVideoFrameCallback(requestFrame), { signal });
  }
  // Its loading has begun before anybody listened.
  opened?.requestVideoFrameCallback(requestFrame);
  for (const element of video.elements) element.addEventListener('loadedmetadata', reportVideoSize, { signal });
  for (const element of sound.elements) element.addEventListener('seeked', () => transport.settle(), { signal });
  document.fonts.addEventListener('loadingdone', compositor.redraw, { signal });

  const resizes = new ResizeObserver(([entry]) => {
    if (entry) compositor.room = { width: entry.contentRect.width, height: entry.contentRect.height };
    draw();
  });
  // Counted in the display's pixels, so that it also tells of a move to another display.
  resizes.observe(container, { box: 'device-pixel-content-box' });

  let edited = stage.getState();
  const subscriptions = [
    editor.subscribe(followEditor),
    store.subscribe(followStore),
    store.registerBeforePause(() => transport.stop()),
    store.registerPictureStart(readPictureStart),
    stage.subscribe(() => {
      const before = edited;
      edited = stage.getState();
      if (DRAWN_EDITS.some((key) => edited[key] !== before[key])) requestFrame();
    }),
  ];
  // The wallpaper loads while the video does.
  const wallpaperUrl = getBackgroundPictureUrl(inputs.document.settings.background);
  if (wallpaperUrl) getWallpaperImage(wallpaperUrl);
  void untilBackgroundIsComplete(editor).then(() => {
    hasItsBackground = true;
    requestFrame();
  });
  preloadSmoothCursorAssets();
  followStore();

  return () => {
    listening.abort();
    resizes.disconnect();
    endWarmUp();
    clearTimeout(pictureTimer);
    clearTimeout(restTimer);
    for (const unsubscribe of subscriptions) unsubscribe();
    if (run) clearInterval(run.timer);
    void loudspeaker?.close();
    if (frameRequest !== null) cancelAnimationFrame(frameRequest);
    for (const picture of [compositor.screen, compositor.camera]) picture.forget();
    for (const pair of [video, camera, sound]) {
      pair.release();
      for (const element of pair.elements) element.remove();
    }
  };
}
