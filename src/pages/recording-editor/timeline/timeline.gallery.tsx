/*
 * Defines gallery pictures of the timeline in various states. Showing one creates a sample editor,
 * runs the picture's stage function on it and returns the timeline for that editor. The stage runs
 * before anything is rendered, so it can change the state directly, but work on elements has to go
 * through `whenShown`. Many pictures share the project that `edit` prepares.
 */
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { SAMPLE_WAVEFORM } from '../gallery/sample-recording';
import { createSampleEditor } from '../testing/sample-editor';
import { say, transcriptOf } from '../transcript/testing/transcripts';
import { item, span } from './testing/sample-scale';
import { SampleTimeline } from './testing/sample-timeline';

type Sample = ReturnType<typeof createSampleEditor>;
type Options = Partial<Picture> & { project?: Parameters<typeof createSampleEditor>[1] };

/**
 * Options replace the default size and wait, but not `show`, which is set after them.
 */
const timeline = (stage: (sample: Sample) => void, { project, ...picture }: Options = {}): Picture => ({
  width: 1280,
  height: 388,
  waitMs: 900,
  ...picture,
  show() {
    // A project's duration sets both the single segment and the total: 1800 gives a segment from 0
    // to 1800 and replaces the 48.
    const sample = createSampleEditor([[0, project?.duration ?? 48]], { duration: 48, ...project });
    // Only the voiceover with id `a` gets a waveform, so the picture with `a` and `b` also shows a
    // clip without one.
    sample.editor.setView({ audioWaveformStates: [SAMPLE_WAVEFORM], voiceoverWaveformStates: { a: SAMPLE_WAVEFORM } });
    stage(sample);
    return <SampleTimeline editor={sample.editor} />;
  },
});

function edit({ editor, segments, segmentIds, zooms, overlays, transport }: Sample): void {
  segments.split(18, true);
  segments.split(33);
  // The cut at 18 comes first, so this trims only the first piece and leaves 3 to 18.
  segments.update(segmentIds()[0]!, { startTime: 3 });
  for (const range of [span(5, 14), span(22, 24), span(36, 42)]) zooms.add(range);
  // `as const` keeps each kind a literal type, so it can index `overlays` below.
  for (const [kind, time] of [
    ['text', 7],
    ['blur', 9],
    ['image', 37],
  ] as const) {
    // Adding takes no time of its own, so the playhead has to be moved first.
    transport.seek(time);
    overlays[kind].addAtPlayhead();
  }
  // Drops the selection that the steps above may have left, and the seek then puts the playhead at
  // 27, so each stage starts from the same state.
  editor.selection.resetAllSelections();
  transport.seek(27);
}

const edited =
  (stage: (sample: Sample) => void) =>
  (sample: Sample): void => {
    edit(sample);
    stage(sample);
  };

/** Waits until the timeline is laid out, then calls `act` with an element and its centre. */
function whenShown(selector: string, act: (element: Element, clientX: number, clientY: number) => void): void {
  // Looks again in each frame until the element exists and the content is at least half as wide as
  // the window, 640 px of 1280. Measured earlier, the centre could be wrong. A selector that
  // matches nothing keeps it waiting, so a changed label has to be changed here too.
  const element = document.querySelector(selector);
  const content = document.querySelector('[data-part="content"]');
  if (!element || !content || content.clientWidth < innerWidth / 2) {
    requestAnimationFrame(() => whenShown(selector, act));
    return;
  }
  const { left, top, width, height } = element.getBoundingClientRect();
  act(element, left + width / 2, top + height / 2);
}

/** Presses an element and moves the pointer to the right by this many pixels, without a release. */
const startDrag = (selector: string, byPx: number) =>
  whenShown(selector, (element, clientX, clientY) => {
    // Bubbles, because React listens at its root and would otherwise miss the press.
    element.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX, clientY }));
    const move = { buttons: 1, clientX: clientX + byPx, clientY };
    // The moves go to the window, not to the element. The first one comes 100 ms after the press,
    // and the repeats hold the same position, so a listener added late still receives it.
    setInterval(() => dispatchEvent(new PointerEvent('pointermove', move)), 100);
  });

/**
 * The longer wait leaves time for the layout, the press and the first moves before the picture.
 */
const dragging = (selector: string, byPx: number) =>
  timeline(
    edited(() => startDrag(selector, byPx)),
    { waitMs: 2500, project: { cameraOffset: 0 } },
  );

/**
 * The four phrases get the times 4, 13, 22 and 31.
 */
const transcriptData = transcriptOf(
  ...['Welcome to the quarterly numbers', 'Up again', 'So', 'Here is where it gets interesting'].map((text, index) =>
    say(text, 4 + 9 * index),
  ),
);

/**
 * Each key names a picture. `satisfies` checks the entries without widening the type of the
 * object.
 */
export default {
  'zoom-offered': timeline(() => {}, { hover: '[aria-label="Add zoom at cursor"]' }),
  'split-offered': timeline(edit, { hover: 'text="Split"' }),
  'cut-open': timeline(edit, { focus: '[aria-label="Add title card after segment 2"]' }),
  'trim-reopened': dragging('[aria-label="Video segment 1"] ~ [data-handle="start"]', 60),
  'segment-carried': dragging('[aria-label="Video segment 3"]', -900),
  'card-carried': dragging('[aria-label="Title card 1"]', 380),
  'trim-pending': timeline(
    edited(({ segments, segmentIds }) => {
      // Three different starts are in play: the segment was trimmed to 3, the draft proposes 6 and
      // the untrimmed range begins at 0.
      const times = { draftStartTime: 6, draftEndTime: 18, baselineStartTime: 0, baselineEndTime: 18 };
      segments.requestTrim({ segmentId: segmentIds()[0]!, side: 'start', ...times });
    }),
  ),
  'captions-selected': timeline(
    edited(({ editor }) => editor.setView({ transcriptTimeSelections: [{ timelineStart: 32, timelineEnd: 39 }] })),
    { project: { showSubtitles: true, transcriptData } },
  ),
  'layer-hovered': timeline(
    edited(({ editor }) =>
      editor.setView({ layersHoverTimeRange: { timelineStart: 2, timelineEnd: 11, trackType: 'zoom' } }),
    ),
  ),
  voiceovers: timeline(
    ({ editor, audio, transport }) => {
      audio.select('a');
      transport.seek(41);
      // The clip is stored with no length. The recording block stretches it to the playhead, so it
      // is drawn from 30 to 41 unless the end limit is lower.
      editor.setView({ voiceover: { phase: 'recording', clip: item('new', 30, 30) } });
    },
    {
      project: {
        voiceoverSegments: [
          { ...item('a', 2, 16), audioUrl: 'a.webm', sourceOffset: 1 },
          { ...item('b', 19, 24), audioUrl: 'b.webm' },
        ],
      },
    },
  ),
  'long-and-zoomed': timeline(
    ({ segments, zooms, transport }) => {
      // The remainder makes the pieces uneven yet the same in every run: the cuts fall at 20, 51,
      // 76, 89 and so on, 11 to 47 seconds apart.
      for (let time = 20; time < 1800; time += 11 + (time % 37)) segments.split(time);
      // Adds 24 zooms of 20 seconds with gaps of 50, the last from 1640 to 1660.
      for (let time = 30; time < 1700; time += 70) zooms.add(span(time, time + 20));
      transport.seek(400);
    },
    { project: { duration: 1800 }, type: '++++', waitMs: 400 },
  ),
  devices: timeline(
    ({ editor }) => {
      // The label doubles as the id, so labels within a list have to differ.
      const devices = (...labels: string[]) => labels.map((label) => ({ deviceId: label, label }));
      editor.setView({ microphones: devices('Built-in Microphone', 'Headset'), cameras: devices('Desk Camera') });
    },
    { height: 760, press: ['text="Add new asset"', '[aria-label="Microphone settings"]'] },
  ),
  'segment-menu': timeline(
    edited(() =>
      whenShown('[aria-label="Video segment 1"]', (element, clientX, clientY) =>
        element.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX, clientY })),
      ),
    ),
    { height: 600 },
  ),
} satisfies Pictures;
