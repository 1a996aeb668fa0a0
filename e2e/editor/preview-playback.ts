import { makeNumberedVideo } from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';

await scenario('preview-playback', async (machine) => {
  const lumarek = await machine.start();
  const videoPath = await makeNumberedVideo(recordingPath(machine, 'screen.mp4'), { seconds: 4 });
  const editor = await openEditor(lumarek, { videoPath, hasMicAudio: true });
  await untilFrameShows(editor, { frame: 0 });
  machine.keep('first-frame.png', await editor.picture());
});
