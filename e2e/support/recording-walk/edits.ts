/**
 * Reads a recording editor's edits and calculates what they show, with code of its own that is as simple as possible.
 */

import { HISTORY_PIECES } from '../../../src/pages/recording-editor/document/document-pieces';
import type { RecordingProjectState } from '../../../src/pages/recording-editor/document/recording-project';
import type { Span } from '../../../src/render-model/timeline/timeline-spans';
import { until } from '../../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../../stand-ins/desktop/remote/remote-window';
import { EDITOR_ROOT } from '../editor-handle';
import { DEFAULT_VIDEO_PLACE } from '../preview';

const FPS = 30;
/**
 * Pieces of the document to compare, without invisible ones. The duration is left out, because it includes footage
 * after the last clip, which a saved project may drop.
 */
const PIECES = HISTORY_PIECES.filter(
  (piece) => piece !== 'cursorData' && piece !== 'annotationData' && piece !== 'duration',
);
export type Piece = (typeof PIECES)[number];
export type Edits = Pick<RecordingProjectState, Piece>;

const SHRINK = 8;
/** Size of the numbered picture. Its cells are so small that a blur makes them unreadable. */
export const NUMBERS_PICTURE = { width: 640 / SHRINK, height: 360 / SHRINK, shrink: SHRINK };
/** Position of the cells in the preview and in an export. */
export const NUMBERS_PLACE = {
  x: DEFAULT_VIDEO_PLACE.x + (DEFAULT_VIDEO_PLACE.width * (1 - 1 / SHRINK)) / 2,
  y: DEFAULT_VIDEO_PLACE.y + (DEFAULT_VIDEO_PLACE.height * (1 - 1 / SHRINK)) / 2,
  width: DEFAULT_VIDEO_PLACE.width / SHRINK,
  height: DEFAULT_VIDEO_PLACE.height / SHRINK,
};

/** Parses edits. Media URLs are removed, because they change each time. */
export function parseEdits(json: string): Edits {
  const isAddress = (value: unknown) => typeof value === 'string' && /^(blob|data|https?|lumarek-file):/.test(value);
  const project = JSON.parse(json, (key, value) =>
    ['videoUrl', 'audioUrl'].includes(key) || isAddress(value) ? 'media' : value,
  );
  return Object.fromEntries(PIECES.map((piece) => [piece, project[piece]])) as unknown as Edits;
}

/** Reads everything that Undo can restore. */
export async function readEdits(editor: RemoteWindow): Promise<Edits> {
  const pick = `${JSON.stringify(PIECES)}.map((piece) => [piece, ${EDITOR_ROOT}.editor.getDocument()[piece]])`;
  return parseEdits(String(await editor.evaluate(`JSON.stringify(Object.fromEntries(${pick}))`)));
}

/** Returns the URLs of media that can't be read any more. A saved project lacks the videos of deleted clips. */
export const listLostMedia = (editor: RemoteWindow) =>
  editor.evaluate(`(async () => {
    const project = ${EDITOR_ROOT}.editor.getDocument();
    const addresses = new Set([
      ...project.videoSegments.map(({ sourceIndex = 0 }) => project.videoSources[sourceIndex]),
      ...project.cameraSegments.map(({ videoUrl }) => videoUrl),
      ...project.voiceoverSegments.map(({ audioUrl }) => audioUrl),
      ...project.imageOverlays.map(({ src }) => src),
      project.settings.background.wallpaperUploadUrl,
    ].filter(Boolean));
    const isLost = (address) => fetch(address).then(({ ok, body }) => body?.cancel().then(() => !ok), () => true);
    const answers = await Promise.all([...addresses].map(async (address) => (await isLost(address)) ? [address] : []));
    return answers.flat();
  })()`);

/**
 * Waits until Undo has this many steps, so that the last edit is complete. Automatic changes of the editor aren't
 * steps.
 */
export async function untilStepEnds(editor: RemoteWindow, stepCount: number): Promise<void> {
  const pieces = PIECES.filter((piece) => piece !== 'settings' && piece !== 'textOverlays');
  const hasEnded = `(({ editor, session }) => {
    const describe = (project) => JSON.stringify([
      ${JSON.stringify(pieces)}.map((piece) => project[piece]),
      project.settings.background.wallpaperId,
      project.textOverlays.map(({ id, text }) => [id, text]),
    ]);
    const recorded = session.history.getEntries()[${stepCount}];
    return recorded !== undefined && describe(recorded) === describe(editor.getDocument());
  })(${EDITOR_ROOT})`;
  await until('the last edit to end', async () => (await editor.evaluate(hasEnded)) || undefined);
}

/** A part of the recording that plays. `from` and `to` are in seconds of the recording. */
export interface Clip {
  /** Index of the video source. */
  source: number;
  from: number;
  to: number;
  speed: number;
}

interface Part {
  /** Start in seconds of the finished video. */
  start: number;
  end: number;
  /** The part of the recording that is shown; null for a title card. */
  clip: (Clip & { videoTime: number; recordingTime: number }) | null;
}

/** Returns the clips and title cards in playing order. */
export function listParts({ videoSegments, fillerBlocks }: Edits): Part[] {
  const parts: Part[] = [];
  const add = (seconds: number, clip: Part['clip']) => {
    const start = parts.at(-1)?.end ?? 0;
    parts.push({ start, end: start + seconds, clip });
  };
  const segments = videoSegments.toSorted((one, other) => one.startTime - other.startTime);
  for (const [slot, segment] of [...segments, null].entries()) {
    for (const card of fillerBlocks) if (card.sequenceIndex === slot) add(card.duration, null);
    if (!segment) continue;
    const { startTime, endTime, sourceIndex: source = 0, sourceStartTime: from = startTime, speed = 1 } = segment;
    const seconds = endTime - startTime;
    const recordingTime = segment.sourceTimelineStartTime ?? startTime;
    add(seconds / speed, { source, from, to: from + seconds, speed, videoTime: startTime, recordingTime });
  }
  return parts;
}

export const listClips = (edits: Edits): Clip[] =>
  listParts(edits).flatMap(({ clip }) => {
    if (!clip) return [];
    const { source, from, to, speed } = clip;
    return { source, from, to, speed };
  });

const UNSURE_SECONDS = 0.1;
const CARD_FADE_SECONDS = 1.1;
/** Time of the finished video for which a blur may be visible outside of its span. Inside, it hides everything. */
const BLUR_FADE_SECONDS = 0.3;
const ZOOM_SECONDS = 2;

export const isCropped = ({ cropRegion }: Edits) => (cropRegion?.height ?? 1) < 1;
const fillsScreen = ({ cameraSettingsById }: Edits) =>
  Object.values(cameraSettingsById).some(({ positionMode }) => positionMode === 'screen');

/** Returns the frame number that is readable at a time: null for none, undefined if it is uncertain. */
export function frameAt(edits: Edits, time: number): number | null | undefined {
  const part = listParts(edits).find(({ start, end }) => time >= start && time < end);
  const isWithin = (start: number, end: number, at: number, margin: number) => at > start - margin && at < end + margin;
  if (!part || isCropped(edits) || fillsScreen(edits)) return undefined;
  const { start, end, clip } = part;
  if (!isWithin(start, end, time, clip ? -UNSURE_SECONDS : -CARD_FADE_SECONDS)) return undefined;
  if (!clip) return null;
  const passed = (time - start) * clip.speed;
  const sourceTime = clip.from + passed;
  const covers = (item: Span, margin: number) =>
    isWithin(item.startTime, item.endTime, clip.videoTime + passed, margin);
  const recordingTime = clip.recordingTime + passed;
  if (edits.zoomPoints.some((zoom) => isWithin(zoom.startTime, zoom.endTime, recordingTime, ZOOM_SECONDS)))
    return undefined;
  if ([...edits.textOverlays, ...edits.imageOverlays].some((item) => covers(item, UNSURE_SECONDS))) return undefined;
  if (edits.blurOverlays.some((blur) => covers(blur, -UNSURE_SECONDS))) return null;
  const fadeSeconds = BLUR_FADE_SECONDS * Math.max(1, clip.speed);
  return edits.blurOverlays.some((blur) => covers(blur, fadeSeconds)) ? undefined : sourceTime * FPS;
}

interface Moment {
  isBlurred: boolean;
  /** Matching time in the camera's video; null without a camera. */
  cameraTime: number | null;
}

/** Lists what is shown with each tenth of a second of each source. */
export function listMoments(edits: Edits): Map<string, Moment> {
  const moments = new Map<string, Moment>();
  for (const { clip } of listParts(edits)) {
    if (!clip) continue;
    // Moments at a cut are skipped, since they can belong to either clip.
    for (let tenth = Math.ceil(clip.from * 10 + 0.1); tenth < clip.to * 10 - 0.1; tenth++) {
      const time = clip.videoTime + tenth / 10 - clip.from;
      const covers = ({ startTime, endTime }: Span) => time >= startTime - 0.001 && time <= endTime + 0.001;
      const camera = edits.cameraSegments.find(covers);
      const cameraTime = camera ? camera.recordingStartTime + time - camera.startTime : null;
      moments.set(`${clip.source}:${tenth / 10}`, { isBlurred: edits.blurOverlays.some(covers), cameraTime });
    }
  }
  return moments;
}
