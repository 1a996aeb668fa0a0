/*
 * Checks which panel wins when several things are selected or open at once. Each case runs its
 * steps in order on a fresh sample editor, using the real actions, and then compares the name that
 * `choosePanel` derives from the resulting state. The order of steps matters, because some actions
 * also end what an earlier one started.
 */
import { expect, test } from 'vitest';
import { createSampleEditor } from '../testing/sample-editor';
import { choosePanel } from './choose-panel';

type Sample = ReturnType<typeof createSampleEditor>;

/**
 * Shortens the end of a clip from 20 to 5 seconds. The request stays pending until the editor
 * finishes or drops it.
 */
const TRIM = { side: 'end', baselineStartTime: 0, baselineEndTime: 20, draftStartTime: 0, draftEndTime: 5 } as const;
const addZoom = ({ zooms }: Sample) => zooms.add({ startTime: 1, endTime: 4 });
/**
 * Adding an image also starts editing it. `leaveImage` ends just the editing, which is what
 * separates the two overlay cases below.
 */
const addImage = ({ overlays }: Sample) => overlays.image.addAtPlayhead();
const leaveImage = ({ overlays }: Sample) => overlays.image.setEditing(false);
const selectClip = ({ segments }: Sample) => segments.select('a');
const trim = ({ segments }: Sample) => segments.requestTrim({ ...TRIM, segmentId: 'a' });
const crop = ({ editor }: Sample) => editor.setView({ isCropMode: true });
/** Deselects everything like a click on the timeline's ruler. */
const deselect = ({ zooms, audio }: Sample) => [zooms, audio].map(({ select }) => select(null));
const openCaptions = ({ editor }: Sample) => editor.setView({ captionSettingsOpen: true });
const loseSound = ({ editor }: Sample) => editor.edit((project) => ({ ...project, hasRecordedAudio: false }));

// Captions rank above clips, so selecting a clip after opening them can yield `clip` only if the
// selection closes the caption settings. A null name stands for the overview.
test.each<[string, ((sample: Sample) => unknown)[], string | null]>([
  ['cropping wins over a zoom', [addZoom, crop], 'crop'],
  ['the zoom is back after cropping', [addZoom, crop, ({ crop }) => crop.exit()], 'zoom'],
  ['an overlay that is being edited wins over its clip', [addImage], 'image'],
  ['an overlay that is only selected leaves the panel to its clip', [addImage, leaveImage], 'clip'],
  ['a trim that waits wins over its clip', [trim], 'trim'],
  ['an applied trim gives way to its clip', [trim, ({ editor }) => editor.finishPendingWork()], 'clip'],
  ['closing ends a trim', [trim, ({ closePanel }) => closePanel(), selectClip], 'clip'],
  ['the caption settings win over a clip', [selectClip, openCaptions], 'captions'],
  ['the caption settings give way to a clip that is selected', [openCaptions, selectClip], 'clip'],
  ['the caption settings stay while the playhead is moved', [openCaptions, deselect], 'captions'],
  ['a zoom wins over the caption settings', [addZoom, openCaptions], 'zoom'],
  ['there are no caption settings without sound', [openCaptions, loseSound], null],
])('%s', (_what, steps, name) => {
  // The path is required for the caption cases, since a transcript needs a file on the disk as
  // well as sound.
  const sample = createSampleEditor(undefined, { videoSourcePaths: ['/screen.mp4'] });
  for (const step of steps) step(sample);
  expect(choosePanel(sample.editor.getState()).name).toBe(name);
});
