/*
 * Describes gallery pictures of the transcript panel and the voiceover overlays, each as a size, a
 * `show` function and sometimes a wait or some pointer and keyboard input. `show` builds a fresh
 * editor from sample data, applies the view state that the picture needs, and renders the real
 * component with it, so no picture can disturb another. Generating, counting down and recording
 * are plain view state here: no model is downloaded and no device is opened.
 */
import type { ReactNode } from 'react';
import { getDefaultPreset } from '#render-model/text/subtitle-presets';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import type { Editor } from '../editor/editor';
import type { EditorViewState } from '../editor/view-state';
import { VoiceoverOverlays } from '../voiceover/voiceover-overlays';
import { deleteRanges, setRangesMuted } from './edits/range-edits';
import { editorWith, say, transcriptOf } from './testing/transcripts';
import { getTranscriptView } from './text/derived-text';
import { getTextRows } from './text/transcript-view';
import { TranscriptPanel } from './transcript-panel';

/**
 * The pictures press words of these sentences, such as "dashboard" and "password", so a change of
 * wording must keep them or change the selectors too.
 */
const TRANSCRIPT = transcriptOf(
  say('Hi everyone, welcome back.', 0.5),
  say('Today I want to show you, um, how Lumarec turns a rough recording into a video worth sharing.', 1.875),
  say('Sorry, let me start that again.', 8),
  say('First, open the dashboard and pick a project.', 10),
  say('My password is written on this note. Lumarec keeps, uh, everything on your Mac.', 14),
  say('Then press Export, and you are done.', 18.25),
);

/**
 * One picture finds a preset by the name "Boxed", which must therefore match its selector. Both
 * presets start from the default one and list only what differs.
 */
const SAVED = [
  {
    ...getDefaultPreset(),
    id: '1',
    name: 'Boxed',
    strokeEnabled: false,
    backgroundEnabled: true,
    backgroundOpacity: 80,
  },
  {
    ...getDefaultPreset(),
    id: '2',
    name: 'Serif for the quarterly reviews',
    fontFamily: 'Georgia',
    highlightColor: '#FF4D4F',
  },
];

function editedEditor(): Editor {
  const editor = editorWith(TRANSCRIPT);
  const row = getTextRows(getTranscriptView(editor.getDocument())!)[1]!;
  editor.edit((document) => deleteRanges(document, [row], row));
  // This edit receives the document that the deletion returned, so its times count on the timeline
  // as it is after that deletion.
  editor.edit((document) => setRangesMuted(document, [{ timelineStart: 14, timelineEnd: 15.75 }], true));
  editor.store.patch({ currentTime: 4.5 });
  return editor;
}

const inSidebar = (content: ReactNode) => (
  <div
    style={{ width: 300, minHeight: '100vh', marginLeft: 'auto', padding: 16, background: 'var(--surface-sidebar)' }}
  >
    {content}
  </div>
);

/**
 * `picture` is spread last, so an entry can replace the defaults: the caption presets are 600 by
 * 760, and the generating state waits 2000 ms. The sidebar stays 300 wide and sits at the right
 * edge of a wider picture.
 */
const panel = (picture: Partial<Picture>, view: Partial<EditorViewState> = {}, makeEditor = editedEditor): Picture => ({
  width: 300,
  height: 520,
  waitMs: 250,
  show() {
    const editor = makeEditor();
    editor.setView(view);
    return inSidebar(<TranscriptPanel editor={editor} savedPresets={{ presets: SAVED, save() {}, remove() {} }} />);
  },
  ...picture,
});

/**
 * The overlays depend on view state alone, so an editor without a transcript is enough, and the
 * stop callback can be empty.
 */
const voiceover = (view: Partial<EditorViewState>): Picture => ({
  width: 600,
  height: 260,
  show() {
    const editor = editorWith(null);
    editor.setView(view);
    return (
      <div style={{ position: 'relative', height: '100vh', background: 'linear-gradient(#27456b, #101820)' }}>
        <VoiceoverOverlays editor={editor} onStop={() => {}} />
      </div>
    );
  },
});

/**
 * Has no transcript at all, unlike `transcriptOf()` without sentences below, which is a transcript
 * that exists but is empty.
 */
const withoutTranscript = () => editorWith(null);
const settings = { captionSettingsOpen: true };

export default {
  'transcript-prompt': panel({}, {}, withoutTranscript),
  'transcript-prompt-installed': panel({}, { transcriptInstalled: true }, withoutTranscript),
  'transcript-generating': panel(
    { waitMs: 2000 },
    { transcriptProgress: { phase: 'downloading_model', percent: 0.7 } },
  ),
  'transcript-without-speech': panel({}, {}, () => editorWith(transcriptOf())),
  'transcript-text': panel({}),
  'transcript-paragraph-selected': panel({ press: ['text=dashboard', '[aria-label="More actions"]'] }),
  'transcript-muted-run': panel({ press: 'text=password' }),
  'transcript-deleted': panel({ press: 'text="Deleted"' }),
  'transcript-correction': panel({
    doublePress: 'text=Lumarec >> nth=0',
    type: 'k',
    hover: 'text=Correct in Similars',
  }),
  'transcript-silences': panel({ press: 'text="Options"', hover: 'text=Remove silences' }),
  'transcript-filler-words': panel({ press: 'text="Options"', hover: 'text=Remove filler words' }),
  'transcript-caption-settings': panel({ height: 760 }, settings),
  'transcript-caption-presets': panel(
    { width: 600, height: 760, press: ['text="Background"', '[aria-label="Caption presets"]'], hover: 'text=Boxed' },
    settings,
  ),
  'voiceover-countdown': voiceover({ voiceover: { phase: 'countdown', count: 3 } }),
  'voiceover-recording': voiceover({ voiceover: { phase: 'recording', clip: { id: '1', startTime: 0, endTime: 1 } } }),
  'voiceover-notice': voiceover({ voiceoverNotice: 'No space to add voiceover at this timestamp.' }),
} satisfies Pictures;
