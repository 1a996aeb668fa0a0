import { BufferTarget, CanvasSource, Output, WebMOutputFormat } from 'mediabunny';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { createEditor, type Editor } from '../../editor/editor';
import { PreviewPlayer } from '../preview-player';

const SECONDS = 8;

/** Encodes a video that shows the same picture throughout. */
export async function makeStillVideo(picture: OffscreenCanvas): Promise<string> {
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() });
  const source = new CanvasSource(picture, { codec: 'vp8', bitrate: 4_000_000 });
  output.addVideoTrack(source);
  await output.start();
  for (const time of [0, SECONDS - 1]) await source.add(time, 1);
  await output.finalize();
  return URL.createObjectURL(new Blob([output.target.buffer!], { type: 'video/webm' }));
}

let screenVideo: Promise<string> | undefined;

/** Creates an editor with eight seconds of a recorded screen, in two segments that meet at four seconds. */
export async function createSampleEditor(pieces: Partial<RecordingProjectState> = {}): Promise<Editor> {
  screenVideo ??= drawSampleScreen().then(makeStillVideo);
  const videoSrc = await screenVideo;
  const editor = createEditor();
  editor.edit(() => ({
    ...createRecordingProject(),
    videoSrc,
    videoSources: [videoSrc],
    duration: SECONDS,
    sourceVideoDimensions: { width: 1920, height: 1080 },
    videoSegments: [0, SECONDS / 2].map((startTime) => ({
      id: `from ${startTime}`,
      startTime,
      endTime: startTime + SECONDS / 2,
    })),
    ...pieces,
  }));
  editor.setView({ isOpeningMedia: false });
  return editor;
}

/** The preview at half the size of its composition, with a margin around it. */
export const SamplePreview = ({ editor }: { editor: Editor }) => (
  <div style={{ width: 1040, height: 620, padding: 40, background: 'var(--surface-shell)' }}>
    <PreviewPlayer editor={editor} />
  </div>
);
