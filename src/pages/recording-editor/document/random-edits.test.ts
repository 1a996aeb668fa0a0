/*
 * Runs long series of random edits on a sample project and checks after each edit that the project
 * still keeps its rules. `listEdits` turns a seeded random generator into edits, and the test
 * picks one of them at a time. `findBrokenRule` then looks at the new document alone, while
 * `findStrayOverlay` and `findStrayZoom` compare it with the document before the edit.
 * `watchBlurs` remembers blurred footage over the whole run, so it must see the document after
 * each edit. At the end the project is saved, opened again and compared.
 */
import { expect, test } from 'vitest';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceLength,
  getSegmentSourceStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getSegmentSourceTimelineRange } from '#render-model/timeline/timeline-time';
import { getZoomStateAtTime } from '#render-model/zoom/zoom-state';
import { type EditorActions, getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from '../session/testing/sample-work';
import { createSessionBench } from '../session/testing/session-bench';
import { dragOverlay } from '../timeline/gestures/drag-ranges';
import { say, transcriptOf } from '../transcript/testing/transcripts';
import { getTranscriptView } from '../transcript/text/derived-text';
import { getTextRows, getViewWords } from '../transcript/text/transcript-view';
import { getTranscriptActions } from '../transcript/transcript-actions';
import { addVoiceover, findFreeStart, fitTake } from '../voiceover/place-take';
import { SHORTEST_VOICEOVER_SECONDS } from './audio-edits';
import { getTimeMaps, getVideoFootage } from './derived';
import { pickPieces, STORED_PIECES } from './document-pieces';
import { getDrawnZooms } from './drawn-zooms';
import { keepConsistent } from './keep-consistent';
import { findById, groupBy } from './pieces';
import { createRecordingProject, type RecordingProjectState } from './recording-project';
import { trimSegment } from './segment-edits';
import { getConnectableCuts } from './segment-joins';
import { getFootageSpans, getZoomFootage } from './zoom-edits';

/**
 * Each seed makes a test of its own, so a failing series can be run again alone.
 */
const SEEDS = [1, 2, 3, 4, 5, 6, 7, 8, 57];
const EDITS_PER_SEED = 500;
/**
 * The seconds by which times may differ. Checks also move times inward by this much, so that a
 * time at a cut clearly belongs to one side.
 */
const SLACK = 0.0002;
/**
 * Between two zooms that are closer than this, the view may stay zoomed in.
 */
const LONGEST_HELD_GAP_SECONDS = 0.75;
/**
 * These edits may change zooms on purpose, so `findStrayZoom` doesn't judge them.
 */
const ZOOM_EDITS = ['addZoom', 'moveZoom', 'cutAndPaste'];
const SOURCE_SECONDS = 120;
/**
 * The sentences start at 1 s, 6.5 s and so on up to 105.5 s, within the 120 s of the recording.
 * The words "um" and "uh" give the cleanup of fillers something to find.
 */
const TRANSCRIPT = transcriptOf(
  ...Array.from({ length: 20 }, (_, index) => say('so um this is what we have built uh last week', 1 + index * 5.5)),
);

/**
 * Makes the same series of numbers for the same seed, which Math.random can't do.
 */
function createRandom(seed: number) {
  let state = seed * 7919;
  const below = (limit: number) => {
    // `Math.imul` keeps the low 32 bits of the product, and `>>> 0` brings the sum back to 0 to 2
    // ** 32 - 1. The quotient below is therefore less than 1, and `below` doesn't reach its limit.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return (state / 2 ** 32) * limit;
  };
  const index = (count: number) => Math.floor(below(count));
  // On an empty list `pick` returns undefined in spite of its type, so callers with a list that
  // may be empty must check the result.
  return { below, index, pick: <Item>(items: readonly Item[]): Item => items[index(items.length)]! };
}

const listVoices = ({ voiceoverSegments }: RecordingProjectState) =>
  sortByStartTime(voiceoverSegments).map(({ id }) => id);

/** Lists all edits that a user can make. On an empty track, they get an id that doesn't exist. */
function listEdits(editor: Editor, { below, index, pick }: ReturnType<typeof createRandom>) {
  const { segments, zooms, cards, overlays, audio, camera, clipboard, properties, transport }: EditorActions =
    getActions(editor);
  // Holds the function and not its result, so that each edit reads the document of its own moment.
  const project = editor.getDocument;
  const idIn = (items: readonly { id: string }[]) => pick(items)?.id ?? 'missing';
  const segment = () => pick(project().videoSegments);
  const cardId = () => idIn(project().fillerBlocks);
  // With 3 segments this gives -1 to 4, so it also tries places outside the list on both sides.
  const slot = () => index(project().videoSegments.length + 3) - 1;
  /** Returns a random time, often at the edge of a segment, where most mistakes are. */
  const time = () => {
    const { startTime, endTime } = segment();
    // Half of the picks are an exact edge. The others lie anywhere in the recording or inside the
    // segment.
    return pick([below(SOURCE_SECONDS), startTime + below(endTime - startTime), startTime, endTime]);
  };
  // The length is between 0.3 and 6.3 s. The default start is drawn anew on each call.
  const range = (startTime = time()) => ({ startTime, endTime: startTime + 0.3 + below(6) });
  const transcript = getTranscriptActions(editor);
  const words = () => {
    const all = getViewWords(getTranscriptView(project())!).map(({ id }) => id);
    const first = index(all.length);
    // Selects 1 to 9 words in a row, or fewer at the end of the transcript.
    return { selectionType: 'text' as const, paragraphId: '', wordIds: all.slice(first, first + 1 + index(9)) };
  };
  // Picks a function first and then calls it, so that only one selection is made.
  const selectAny = () =>
    pick([
      () => zooms.select(idIn(project().zoomPoints)),
      () => cards.select(cardId()),
      () => camera.select(idIn(project().cameraSegments)),
      () => audio.select(segment().id),
    ])();

  return {
    split: () => segments.split(time(), index(5) === 0),
    // A second entry without the flag makes splits more frequent, which gives the other edits more
    // segments to work on.
    splitAgain: () => segments.split(time()),
    connect() {
      const cut = pick([...getConnectableCuts(project()).values()]);
      if (cut) segments.connect(cut.segments[0].id, cut.segments[1].id);
    },
    trim() {
      const { id, startTime, endTime } = segment();
      const baseline = project().segmentTrimBaselines[id]!;
      // Moves an edge by up to a fifth of the length outward, or by less than 0.45 of it inward. A
      // segment of 10 s can so grow by 2 s or shrink by 4.5 s at each end. As both insets stay
      // below 0.45, the ends can't cross.
      const inset = () => (endTime - startTime) * pick([below(0.4) - 0.2, below(0.45)]);
      const to = {
        startTime: Math.max(baseline.startTime, startTime + inset()),
        endTime: Math.min(baseline.endTime, endTime - inset()),
      };
      // The limits above keep the new times inside the baseline, so the trim doesn't ask for more
      // than the segment may show.
      editor.edit((document) => trimSegment(document, id, to));
    },
    resetTrim: () => segments.resetTrim(segment().id),
    speed: () => segments.update(segment().id, { speed: pick([0.5, 1, 1, 3]) }),
    padding: () => segments.setPadding(segment().id, pick([undefined, 0, 20])),
    reset: () => properties.segment.reset(segment().id),
    move: () => segments.move(segment().id, slot(), pick([undefined, cardId()]), pick([undefined, cardId()])),
    // Removes a segment in only one of three picks, which leaves more footage for later edits.
    remove: () => index(3) === 0 && segments.remove(segment().id),
    seek: () => transport.seek(time()),
    addZoom: () => zooms.add(range()),
    // The level runs from 0 to almost 4, so it also tries values below 1.
    moveZoom: () => zooms.update(idIn(project().zoomPoints), { ...range(), zoomLevel: below(4) }),
    addCard: () => cards.addAtPlayhead(),
    moveCard: () => cards.move(cardId(), slot()),
    removeCard: () => cards.remove(cardId()),
    addLayer: () => cards.addLayer(cardId(), pick(['text', 'image'])),
    addOverlay: () => overlays[pick(['blur', 'text', 'image'] as const)].addAtPlayhead(),
    // Drags an end or the whole text by up to 10 s in either direction. It passes overlays of all
    // kinds, as the drag takes them into account.
    dragText() {
      const { blurOverlays: blur, imageOverlays: image, textOverlays: text } = project();
      const original = pick(text);
      if (!original) return;
      const drag = { id: original.id, part: pick(['start', 'end', 'move'] as const), original };
      overlays.text.update(
        original.id,
        dragOverlay(getVideoFootage(project()), { blur, image, text }, drag, below(20) - 10),
      );
    },
    mute: () => audio.toggleMute(segment().id),
    speak() {
      // Looks for a free start near a random time and then fits the length. Without a span no clip
      // is made, and the edit changes nothing.
      const span = fitTake(project(), range(findFreeStart(project(), time())));
      const [audioUrl, cameraUrl] = ['voice', 'face'].map((name) => URL.createObjectURL(new Blob([name])));
      const clip = span && { id: crypto.randomUUID(), audioUrl: audioUrl!, ...span };
      if (clip) editor.edit((document) => addVoiceover(document, clip, pick([null, cameraUrl!])));
    },
    moveVoice: () => audio.moveVoiceover(idIn(project().voiceoverSegments), range()),
    trimVoice() {
      const clip = pick(project().voiceoverSegments);
      if (!clip) return;
      const order = listVoices(project());
      // The handle of a block can't be dragged beyond the block's other end.
      const startTime = Math.min(clip.startTime + below(2) - 1, clip.endTime - SHORTEST_VOICEOVER_SECONDS);
      audio.moveVoiceover(clip.id, { startTime, endTime: clip.endTime });
      // Checked here and not in `findBrokenRule`, because the order from before the edit is
      // needed.
      expect(listVoices(project()), 'a trimmed voiceover keeps its turn').toEqual(order);
    },
    removeVoice() {
      const clip = pick(project().voiceoverSegments);
      if (clip) audio.remove(clip.id);
    },
    hideCamera: () => camera.toggleHidden(idIn(project().cameraSegments)),
    deleteWords: () => transcript.deleteSelection(words()),
    muteWords: () => transcript.setSelectionMuted(words(), index(2) === 0),
    deleteParagraph() {
      const row = pick(getTextRows(getTranscriptView(project())!));
      if (row) transcript.deleteSelection({ selectionType: 'paragraph', paragraphId: row.id, wordIds: row.wordIds });
    },
    recoverParagraph: () => transcript.recoverParagraph(pick(project().deletedTranscriptMarkers)?.paragraphId ?? ''),
    // Runs in only one of nine picks, because a cleanup can cut the whole recording at once.
    cleanUp: () => index(9) === 0 && transcript.cleanUp(pick(['silence', 'filler'])),
    // The seek comes after the cut, so the target time is drawn from the segments that are left.
    // If the selection found nothing to cut, there may be no item to paste.
    cutAndPaste() {
      selectAny();
      clipboard.cut();
      transport.seek(time());
      const item = editor.getView().copiedTimelineItem;
      if (item) clipboard.pasteCutItem(item);
    },
  };
}

/** Whether a time lies in a segment, and not in a gap. */
const isShown = ({ videoSegments }: RecordingProjectState, time: number) =>
  videoSegments.some(({ startTime, endTime }) => time >= startTime && time < endTime);

/** Returns a function that counts the title cards before a time. */
function createCardCounter(document: RecordingProjectState) {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(document);
  return (time: number) => {
    // Finds the last segment that starts by this time, so a time in a gap counts with the segment
    // before it. In the third segment the slot is 2, and cards with a sequence index of up to 2
    // count.
    const slot = sortedSegments.findLastIndex(({ startTime }) => startTime <= time);
    return validFillerBlocks.filter(({ sequenceIndex }) => sequenceIndex <= slot).length;
  };
}

/** Returns the parts of the recording that a zoom may cover without being divided. */
function listZoomStretches(document: RecordingProjectState): Span[] {
  // The stretches are measured in footage, so they are converted to video times before they are
  // compared with zooms.
  const { stretches, toTime } = getZoomFootage(document);
  return stretches.map(toTime);
}

/** Whether the view is zoomed in only over zooms, and over the short footage between two of them. */
function isZoomedByZooms(document: RecordingProjectState): boolean {
  // Checks the middle of each segment. There a zoom must be near, or the zoom level must be 1. It
  // doesn't demand that the view is zoomed in where a zoom lies.
  const { toFootage } = getZoomFootage(document);
  const drawn = getDrawnZooms(document);
  return document.videoSegments.every((segment) => {
    const { startTime, endTime } = getSegmentSourceTimelineRange(segment);
    const middle = (startTime + endTime) / 2;
    // Measures the distance in footage, so that a gap between clips doesn't count. If a zoom ends
    // 0.5 s before the middle, the view may still be zoomed in. At 1 s it may not, unless another
    // zoom is near.
    const isNear = (zoom: Span) =>
      covers(zoom, middle) || Math.abs(toFootage(zoom.endTime) - toFootage(middle)) < LONGEST_HELD_GAP_SECONDS + SLACK;
    return document.zoomPoints.some(isNear) || getZoomStateAtTime(drawn, middle).zoomLevel === 1;
  });
}

/** Returns the first rule that the project breaks. */
function findBrokenRule(document: RecordingProjectState): string | undefined {
  const { videoSegments, cameraSegments, zoomPoints, fillerBlocks } = document;
  const maps = getTimeMaps(document);
  const countCards = createCardCounter(document);
  // The first item is compared with 0, so it may not start before the recording does. Items may
  // touch, but each must have a length.
  const areApart = (items: readonly Span[]) =>
    sortByStartTime(items).every(
      ({ startTime, endTime }, at, all) => endTime > startTime && startTime >= (all[at - 1]?.endTime ?? 0) - SLACK,
    );
  // Each item must fit into a single span. Two spans that touch don't count as one.
  const areWithin = (items: readonly Span[], spans: readonly Span[]) =>
    items.every((item) =>
      spans.some((span) => item.startTime >= span.startTime - SLACK && item.endTime <= span.endTime + SLACK),
    );
  const areIn = (ids: readonly string[], items: readonly { id: string }[]) =>
    ids.every((id) => items.some((item) => item.id === id));
  let areFinite = true;
  // Uses the replacer only to visit each nested value, and drops the text. The check can't be made
  // on the text, where JSON writes NaN and Infinity as null. Returning `value` lets the walk go
  // deeper.
  JSON.stringify(document, (_key, value) => {
    if (typeof value === 'number' && !Number.isFinite(value)) areFinite = false;
    return value;
  });

  // All rules are evaluated, and the name of the first one that fails becomes the test's message.
  // The last rule runs `keepConsistent` against a new project and against a copy with another
  // segment list. Both must return the very same document, which shows that a second pass changes
  // nothing.
  const rules = {
    'numbers are finite': areFinite,
    'segments lie apart': videoSegments.length > 0 && areApart(videoSegments),
    'each segment reads as much of its file as it is long': videoSegments.every(
      (segment) =>
        Math.abs(getSegmentSourceLength(segment) - (segment.endTime - segment.startTime)) < SLACK &&
        getSegmentSourceStartTime(segment) >= -SLACK &&
        getSegmentSourceEndTime(segment) <= SOURCE_SECONDS + SLACK,
    ),
    'no footage plays twice': areApart(getFootageSpans(document)),
    'what was trimmed has room to return': areApart(Object.values(document.segmentTrimBaselines)),
    'the playhead reaches everything': Object.values(document.segmentTrimBaselines).every(
      ({ endTime }) => endTime <= document.duration + SLACK,
    ),
    'zooms lie apart, cross cuts only, and begin and end in footage':
      areApart(zoomPoints) &&
      areWithin(zoomPoints, listZoomStretches(document)) &&
      zoomPoints
        .flatMap(({ startTime, endTime }) => [startTime, endTime])
        .every((time) => getFootageSpans(document).some((span) => covers(span, time))),
    'only zooms zoom in': isZoomedByZooms(document),
    'texts and images begin and end in footage, on the same side of each title card': [
      ...document.imageOverlays,
      ...document.textOverlays,
    ].every(({ startTime, endTime }) => {
      // Moves both ends inward, because a segment doesn't include its end time. An overlay that
      // ends exactly at a cut would otherwise count as lying in the next segment or in a gap.
      const ends = [startTime + SLACK, endTime - SLACK];
      return ends.every((time) => isShown(document, time)) && countCards(ends[0]!) === countCards(ends[1]!);
    }),
    'every card plays, in a place of its own':
      maps.validFillerBlocks.length === fillerBlocks.length &&
      new Set(fillerBlocks.map((card) => `${card.sequenceIndex} ${card.sequenceOrder}`)).size === fillerBlocks.length,
    'voiceovers lie apart': areApart(document.voiceoverSegments),
    'cameras have a length and settings': cameraSegments.every(
      (camera) =>
        camera.endTime > camera.startTime && camera.recordingStartTime >= 0 && camera.id in document.cameraSettingsById,
    ),
    "the pieces of a voiceover's camera lie apart": document.voiceoverSegments.every(({ id }) =>
      areApart(cameraSegments.filter((camera) => camera.voiceoverSegmentId === id)),
    ),
    'no entry outlives its item':
      areIn([...Object.keys(document.cameraSettingsById), ...document.hiddenCameraSegmentIds], cameraSegments) &&
      areIn(
        [
          ...Object.keys({ ...document.segmentTrimBaselines, ...document.segmentPaddingById }),
          ...document.removedVideoAudioSegmentIds,
        ],
        [...videoSegments, ...document.voiceoverSegments],
      ),
    'the time maps invert each other': videoSegments.every(({ startTime, endTime }) => {
      // Uses the middle, as a time at an edge may belong to either of two segments or to a title
      // card.
      const time = (startTime + endTime) / 2;
      const position = maps.videoToTimelineTime(time);
      return !maps.isInFillerPeriod(position) && Math.abs(maps.timelineToSourceTime(position) - time) < 1e-6;
    }),
    'the consistency step has nothing left to do': [
      createRecordingProject(),
      { ...document, videoSegments: [...videoSegments] },
    ].every((previous) => keepConsistent(previous, document) === document),
  };
  // Returns undefined if all rules hold.
  return Object.entries(rules).find(([, holds]) => !holds)?.[0];
}

/** Converts video times to numbers that identify the footage, by its place in the file or in the order of play. */
function numberFootage({ videoSegments }: RecordingProjectState, order: 'file' | 'play') {
  // The order 'play' counts the seconds of the segments before, without gaps. With clips at 0 to
  // 10 and 15 to 20, the time 16 becomes 11, and `toTime` turns 11 back into 16.
  let played = 0;
  const clips = sortByStartTime(videoSegments).map((segment) => {
    const { startTime, endTime } = segment;
    // Files are 1000 apart, which is more than the 120 s of the recording, so their numbers don't
    // meet. Second 12 of the file with index 1 becomes 1012.
    const from = order === 'file' ? 1000 * getSegmentSourceIndex(segment) + getSegmentSourceStartTime(segment) : played;
    played += endTime - startTime;
    return { startTime, from, to: from + endTime - startTime };
  });
  return {
    toNumber(time: number): number {
      // Expects a time inside a segment. A time in a gap would count on from the clip before it,
      // and a time before the first clip would throw. Callers therefore filter with `isShown` or
      // pass times from `toTime`.
      const { startTime, from } = clips.findLast((clip) => clip.startTime <= time)!;
      return from + time - startTime;
    },
    /** Returns the video time of a numbered piece of footage, or undefined if that footage doesn't play. */
    toTime(number: number): number | undefined {
      // The end is excluded, so a number at the border of two clips belongs to the later one.
      const clip = clips.find(({ from, to }) => number >= from && number < to);
      return clip && clip.startTime + number - clip.from;
    },
  };
}

/**
 * Widens the span a little at both ends, so that rounding doesn't push an edge outside.
 */
const covers = ({ startTime, endTime }: Span, time: number) => time > startTime - SLACK && time < endTime + SLACK;

/** Lists the times of a span in steps of 0.1 s, and its end. */
function listTenths({ startTime, endTime }: Span): number[] {
  const [first, last] = [startTime + SLACK, endTime - SLACK];
  // A span of 1 s gives 11 times and one of 1.5 s gives 16. `findStrayZoom` uses these counts as
  // lengths.
  return [...Array.from({ length: Math.ceil((last - first) * 10) }, (_, tenth) => first + tenth / 10), last];
}

/**
 * Finds a text or image that an edit has deleted or put over other footage. It must go on over cuts, and keep its
 * longest part if a title card divides it. After the move of a clip, texts and images must keep their times instead.
 */
function findStrayOverlay(before: RecordingProjectState, after: RecordingProjectState, isMove: boolean) {
  // After a move, texts keep their place in the order of play, so footage is numbered that way.
  // After other edits the same footage must stay covered, so it is numbered by its place in the
  // file.
  const [old, now] = [before, after].map((document) => numberFootage(document, isMove ? 'play' : 'file'));
  const inPlay = numberFootage(after, 'play');
  // Measures from the first to the last time of a part in seconds of play, so gaps inside the part
  // don't make it longer. Without parts the result is 0.
  const getLongest = (parts: readonly number[][]) =>
    Math.max(0, ...parts.map((times) => inPlay.toNumber(Math.max(...times)) - inPlay.toNumber(Math.min(...times))));
  const overlaysAfter = [...after.textOverlays, ...after.imageOverlays];

  return [...before.textOverlays, ...before.imageOverlays].find((overlay) => {
    // Follows the overlay's footage from its old time over its number to its new time. Footage
    // that no longer plays gives undefined and drops out.
    const times = listTenths(overlay)
      .filter((time) => isShown(before, time))
      .flatMap((time) => now!.toTime(old!.toNumber(time)) ?? []);
    // Times with the same number of cards before them lie on the same side of each title card, so
    // every group is one part.
    const parts = [...groupBy(times, createCardCounter(after)).values()];
    const longest = getLongest(parts);
    // Ignores overlays of less than a second, which the edit may delete or extend.
    if (longest < 1 - 3 * SLACK) return false;

    const left = findById(overlaysAfter, overlay.id);
    if (!left) return true;
    const isOverOther = listTenths(left).some((time) => {
      // Goes the other way, from what the overlay covers now to where that was before. Restored
      // footage had no time before and isn't held against the edit.
      const timeBefore = isShown(after, time) ? old!.toTime(now!.toNumber(time)) : undefined;
      return timeBefore !== undefined && !covers(overlay, timeBefore);
    });
    // Any part that is still fully covered will do, if it is at most 0.1 s shorter than the
    // longest. Two parts of almost the same length are therefore both valid.
    const kept = parts.filter((part) => part.every((time) => covers(left, time)));
    return isOverOther || getLongest(kept) < longest - 0.1;
  });
}

/**
 * Finds footage that an edit has zoomed in or out, although it changed no zoom. Only a whole rest of less than 1.5 s may
 * get lost, and parts of less than a second when a zoom is divided.
 */
function findStrayZoom(before: RecordingProjectState, after: RecordingProjectState): number | undefined {
  // Leaves out the edges of the footage, where rounding could decide the result.
  const plays = (document: RecordingProjectState, time: number) =>
    getFootageSpans(document).some((span) => time > span.startTime + SLACK && time < span.endTime - SLACK);
  const isZoomed = ({ zoomPoints }: RecordingProjectState, time: number) =>
    zoomPoints.some((zoom) => covers(zoom, time));
  // Divides each old zoom by the stretches of the new document, and keeps only times whose footage
  // still plays.
  const parts = before.zoomPoints.flatMap((zoom) => {
    const left = listZoomStretches(after).map((stretch) =>
      listTenths(zoom).filter((time) => covers(stretch, time) && plays(after, time)),
    );
    // More than 16 times means that over 1.5 s of the zoom is left. A shorter rest may disappear
    // as a whole, so it isn't checked.
    return left.flat().length > 16 ? left : [];
  });
  // Footage that didn't play before is ignored, because it may come back under a zoom.
  const added = after.zoomPoints.flatMap(listTenths).filter((time) => plays(before, time) && !isZoomed(before, time));
  const lost = parts
    .filter(({ length }) => length > 11)
    .flat()
    .filter((time) => !isZoomed(after, time));
  return [...added, ...lost][0];
}

/**
 * Returns a function that checks whether footage is visible that was blurred before. The test never deletes a blur, so
 * the footage must stay hidden, even when it is restored.
 */
function watchBlurs(): (document: RecordingProjectState) => boolean {
  // Both lists live as long as the returned function, so each test needs a watcher of its own.
  const known = new Set<string>();
  const hidden: number[] = [];
  return (document) => {
    const { toNumber, toTime } = numberFootage(document, 'file');
    for (const blur of document.blurOverlays) {
      // Samples a blur only when its id first appears. Its later changes are what the check
      // judges, so they must not add to the list or remove from it.
      if (known.has(blur.id)) continue;
      known.add(blur.id);
      const shown = listTenths(blur).filter((time) => isShown(document, time));
      // Stores places in the file instead of times, as these stay the same when clips move or
      // footage is trimmed and restored.
      hidden.push(...shown.map(toNumber));
    }
    // Footage that doesn't play now has no time and passes, but it stays in the list and is
    // checked again once it returns.
    return hidden.some((number) => {
      const time = toTime(number);
      return time !== undefined && !document.blurOverlays.some((blur) => covers(blur, time));
    });
  };
}

/** Returns the content of a project file without URLs, which each save replaces. */
const readStored = (document: RecordingProjectState) => ({
  ...pickPieces(document, STORED_PIECES),
  cameraSegments: document.cameraSegments.map(({ videoUrl: _url, ...camera }) => camera),
  voiceoverSegments: document.voiceoverSegments.map(({ audioUrl: _url, ...clip }) => clip),
});

test.each(SEEDS)('random edits keep the project whole, and it opens as it was saved (seed %d)', async (seed) => {
  // Gives the sample file the same length that the rules use as the limit for segments.
  const video = JSON.stringify({ duration: SOURCE_SECONDS, videoWidth: 1280, videoHeight: 720 });
  const { videoFilePath, cameraFilePath } = SAMPLE_LAUNCH;
  const bench = createSessionBench({ ...SAMPLE_FILES, [videoFilePath]: video });
  const { editor, session } = await bench.open({
    videoFilePath,
    cameraFilePath,
    cameraStartOffsetSeconds: 0.3,
    hasMicAudio: true,
  });
  // The edits of words read the transcript without a check for null, so it must be there before
  // the first edit.
  editor.edit((document) => ({ ...document, transcriptData: TRANSCRIPT }));
  editor.setView({ prefersReducedMotion: true });
  const random = createRandom(seed);
  const edits = Object.entries(listEdits(editor, random));
  // Collects the names of edits that changed the document at least once. This works by identity,
  // as an edit without effect returns the same document.
  const effective = new Set<string>();
  const showsBlurred = watchBlurs();

  for (let count = 1; count <= EDITS_PER_SEED; count += 1) {
    const [name, edit] = random.pick(edits);
    const before = editor.getDocument();
    edit();
    if (editor.getDocument() !== before) effective.add(name);
    const what = `after edit ${count}, ${name}`;
    expect(findBrokenRule(editor.getDocument()), what).toBeUndefined();
    // A dragged text changes its times on purpose, so it would count as stray.
    if (name !== 'dragText') {
      expect(findStrayOverlay(before, editor.getDocument(), name === 'move'), what).toBeUndefined();
    }
    // Runs after each edit, so that a new blur is recorded before a later edit can move it.
    expect(showsBlurred(editor.getDocument()), what).toBe(false);
    if (!ZOOM_EDITS.includes(name)) expect(findStrayZoom(before, editor.getDocument()), what).toBeUndefined();
  }
  // At most three kinds of edits may have had no effect. Otherwise the series would pass without
  // testing much.
  expect(effective.size).toBeGreaterThanOrEqual(edits.length - 3);

  const projectDir = await session.save();
  const reopened = await bench.open({ projectDir });
  // Compares only the stored pieces, so state that isn't saved can't fail the test.
  expect(readStored(reopened.editor.getDocument())).toEqual(readStored(editor.getDocument()));
});
