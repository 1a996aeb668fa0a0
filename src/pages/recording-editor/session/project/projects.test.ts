/*
 * Runs whole editor sessions against a bench whose disk is a map from file paths to contents.
 * Typically a test changes the document, saves it, alters or deletes files on that disk, opens the
 * project in a fresh page and compares the two. The comparison goes through readWork, which puts
 * the contents of media in place of their addresses, because a save changes the addresses. The
 * folder that dialogs return is bench.chosenFolder, so it has to be set before the call that asks
 * for it. Whether work counts as unsaved is read from the answer to a close request.
 */
import { expect, test } from 'vitest';
import type { TranscriptSegment } from '#contracts/project/transcript';
import { getActions } from '../../actions/editor-actions';
import { removeAudioTrack } from '../../document/audio-edits';
import { pickPieces } from '../../document/document-pieces';
import { applyPreset, HIDDEN_CURSOR } from '../../document/look-edits';
import { DEFAULT_RECORDING_PRESET } from '../../document/project-defaults';
import type { RecordingProjectState } from '../../document/recording-project';
import { hasAudioTrack } from '../../editor/editor-state';
import { getExportInput } from '../../output/export-input';
import { DEFAULT_EXPORT_SETTINGS } from '../../output/export-settings';
import { rangesOf } from '../../testing/sample-editor';
import { deleteRanges } from '../../transcript/edits/range-edits';
import { readRows, say, transcriptOf } from '../../transcript/testing/transcripts';
import { getTranscriptView } from '../../transcript/text/derived-text';
import { getTextRows } from '../../transcript/text/transcript-view';
import { addVoiceover } from '../../voiceover/place-take';
import { listMediaUrls } from '../media/media-urls';
import { IMPORT_ERRORS, INCOMPLETE_PROJECT_NOTICE, OPEN_ERRORS, SAVE_AS_ERROR, SAVE_ERROR } from '../session-errors';
import { createSampleWork, readWork, SAMPLE_FILES, SAMPLE_LAUNCH } from '../testing/sample-work';
import { createSessionBench, video } from '../testing/session-bench';
import storedProjectJson from '../testing/stored-project.json?raw';
import { isProjectAssetFilename } from './project-assets';
import type { ProjectFile } from './project-file';

/**
 * The space, `%`, `#` and `?` have a meaning in addresses. A path that is put into an address
 * without escaping would be cut off at the `#`, so the tests that save here cover the escaping
 * too.
 */
const FOLDER = '/100% #1?/Walk.lumarek';

/**
 * Sets the folder before anything is saved, since the recording has no place yet and the first
 * save asks for one. The sample work is applied as one undoable change. currentWork reads the
 * document at the time of the call, so it can be used before and after a step.
 */
async function openWithWork() {
  const bench = createSessionBench(SAMPLE_FILES);
  bench.chosenFolder = FOLDER;
  const page = await bench.open(SAMPLE_LAUNCH);
  page.change(createSampleWork(page.editor.getDocument()));
  return { ...page, bench, currentWork: () => readWork(bench, page.editor.getDocument()) };
}

// The second comparison of the work comes right after the save, because a save puts new media
// addresses into the open document. Their contents must stay the same.
test('a saved project opens as it was, and again after the save of what was opened', async () => {
  const { bench, session, currentWork } = await openWithWork();
  const work = await currentWork();
  await session.save();
  expect(await currentWork()).toEqual(work);
  // Deletes the original recording and whatever else lies outside the project, so the reopened
  // project has to find all its media in its own folder.
  for (const filePath of bench.disk.keys()) if (!filePath.startsWith(FOLDER)) bench.disk.delete(filePath);
  // From here on, a save that asked for a folder would get none. That the saves below return
  // FOLDER shows that an opened project knows its place.
  bench.chosenFolder = null;

  // The second round opens what the first round has saved from an opened project, which finds
  // losses that show up only after a second pass.
  for (let round = 0; round < 2; round++) {
    const reopened = await bench.open({ projectDir: FOLDER });
    // The playhead must start on the title card that the project begins with.
    expect(getActions(reopened.editor).transport.getPlayheadOutputTime()).toBe(0);
    // The second save starts from the file and the addresses that the first one has left, and must
    // not take its own result for somebody else's.
    for (let count = 0; count < 2; count++) expect(await reopened.session.save()).toBe(FOLDER);
    expect(await readWork(bench, reopened.editor.getDocument())).toEqual(work);
  }
});

// Covers two pages that both have the older state: the one that made the save, and one that is
// recovered as after a crash.
test('what somebody else has saved in the project meanwhile is told from own saves, also after a crash', async () => {
  const { bench, ...page } = await openWithWork();
  await page.session.save();
  const file = `${FOLDER}/project.json`;
  const project = JSON.parse(await bench.disk.get(file)!.text());
  // Differs from the session's own save only in the value of savedAt, so this field is what has to
  // give the foreign save away.
  const newer = new Blob([JSON.stringify({ ...project, savedAt: 'later' })]);
  bench.disk.set(file, newer);
  for (const { session, editor } of [page, await bench.recover()]) {
    // The save returns null without an error in the view, so a newer file on the disk isn't
    // treated as a failed save.
    expect([await session.save(), editor.getView().error]).toEqual([null, null]);
    // Compares the identity of the Blob. A save that wrote equal content again would put a new
    // object on the disk and fail here.
    expect(bench.disk.get(file)).toBe(newer);
  }
  // Opening the newer file accepts its savedAt as the known state, after which saves go through
  // again. The second one also has to recognize the stamp of the first.
  const { session } = await bench.open({ projectDir: FOLDER });
  for (let count = 0; count < 2; count++) expect(await session.save()).toBe(FOLDER);
});

test('a project that an earlier version has saved opens whole', async () => {
  // Takes the names of the assets from the stored file itself, so the bench has a file for each of
  // them even when the stored project changes. Pictures get the content of a video too, as their
  // content isn't compared here.
  const assetNames = new Set(storedProjectJson.match(/[\w-]+\.(mp4|png)/g));
  const bench = createSessionBench({
    '/Old.lumarek/project.json': storedProjectJson,
    '/Old.lumarek/assets/cursor-data.json': '{"positions":[]}',
    ...Object.fromEntries([...assetNames].map((name) => [`/Old.lumarek/assets/${name}`, video(10)])),
  });
  const { editor } = await bench.open({ projectDir: '/Old.lumarek' });
  expect(editor.getView().error).toBeNull();
  const stored: ProjectFile = JSON.parse(storedProjectJson);
  // Compares only pieces that have to come through as they were stored. Other fields may differ
  // from the file, because parsing fills in defaults and normalizes settings.
  const pieces = pickPieces(stored, ['videoSegments', 'zoomPoints', 'textOverlays', 'transcriptData']);
  expect(editor.getDocument()).toMatchObject(pieces);

  // Half a second of this recording was cut out at 6 s, where the view has always zoomed out between these zooms.
  const [zoom] = stored.zoomPoints;
  // In the file's times the zooms are 6.6 − 5.7 = 0.9 s apart. Without the half second that was
  // cut out, 0.4 s is left between them in the finished video. The first zoom must still not be
  // held across that gap.
  const zoomPoints = [
    { ...zoom, startTime: 4.5, endTime: 5.7 },
    { ...zoom, id: 'next', startTime: 6.6, endTime: 10 },
  ];
  bench.disk.set('/Old.lumarek/project.json', new Blob([JSON.stringify({ ...stored, zoomPoints })]));
  const opened = await bench.open({ projectDir: '/Old.lumarek' });
  expect(opened.editor.getDocument().zoomPoints.map(({ holdZoom }) => holdZoom)).toEqual([false, true]);
});

// Blurred areas normally have no picture. Giving one a `src` shows that a save collects pictures
// by the name of the field and not by the kind of item.
test('a picture of a new kind is saved, and refused in a field where no save looks for pictures', async () => {
  const { bench, session, editor, change } = await openWithWork();
  const badge = { id: 'badge', startTime: 0, endTime: 1, x: 0, y: 0, width: 1, height: 1, pixelSize: 8 };
  const addressOf = (text: string) => URL.createObjectURL(new Blob([text]));
  // Looks like a field with a temporary address, but is plain text inside a caption. Quotes within
  // a JSON string are escaped, and the save has to tell the two apart instead of refusing the
  // project.
  const caption = '"iconUrl":"blob:';
  const withSource = { ...badge, src: addressOf('badge'), caption };
  change({ blurOverlays: [withSource] });
  for (let count = 0; count < 2; count++) expect(await session.save()).toBe(FOLDER);
  const [reopened] = (await bench.open({ projectDir: FOLDER })).editor.getDocument().blurOverlays;
  // The type of a blurred area has no `src`. Object() returns a value of type any, which lets the
  // test read the field without a cast.
  expect(await bench.readText(Object(reopened).src)).toBe('badge');

  // An address that starts with blob: dies with the page that made it. A save that wrote it would
  // lose the picture silently, so it has to fail with an error instead.
  const unlisted = { ...badge, iconUrl: addressOf('icon') };
  change({ blurOverlays: [unlisted] });
  expect([await session.save(), editor.getView().error]).toEqual([null, SAVE_ERROR]);
});

// The second save removes media from the bundle that an earlier step of the history still refers
// to. Undo must find their contents anyway, and the save after it must be able to write them
// again.
test('Undo after a save brings back the media that the save has taken out of the bundle', async () => {
  const { session, editor, change, currentWork } = await openWithWork();
  const work = await currentWork();
  await session.save();
  change({ imageOverlays: [], fillerBlocks: [], voiceoverSegments: [], cameraSegments: [] });
  await session.save();
  session.undo();
  expect(await currentWork()).toEqual(work);
  await session.save();
  expect([editor.getView().error, await currentWork()]).toEqual([null, work]);
  // This undoes the sample work itself. Nothing is left to undo after it, which shows that the
  // three saves have added no steps of their own.
  session.undo();
  expect(editor.getView().canUndo).toBe(false);
});

// Breaking off a drag returns to the document from before it. Here that document has media
// addresses from before the save, so the restored state must get the new addresses, while the logo
// goes back to its old place.
test('a drag that is broken off after a save leaves all media where the save has put it', async () => {
  const { session, editor, currentWork } = await openWithWork();
  const work = await currentWork();
  const endDrag = editor.beginDrag();
  getActions(editor).overlays.image.move('logo', 0.5, 0.5);
  await session.save();
  // Passing false breaks the drag off, and passing true would keep its result.
  endDrag(false);
  expect(await currentWork()).toEqual(work);
});

// The drag begins while the first project is still in the page and ends when the second has
// replaced it. Restoring the document from the start of the drag would then put the wrong project
// back.
test('a drag that is broken off after another project was opened changes nothing in that', async () => {
  const { bench, session, editor, change, currentWork } = await openWithWork();
  const work = await currentWork();
  await session.save();
  // Makes the two projects differ, so the comparison at the end tells which of them the page
  // holds.
  change({ imageOverlays: [] });
  bench.chosenFolder = '/Other.lumarek';
  await session.saveAs();
  bench.chosenFolder = FOLDER;
  // Isn't awaited yet, so that the drag begins in the middle of the opening.
  const opening = session.open();
  const endDrag = editor.beginDrag();
  await opening;
  endDrag(false);
  expect(await currentWork()).toEqual(work);
});

test('a picture that an older version has squeezed gets its shape back for good, which is no change to save', async () => {
  const { bench, session, change } = await openWithWork();
  const span = { startTime: 1, endTime: 3 };
  // The source size is 16:9. On a canvas that the crop halves from 16:9 to 8:9, a height of 0.25
  // needs a width of 0.25 × (16/9) ÷ (8/9) = 0.5. The width of 0.25 is thus squeezed to half.
  const box = { x: 0, y: 0, width: 0.25, height: 0.25, sourceWidth: 320, sourceHeight: 180 };
  change({ cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 } });
  change({ imageOverlays: [{ id: 'old', ...span, ...box, src: URL.createObjectURL(new Blob(['picture'])) }] });
  await session.save();
  const file = `${FOLDER}/project.json`;
  const project = JSON.parse(await bench.disk.get(file)!.text());
  // Writes the squeezed width straight into the file, so that the opening has to deal with it
  // whatever the session has saved.
  project.imageOverlays[0].width = 0.25;
  bench.disk.set(file, new Blob([JSON.stringify(project)]));

  const { editor, ...opened } = await bench.open({ projectDir: FOLDER });
  // Polls because the right width may come only after the project has opened.
  await expect.poll(() => editor.getDocument().imageOverlays[0]!.width).toBeCloseTo(0.5, 9);
  // Refuses whenever the session asks about unsaved work. A close request that is answered with
  // true therefore means that nothing was asked.
  opened.session.overlays.subscribe(() => opened.session.overlays.getState().answerDiscard?.(false));
  expect(await opened.bridge.requestClose()).toEqual([true]);
  // A step and its Undo return to the document from before the step. The corrected width must
  // already be part of that one, or the squeezed picture would come back.
  opened.change({ cropRegion: null });
  opened.session.undo();
  expect(editor.getDocument().imageOverlays[0]!.width).toBeCloseTo(0.5, 9);
});

test('a picture that has disappeared from the project is named, and a save works again without it', async () => {
  const { bench, session, editor } = await openWithWork();
  await session.save();
  // Finds the logo's picture and the background of the title card by the names that the save has
  // given them. The list is complete before the deletion starts.
  const gone = [...bench.disk.keys()].filter((filePath) => /image-overlay|-bg/.test(filePath));
  for (const filePath of gone) bench.disk.delete(filePath);
  expect(await session.save()).toBeNull();
  expect(editor.getView().error).toMatchObject({
    message:
      "The image overlay at 0:06 and the background of the title card at 0:00 can't be found on the disk any more.",
    detail: expect.stringContaining('Remove or replace'),
  });

  const { overlays, cards } = getActions(editor);
  // Covers both ways out that the message offers: the overlay is removed, and the background of
  // the card is replaced.
  overlays.image.remove('logo');
  cards.update('card', { backgroundUploadUrl: URL.createObjectURL(new Blob(['new paper'])) });
  editor.setView({ error: null });
  for (let count = 0; count < 2; count++)
    expect([await session.save(), editor.getView().error]).toEqual([FOLDER, null]);

  // Within this test the name hides the imported helper `video`. For a lost source video, the
  // error has to contain its full path.
  const video = editor.getDocument().videoSourcePaths[0]!;
  bench.disk.delete(video);
  await session.save();
  expect(editor.getView().error!.message).toContain(video);
});

// Walks one session through its states in order. Each step builds on the one before, so moving a
// line changes what the later expectations mean.
test('closing asks exactly while there is work that no save or export holds', async () => {
  const { session, editor, bridge, change } = await openWithWork();
  // Refuses every question about unsaved work, so mayClose gives true only when the session lets
  // the page close without asking.
  const stopAnswering = session.overlays.subscribe(() => session.overlays.getState().answerDiscard?.(false));
  const mayClose = async () => (await bridge.requestClose())[0];
  // Reports a finished export, with a callback that declines to save a project beside it.
  const exportVideo = () => session.resolveAfterExport('/Walk.mp4', async () => false);
  expect(await mayClose()).toBe(false);
  // As long as the recording has no project, the exported video counts as holding the work, so
  // closing no longer asks.
  await exportVideo();
  expect(await mayClose()).toBe(true);
  change({ projectName: 'Walk' });
  const saving = session.save();
  // The entries are evaluated in order, so the close is requested while the save is still running.
  // It must count the work as held, since the save succeeds.
  expect([await mayClose(), await saving]).toEqual([true, FOLDER]);
  change({ imageOverlays: [] });
  expect(await mayClose()).toBe(false);
  // Exports the edit, which the opened project still lacks. Closing must therefore still ask.
  await exportVideo();
  expect(await mayClose()).toBe(false);
  // Undo brings back the state that was saved, and with it the right to close. What counts is the
  // content, not whether something was done since the save.
  session.undo();
  expect(await mayClose()).toBe(true);
  // Registering the look as a preset changes this field, which is no unsaved work.
  change({ activePresetId: 'preset-1' });
  expect(await mayClose()).toBe(true);

  const { saveProject } = bridge.answers;
  // Makes an edit while the file is being written, when the content of the save is already fixed.
  // The session must neither count this edit as saved nor overwrite it when the save ends.
  bridge.answers.saveProject = (request) => {
    change({ projectName: 'Typed during the save' });
    return saveProject!(request);
  };
  await session.save();
  expect([await mayClose(), editor.getDocument().projectName]).toEqual([false, 'Typed during the save']);
  bridge.answers.saveProject = saveProject!;

  // The expected result is true unless there was an edit during the export that no save has
  // caught. The order matters: the first case leaves an unsaved edit, the second saves it, and the
  // third relies on that.
  for (const [isEditedMeanwhile, isSavedThen] of [
    [true, false],
    [true, true],
    [false, false],
  ]) {
    editor.setView({ isExporting: true });
    // Lets callbacks that wait for the start of the export run before the edit, so the edit falls
    // clearly within the export.
    await Promise.resolve();
    if (isEditedMeanwhile) change({ projectName: `Typed during an export (${isSavedThen})` });
    if (isSavedThen) await session.save();
    editor.setView({ isExporting: false });
    await session.resolveAfterExport('/Walk.mp4', async () => false);
    expect(await mayClose()).toBe(!isEditedMeanwhile || isSavedThen);
  }
  stopAnswering();
});

// A requested trim is held back as a draft and isn't in the document yet. Closing has to ask
// because of it, and a save has to apply it first.
test('a trim that waits is unsaved work, and part of what is saved', async () => {
  const { session, editor, bridge } = await openWithWork();
  await session.save();
  const { segments } = getActions(editor);
  const [segment] = editor.getDocument().videoSegments;
  const { id: segmentId, startTime, endTime } = segment!;
  const baseline = { baselineStartTime: startTime, baselineEndTime: endTime };
  // The baseline is the range from before the trim. It stays the same for both requests, while the
  // draft end moves.
  const trimTo = (draftEndTime: number) =>
    segments.requestTrim({ segmentId, side: 'end', draftStartTime: startTime, draftEndTime, ...baseline });
  trimTo(startTime + 2);
  session.overlays.subscribe(() => session.overlays.getState().answerDiscard?.(false));
  expect(await bridge.requestClose()).toEqual([false]);
  // A second request takes the place of the first. The save must apply the newer end, one second
  // after the start and not two.
  trimTo(startTime + 1);
  await session.save();
  expect(editor.getDocument().videoSegments[0]!.endTime).toBe(startTime + 1);
  expect(await bridge.requestClose()).toEqual([true]);
});

test('a clip whose project was deleted is in the way only for as long as it plays', async () => {
  const { bench, currentWork, ...page } = await openWithWork();
  await page.session.save();
  const work = await currentWork();
  // Copies the saved project to a second folder. FOLDER is a plain string here, so its special
  // characters match literally, and files outside it are set to what they already are.
  for (const [filePath, content] of [...bench.disk]) bench.disk.set(filePath.replace(FOLDER, '/Clip.lumarek'), content);
  bench.chosenFolder = '/Clip.lumarek';
  await page.session.importProjectAsClip();
  for (const filePath of [...bench.disk.keys()]) if (filePath.startsWith('/Clip')) bench.disk.delete(filePath);
  // The clip's video was still read from its own project when that disappeared, so the save can't
  // complete and names the missing file.
  expect(await page.session.save()).toBeNull();
  expect(page.editor.getView().error!.message).toContain('The video "/Clip.lumarek/');

  page.session.undo();
  // These are functions so that the project is opened from the disk only after the first round has
  // saved it. The first round runs on the page that has undone the import.
  for (const open of [() => page, () => bench.open({ projectDir: FOLDER })]) {
    const { session, editor } = await open();
    expect(await session.save()).toBe(FOLDER);
    // The undone clip keeps its slot in the list of videos, without content. Removing the slot
    // would shift the sourceIndex of whatever comes after it.
    expect(await readWork(bench, editor.getDocument())).toEqual({ ...work, videos: [video(10), ''] });
    const { videoSources, videoSegments } = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS);
    // An export gets only the sources that segments use, so the empty slot can't make it fail. The
    // default of 0 covers segments without a sourceIndex.
    expect(videoSources).toEqual([editor.getDocument().videoSrc]);
    expect(videoSegments.map(({ sourceIndex = 0 }) => sourceIndex)).toEqual([0, 0]);
  }
});

// Joins two videos, deletes the first and checks each place where traces of it could stay in the
// saved project: videos, transcript, word edits, drawings and cursor positions.
test('a save leaves out what a deleted clip shows, tells and has drawn on it, which Undo and Redo still have', async () => {
  const { bench, session, editor, change, currentWork } = await openWithWork();
  change({ fillerBlocks: [] });
  await session.save();
  for (const [filePath, content] of [...bench.disk]) bench.disk.set(filePath.replace(FOLDER, '/Clip.lumarek'), content);
  // Gives the clip a video of its own content, so the assets can be told apart later. Otherwise
  // the two videos would be equal.
  bench.disk.set(editor.getDocument().videoSourcePaths[0]!.replace(FOLDER, '/Clip.lumarek'), new Blob([video(11)]));
  bench.chosenFolder = '/Clip.lumarek';
  await session.importProjectAsClip();
  const { segments, ...transcript } = transcriptOf(say('secret', 1), say('gone', 2), say('kept', 3));
  // The reviver visits nested objects too, so it rewrites the sourceIndex in the anchors of the
  // words along with that of the segment.
  const inVideo = (segment: TranscriptSegment, sourceIndex: number): TranscriptSegment =>
    JSON.parse(JSON.stringify(segment), (key, value) => (key === 'sourceIndex' ? sourceIndex : value));
  // Timestamps are in milliseconds. The stroke at 3000 lies in the first video, and the one at
  // 13,000 in the clip, which follows after about 10 s.
  const drawAt = (id: string, timestamp: number) => ({
    ...{ id, color: '#FFFFFF', startedAt: timestamp, completedAt: timestamp },
    points: [{ x: 0.5, y: 0.5, timestamp }],
  });
  // The first paragraph goes to the first video, the other two to the clip, by Math.min(index, 1).
  // A key of the word edits is the number of the paragraph and then of the word, so "2.0" is the
  // first word of the third paragraph.
  change({
    annotationData: {
      ...{ version: 1, coordinateSpace: 'video-normalized' },
      strokes: [drawAt('secret sign', 3000), drawAt('arrow', 13_000)],
    },
    transcriptData: { ...transcript, segments: segments.map((segment, index) => inVideo(segment, Math.min(index, 1))) },
    transcriptWordEdits: { '0.0': 'secret name', '2.0': 'still here' },
  });
  // Skips the first row and takes the second, "gone". It is deleted as text and leaves a marker,
  // which belongs to the clip and must survive the save.
  const [, row] = getTextRows(getTranscriptView(editor.getDocument())!);
  editor.edit((document) => deleteRanges(document, [row!], row));
  // Closes the step of the deletion. Without this, the next change could join it, and the single
  // Undo below would go back too far.
  session.history.recordPendingStep();
  const joined = await currentWork();
  const clip = joined.videoSegments.filter(({ sourceIndex }) => sourceIndex === 1);
  change({ videoSegments: clip });
  const rows = readRows(getTranscriptView(editor.getDocument()));
  // The paragraph "secret" has disappeared together with its video, while the deleted one is still
  // shown as a marker.
  expect(rows).toEqual(['(deleted)', 'kept']);

  await session.save();
  const listVideos = () =>
    Promise.all(
      [...bench.disk]
        .filter(([name]) => name.startsWith(`${FOLDER}/assets`) && name.includes('video-'))
        .map(([, file]) => file.text()),
    );
  expect(await listVideos()).toEqual([video(11)]);
  // The word appears in the transcript, in a word edit and in the id of a stroke, so this one
  // check covers all three.
  expect(await bench.disk.get(`${FOLDER}/project.json`)!.text()).not.toContain('secret');
  // Takes the original recording away, so the reopened project can't fall back on it.
  bench.disk.delete('/tmp/screen.mp4');
  const reopened = (await bench.open({ projectDir: FOLDER })).editor.getDocument();
  expect([readRows(getTranscriptView(reopened)), reopened.transcriptWordEdits]).toEqual([
    rows,
    { '2.0': 'still here' },
  ]);
  expect(reopened.annotationData!.strokes.map(({ id }) => id)).toEqual(['arrow']);
  // The sample's cursor track has positions at 0 and 9.9 s. The two that are left are those of the
  // clip, shifted by 10 s, and they keep their times although the first video is gone.
  expect(reopened.cursorData!.positions.map(({ timestamp }) => timestamp)).toEqual([10_000, 19_900]);

  // The open session still has what the file lacks, so Undo brings the first video back and the
  // next save writes both.
  session.undo();
  expect(await currentWork()).toEqual(joined);
  await session.save();
  expect(await listVideos()).toHaveLength(2);
});

test('a Save As that fails changes nothing, and one that succeeds gives the project a new id and the chosen name', async () => {
  const { session, editor, bridge } = await openWithWork();
  const { projectId } = editor.getDocument();
  const { saveProject } = bridge.answers;
  // Fails the way a full disk would. The document must keep its id and stay without a folder, and
  // the bridge must be told to abort the save in the chosen folder.
  bridge.answers.saveProject = () => Promise.reject(new Error('ENOSPC'));
  expect(await session.saveAs()).toBeNull();
  expect(editor.getView().error).toBe(SAVE_AS_ERROR);
  expect(editor.getDocument()).toMatchObject({ projectId, projectDir: null });
  expect(bridge.callsOf('abortProjectSave')).toEqual([[FOLDER]]);

  bridge.answers.saveProject = saveProject!;
  await session.saveAs();
  // A project that is saved under a new name gets a new id. Its name comes from the chosen folder,
  // "Walk.lumarek" without the ending.
  expect(editor.getDocument().projectId).not.toBe(projectId);
  expect(editor.getDocument().projectName).toBe('Walk');
  expect((await bridge.requestClose())[0]).toBe(true);
});

// An ordinary save mustn't bring back a project that was deleted on purpose, while choosing a
// place again is a clear wish to have it written.
test('Save As writes a project whole that was deleted while it was open, which a Save leaves deleted', async () => {
  const { bench, session, currentWork } = await openWithWork();
  const work = await currentWork();
  await session.save();
  bench.chosenFolder = '/2/Walk.lumarek';
  await session.saveAs();
  const listProjectFiles = () => [...bench.disk.keys()].filter((filePath) => filePath.includes('.lumarek/'));
  for (const filePath of listProjectFiles()) bench.disk.delete(filePath);
  // The entries are evaluated in order, so the files are listed after the save. The empty list
  // shows that not even a part of the project was written.
  expect([await session.save(), listProjectFiles()]).toEqual([null, []]);

  expect(await session.saveAs()).toBe(bench.chosenFolder);
  // With both folders deleted, the complete work has to come out anyway. Save As therefore can't
  // count on files that an earlier save has written.
  expect(await currentWork()).toEqual(work);
  const reopened = await bench.open({ projectDir: bench.chosenFolder });
  expect(await readWork(bench, reopened.editor.getDocument())).toEqual(work);
});

/**
 * Saves the sample work, passes the parsed project file through `spoil` and writes the result
 * back. The page keeps its unspoiled document, and the chosen folder is still FOLDER, so
 * session.open() then reads the changed file. A field that `spoil` sets to undefined is missing
 * from the JSON.
 */
async function saveChanged(spoil: (file: ProjectFile) => unknown) {
  const page = await openWithWork();
  await page.session.save();
  const filePath = `${FOLDER}/project.json`;
  const spoiled = spoil(JSON.parse(await page.bench.disk.get(filePath)!.text()));
  page.bench.disk.set(filePath, new Blob([JSON.stringify(spoiled)]));
  return page;
}

// The first column is the key of the expected error. The segments fail for four reasons: a source
// that isn't there, an end at 0.5 s before the start at 1 s, an end beyond the limit of one week,
// and a negative speed. The filenames fail because they lead out of the project, name a missing
// file or are web addresses.
test.each<[keyof typeof OPEN_ERRORS, (file: ProjectFile) => unknown]>([
  ['corrupted', () => null],
  ['version', (file) => ({ ...file, version: 2 })],
  ['assets', (file) => ({ ...file, fillerBlocks: undefined })],
  ['assets', (file) => ({ ...file, blurOverlays: [null] })],
  ['assets', (file) => ({ ...file, videoSegments: [{ id: 'a', startTime: 0, endTime: 1, sourceIndex: 3 }] })],
  ['assets', (file) => ({ ...file, videoSegments: [{ id: 'a', startTime: 1, endTime: 0.5 }] })],
  ['assets', (file) => ({ ...file, videoSegments: [{ id: 'a', startTime: 0, endTime: 1e9 }] })],
  ['assets', (file) => ({ ...file, videoSegments: [{ id: 'a', startTime: 0, endTime: 1, speed: -1 }] })],
  ['assets', (file) => ({ ...file, videoSourceFilenames: ['../../../tmp/screen.mp4'] })],
  ['assets', (file) => ({ ...file, cursorDataFilename: 'gone.json' })],
  ['assets', (file) => ({ ...file, wallpaperFilename: 'https://example.com/sky.png' })],
])('a spoiled project is refused (%s, %#) and the open one stays', async (problem, spoil) => {
  const { session, editor } = await saveChanged(spoil);
  const before = editor.getDocument();
  await session.open();
  expect(editor.getView().error).toBe(OPEN_ERRORS[problem]);
  // The import reads the same file and has to refuse it too. Its message may differ from that of
  // opening, so only its presence is checked.
  await session.importProjectAsClip();
  expect(editor.getView().error).not.toBeNull();
  expect(editor.getDocument()).toEqual(before);
});

// "constructor" is found on plain objects through their prototype. A lookup by id that doesn't
// check for own keys would get a function instead of nothing, and a copy that drops the key would
// lose the item's data.
test('an item that is called like something every object inherits is opened and saved like any other', async () => {
  const { session, editor, currentWork } = await saveChanged((file) => {
    const { id } = file.videoSegments[0]!;
    const text = JSON.stringify({ ...file, segmentPaddingById: { [id]: 7 } }).replaceAll(id, 'constructor');
    // The lookahead accepts a quote or an underscore after the id and leaves it in place. Keys
    // that begin with the id of an item are renamed together with the item.
    return JSON.parse(text.replace(/"(logo|card|voice)(?=["_])/g, '"constructor'));
  });
  await session.open();
  const { error } = editor.getView();
  const { segmentPaddingById, imageOverlays } = editor.getDocument();
  // The spread copies own keys only, so the padding of 7 has to be stored under "constructor"
  // itself and can't come from the prototype.
  expect([error, { ...segmentPaddingById }, imageOverlays[0]!.id]).toEqual([null, { constructor: 7 }, 'constructor']);
  const work = await currentWork();
  expect(await session.save()).toBe(FOLDER);
  await session.open();
  expect([editor.getView().error, await currentWork()]).toEqual([null, work]);
});

// Replaces the addresses in the file by one that leads out of the project, and empties the lists
// of filenames that would otherwise supply proper ones. The project still opens, with a notice and
// without media.
test('an address that a project names by itself is never taken over', async () => {
  const foreign = 'lumarek-file:///tmp/screen.mp4';
  const { session, editor } = await saveChanged((file) => ({
    ...JSON.parse(JSON.stringify(file).replace(/("(src|\w+Url)":)"[^"]*"/g, `$1"${foreign}"`)),
    ...{ imageOverlayFilenames: {}, fillerImageFilenames: {}, voiceoverFilenames: [], wallpaperFilename: null },
  }));
  await session.open();
  expect(editor.getView().error).toBe(INCOMPLETE_PROJECT_NOTICE);
  // No address may be left in the document, since the editor would load it and a later save could
  // copy that file into the project.
  expect(listMediaUrls(editor.getDocument())).toEqual([]);
});

// An asset is a bare filename within the project. The cases cover separators, parent folders, a
// drive letter, a scheme, a blank name and a number. Escaped forms count too: "a%2Fb" decodes to
// "a/b" and "%2E%2E" to "..", while "%zz" can't be decoded at all.
test.each(['a/b', 'a\\b', 'a..b', 'C:a', 'data:,a', 'a%2Fb', '%2E%2E', '%zz', ' ', 7])('%j names no asset', (name) =>
  expect(isProjectAssetFilename(name)).toBe(false),
);

test('sound that an earlier version has removed stays so after a voiceover', async () => {
  // Empties the voiceovers together with their filenames, so that the two lists still match.
  const silent = { audioTrackEnabled: false, voiceoverSegments: [], voiceoverFilenames: [] };
  const { session, editor } = await saveChanged((file) => ({ ...file, ...silent }));
  await session.open();
  expect(hasAudioTrack(editor.getState())).toBe(false);
  const clip = { id: 'voice', audioUrl: 'voice', startTime: 0, endTime: 1 };
  // Adds a voiceover and removes it again. Neither step may switch the sound of the recording back
  // on.
  editor.edit((document) => addVoiceover(document, clip, null));
  getActions(editor).audio.remove('voice');
  expect(hasAudioTrack(editor.getState())).toBe(false);
});

test('importing a project without a recording as a clip says why nothing came', async () => {
  const { session, editor, bridge } = await openWithWork();
  // The canceled dialog comes first, while the view has no error yet. Both answers lack a folder,
  // so only `canceled` tells a choice to stop from a project that can't be used.
  for (const [canceled, error] of [
    [true, null],
    [false, IMPORT_ERRORS.empty],
  ] as const) {
    bridge.answers.openProjectClipDialog = () => ({ canceled, projectDir: null });
    await session.importProjectAsClip();
    expect(editor.getView().error).toBe(error);
  }
});

// Imports the project into a shortened state of itself. The video, the cursor track and the
// finished video then end at different times, so an item that is shifted along the wrong axis ends
// up at a wrong number.
test('a clip follows the project on each axis, also when that was trimmed, and is one step', async () => {
  const { bench, session, editor, change, currentWork } = await openWithWork();
  const { videoSegments, fillerBlocks, zoomPresetSettings } = editor.getDocument();
  const zoom = { ...zoomPresetSettings, id: 'zoom', startTime: 1, endTime: 3, centerX: 0.5, centerY: 0.5 };
  const blur = { id: 'blur', startTime: 1, endTime: 3, x: 0.5, y: 0.5, width: 0.25, height: 0.25, pixelSize: 14 };
  // These edits are saved and arrive with the clip. The changes after the save belong only to the
  // project that takes it in.
  change({
    zoomPoints: [zoom],
    blurOverlays: [blur],
    removedVideoAudioSegmentIds: [videoSegments[1]!.id],
    segmentPaddingById: { [videoSegments[0]!.id]: 0 },
  });
  await session.save();
  change({
    videoSegments: videoSegments.slice(0, 1),
    fillerBlocks: [{ ...fillerBlocks[0]!, sequenceIndex: 1 }],
    cropRegion: { x: 0.5, y: 0.5, width: 0.5, height: 0.5 },
  });
  getActions(editor).look.updateSettings({ video: { ...editor.getDocument().settings.video, padding: 200 } });
  const before = await currentWork();

  // Starts two imports at once, of which one may take effect. The expectation of exactly two added
  // segments would fail if both did.
  await Promise.all([session.importProjectAsClip(), session.importProjectAsClip()]);
  const after = await currentWork();
  // Before the import, the video ended at 4 s, its cursor track at 9.9 s, and the finished video with its title card at
  // 9 s.
  expect(after.videoSegments.slice(1)).toMatchObject([
    { startTime: 4, endTime: 8, sourceIndex: 1, sourceStartTime: 0, sourceTimelineStartTime: 9.9 },
    { startTime: 8, endTime: 14, sourceIndex: 1, sourceStartTime: 4, sourceTimelineStartTime: 13.9 },
  ]);
  expect(after.cursorData?.positions.map(({ timestamp }) => timestamp)).toEqual([0, 9900, 9900, 19_800]);
  // Zooms follow the cursor track: 1 + 9.9 = 10.9. The overlays below follow the video, 1 + 4 = 5,
  // and voiceovers are shifted by the 9 s of the finished video.
  expect(after.zoomPoints.at(-1)?.startTime).toBe(10.9);
  expect(after.imageOverlays.at(-1)).toMatchObject({ startTime: 5, src: 'logo' });
  // The project's crop now applies to the clip too, and the blurred area still covers the same content.
  const blurAfter = { startTime: 5, x: 0, y: 0, width: 0.5, height: 0.5, pixelSize: 28 };
  // The crop begins at 0.5 and is 0.5 wide. The area's x becomes (0.5 − 0.5) ÷ 0.5 = 0 and its
  // width 0.25 ÷ 0.5 = 0.5. The content is shown twice as large, so the pixel size doubles from 14
  // to 28.
  expect(after.blurOverlays.at(-1)).toMatchObject(blurAfter);
  expect(after.voiceoverSegments.at(-1)).toMatchObject({ startTime: 15, audioUrl: 'voice' });
  // The clip's card stood before its first segment, which now comes after one other. Both cards
  // thus have the index 1, and sequenceOrder keeps the project's own card in front.
  expect(after.fillerBlocks.map((card) => [card.sequenceIndex, card.sequenceOrder])).toEqual([
    [1, 0],
    [1, 1],
  ]);
  // The id must be that of the clip's second segment in its new place, not the id that the segment
  // had in its own project.
  expect(after.removedVideoAudioSegmentIds).toEqual([after.videoSegments[2]!.id]);

  session.undo();
  // One Undo takes the whole import back. Only the list of videos keeps its new entry, so that
  // Redo can use it.
  expect(await currentWork()).toEqual({ ...before, videos: after.videos });
  session.redo();
  await session.save();
  expect(await readWork(bench, (await bench.open({ projectDir: FOLDER })).editor.getDocument())).toEqual(after);
});

test('a blurred area on an imported clip hides as much of it as in its own project', async () => {
  const bench = createSessionBench({
    ...SAMPLE_FILES,
    '/tmp/screen.mp4': video(10, 400, 700),
    '/tmp/tall.mp4': video(10, 700, 1400),
  });
  // The canvas takes the shape of the video and has no padding, so the video fills it and the
  // sizes below follow from its proportions alone.
  const openFramed = async (videoFilePath: string) => {
    const page = await bench.open({ ...SAMPLE_LAUNCH, videoFilePath });
    const { video: frame } = page.editor.getDocument().settings;
    getActions(page.editor).look.updateSettings({ video: { ...frame, aspectRatio: 'fit', padding: 0 } });
    return page;
  };
  const clip = await openFramed('/tmp/screen.mp4');
  const place = { startTime: 1, endTime: 3, x: 0.5, y: 0.5, width: 0.25, height: 0.25 };
  // The blur is set to 1/40 of the clip's width. At a height of 1080 pixels, a video of 400 × 700
  // is about 617 wide, and one of 700 × 1400 is 540. The pixel size thus has to go from about 15.4
  // to 13.5.
  clip.change({ blurOverlays: [{ id: 'blur', ...place, pixelSize: 617 / 40 }] });
  await clip.session.save();
  const { session, editor } = await openFramed('/tmp/tall.mp4');
  await session.importProjectAsClip();
  // The clip fills a width of 617 pixels on its own canvas, but only 540 on the taller canvas.
  expect(editor.getDocument().blurOverlays[0]!.pixelSize).toBeCloseTo(540 / 40, 1);
});

// A trimmed segment no longer tells how long it was. The range from before the trim has to come
// through the file, and has to be shifted along with the clip on an import.
test('trimmed footage can be pulled back out of a project that was closed, and of one that is imported as a clip', async () => {
  const { bench, session, editor } = await openWithWork();
  const { segments } = getActions(editor);
  const [first, last] = editor.getDocument().videoSegments;
  // Trims the two outer ends, from 0 to 1 s and from 10 to 7 s. After the reset, the project's
  // segments and those of the clip must have their full ranges again, the latter 10 s later.
  segments.update(first!.id, { startTime: 1 });
  segments.update(last!.id, { endTime: 7 });
  await session.save();

  const reopened = await bench.open({ projectDir: FOLDER });
  await reopened.session.importProjectAsClip();
  const { videoSegments } = reopened.editor.getDocument();
  for (const { id } of videoSegments) getActions(reopened.editor).segments.resetTrim(id);
  expect(rangesOf(reopened.editor.getDocument().videoSegments)).toEqual([
    [0, 4],
    [4, 10],
    [10, 14],
    [14, 20],
  ]);
});

test.each([
  ['clip', 'without a cursor'],
  ['project', 'without a cursor'],
  ['clip', 'with the cursor in its video'],
])('a %s that was recorded %s doesn’t show that of the other', async (silent, how) => {
  const { session, editor, change } = await openWithWork();
  const { cursorData, videoSegments } = editor.getDocument();
  // There are two ways to have no cursor to draw: no track at all, or a track that is marked as
  // already visible in the video.
  const silentTrack = how === 'without a cursor' ? null : { ...cursorData!, isInVideo: true };
  change({ cursorData: silent === 'clip' ? silentTrack : cursorData, hiddenCursorSegmentIds: [] });
  await session.save();
  change({ cursorData: silent === 'clip' ? cursorData : null });
  await session.importProjectAsClip();
  const after = editor.getDocument();
  const ids = after.videoSegments.map(({ id }) => id);
  const count = videoSegments.length;
  // The project's own segments come first and the clip's after them, so the list is divided at the
  // former count. The side without a cursor of its own is hidden, so that the cursor of the other
  // isn't drawn over it.
  expect(after.hiddenCursorSegmentIds).toEqual(silent === 'clip' ? ids.slice(count) : ids.slice(0, count));
});

test.each([
  ['without a cursor', 'with the cursor in its video', false],
  ['with the cursor in its video', 'with one to draw', true],
])('a project that was recorded %s takes a clip %s, and shows one cursor there', async (own, added, isDrawn) => {
  const { session, editor, change } = await openWithWork();
  const { cursorData, cursorSettings } = editor.getDocument();
  // A recording with the cursor in its video also gets the settings of a hidden cursor, since
  // drawing one would show two.
  const recorded = (how: string) => {
    const isInVideo = how === 'with the cursor in its video';
    return {
      cursorData: how === 'without a cursor' ? null : { ...cursorData!, isInVideo },
      cursorSettings: isInVideo ? { ...cursorSettings, ...HIDDEN_CURSOR } : cursorSettings,
    };
  };
  // The clip is set up first, as it is the state that gets saved. The project's own state replaces
  // it in the same page afterwards.
  change(recorded(added));
  await session.save();
  change(recorded(own));
  await session.importProjectAsClip();
  // The drawn cursor is on when one of the two sides has a track to draw, and off when the only
  // cursor is part of a video.
  expect(editor.getDocument().cursorSettings.enabled).toBe(isDrawn);
  // Applies a preset, which turns the cursor on. This must not add a second cursor.
  editor.edit((document) => applyPreset(document, DEFAULT_RECORDING_PRESET));
  expect(editor.getDocument().cursorSettings.enabled).toBe(isDrawn);
});

test('a silent clip doesn’t bring the audio row back that was removed', async () => {
  const { session, editor, change } = await openWithWork();
  change({ voiceoverSegments: [], hasRecordedAudio: false, audioTrackEnabled: false });
  await session.save();
  change({ hasRecordedAudio: true, audioTrackEnabled: true });
  // Removes the audio through the same edit that the editor uses, rather than by setting the
  // flags, so the import meets a real removal.
  editor.edit(removeAudioTrack);
  await session.importProjectAsClip();
  expect(hasAudioTrack(editor.getState())).toBe(false);
});

// A notice is due when exactly one side has voiceovers, because the sound of the other side is
// then replaced. With voiceovers on both sides or on neither, the import silences nothing new.
test.each([
  ['a project that has its own sound', false, true, true],
  ['a project that has voiceovers, too', true, true, false],
  ['a project with voiceovers, which silence the clip', true, false, true],
  ['a project without them', false, false, false],
])('an import tells of sound that a voiceover replaces: into %s', async (_project, hasVoice, clipHasVoice, isTold) => {
  const { session, editor, change } = await openWithWork();
  const { voiceoverSegments } = editor.getDocument();
  change({ voiceoverSegments: clipHasVoice ? voiceoverSegments : [] });
  await session.save();
  change({ voiceoverSegments: hasVoice ? voiceoverSegments : [] });
  await session.importProjectAsClip();
  // Makes sure that the clip has really come in, so that a missing notice can't be due to a failed
  // import.
  expect(editor.getDocument().videoSources).toHaveLength(2);
  expect(editor.getView().voiceoverNotice !== null).toBe(isTold);
});

const leftHalf = { x: 0, y: 0, width: 0.5, height: 1 };
const upperPart = { x: 0, y: 0, width: 1, height: 0.7 };
const [noCrop, videoCrop, canvasCrop] = [{}, { cropRegion: leftHalf }, { canvasCropRegion: upperPart }];

// The columns are the crop of the clip's project, the shape of its video, the crop of the project
// that takes it in, and the expected notice. A notice is due when something would show that the
// clip's own project has cut off. In the fifth row, the project's crop lies within that of the
// clip, so nothing new shows.
test.each<[string, Partial<RecordingProjectState>, 'wide' | 'tall', Partial<RecordingProjectState>, RegExp | null]>([
  ['uncropped', noCrop, 'wide', { ...videoCrop, ...canvasCrop }, null],
  ['cropped', videoCrop, 'wide', canvasCrop, /^The crop of the added project isn’t taken over/],
  ['cropped', canvasCrop, 'wide', videoCrop, /^The crop of the added project isn’t taken over/],
  ['cropped', { ...videoCrop, ...canvasCrop }, 'wide', { ...videoCrop, ...canvasCrop }, null],
  ['less cropped', videoCrop, 'wide', { cropRegion: { ...leftHalf, height: 0.5 } }, null],
  ['uncropped', noCrop, 'tall', canvasCrop, /^The added clip changes the shape of the canvas/],
  ['uncropped', noCrop, 'tall', videoCrop, null],
])('an import of an %s project (%j, %s) into one with %j tells what is no longer cut off', async (_, ...options) => {
  const [clipCrop, shape, ownCrop, notice] = options;
  const bench = createSessionBench({ ...SAMPLE_FILES, '/tmp/tall.mp4': video(10, 700, 1400) });
  bench.chosenFolder = FOLDER;
  // An undefined path falls back to the wide sample video. The canvas is set to follow the video,
  // so that a tall clip can change its shape.
  const openCropped = async (crop: Partial<RecordingProjectState>, videoFilePath = SAMPLE_LAUNCH.videoFilePath) => {
    const page = await bench.open({ ...SAMPLE_LAUNCH, videoFilePath });
    const { settings } = page.editor.getDocument();
    page.change({ settings: { ...settings, video: { ...settings.video, aspectRatio: 'fit' } }, ...crop });
    return page;
  };
  await (await openCropped(clipCrop, shape === 'tall' ? '/tmp/tall.mp4' : undefined)).session.save();
  const { session, editor } = await openCropped(ownCrop);
  await session.importProjectAsClip();
  expect(editor.getDocument().videoSources).toHaveLength(2);
  // Without an expected notice, the pattern matches only an empty text, so an unexpected notice
  // fails the test as well.
  expect(editor.getView().voiceoverNotice ?? '').toMatch(notice ?? /^$/);
});

test('a dropped video replaces the unsaved work on a project only when the user says so', async () => {
  const { session, editor, change, currentWork } = await openWithWork();
  await session.save();
  change({ imageOverlays: [] });
  const work = await currentWork();
  // The picture comes first and must be passed over, so the video is found by its type and not by
  // its position.
  const files = [
    new File([''], 'a.png', { type: 'image/png' }),
    new File([video(7)], 'a.mov', { type: 'video/quicktime' }),
  ];
  for (const isDiscarded of [false, true]) {
    // In the second round, this checks that the refusal of the first has left the work untouched.
    expect(await currentWork()).toEqual(work);
    const dropping = session.importVideoFiles(files);
    // The question appears some time after the drop. Waiting for it makes sure that there is
    // something to answer.
    await expect.poll(() => session.overlays.getState().answerDiscard).not.toBeNull();
    session.overlays.getState().answerDiscard!(isDiscarded);
    await dropping;
  }
  expect(await currentWork()).toMatchObject({
    videos: [video(7)],
    projectName: expect.stringMatching(/^Recording /),
    imageOverlays: [],
    duration: 7,
  });
  // The dropped video starts a history of its own, so Undo can't lead back into the project that
  // was given up.
  expect(editor.getView().canUndo).toBe(false);
});

// An untitled recording may be the only copy of its work, so nothing takes its place in the
// window. What is opened gets a new window instead.
test('whatever is opened beside a recording without a project gets an editor of its own', async () => {
  const { bench, session } = await openWithWork();
  await session.save();
  // The bench answers like a platform that knows the path of a named file. For the nameless one it
  // gives an empty path, so that video has to be written to a temporary file before another window
  // can open it.
  const recording = await bench.open(SAMPLE_LAUNCH, {
    getPathForFile: (file: File) => (file.name ? `/Films/${file.name}` : ''),
  });
  recording.change(createSampleWork(recording.editor.getDocument()));
  // After the export the work is held, so opening doesn't stop to ask about it.
  await recording.session.resolveAfterExport('/Walk.mp4', async () => false);
  await recording.session.open();
  const type = 'video/quicktime';
  for (const name of ['a.mov', '']) await recording.session.importVideoFiles([new File([video(7)], name, { type })]);
  const opened = recording.bridge.callsOf('openEditorWindow').map(([payload]) => JSON.parse(payload));
  expect(opened).toMatchObject([
    { projectDir: FOLDER },
    { videoPath: '/Films/a.mov', isImported: true },
    { videoPath: expect.stringMatching(/^\/tmp\//), isImported: true },
  ]);
  // The page has loaded only its own recording, and none of the three others.
  expect(recording.editor.getView().loadGeneration).toBe(1);
});

test('an export that ends after another video has taken its place saves nothing under its name', async () => {
  const { session, editor, bridge, change } = await openWithWork();
  await session.save();
  change({ imageOverlays: [] });
  // The place where a project for the export would go. Nothing may be written there, because the
  // page holds another video by the time the export ends.
  bridge.answers.getDefaultProjectPath = () => '/Export.lumarek';
  editor.setView({ isExporting: true });
  await Promise.resolve();
  const dropping = session.importVideoFiles([new File([video(7)], 'a.mov', { type: 'video/quicktime' })]);
  await expect.poll(() => session.overlays.getState().answerDiscard).not.toBeNull();
  session.overlays.getState().answerDiscard!(true);
  await dropping;
  // The callback agrees to a save this time, so the refusal has to come from the session. The one
  // recorded call is that of the first save.
  expect(await session.resolveAfterExport('/Export.mp4', async () => true)).toEqual({ projectSaved: false });
  expect([bridge.callsOf('saveProject').length, editor.getDocument().projectDir]).toEqual([1, null]);
});

test('what is saved beside an exported video names a new recording, and is a copy of a project that has its place', async () => {
  const { bench, session, editor, bridge, change } = await openWithWork();
  // Saves from the export dialog. The default path follows the name of the exported video, so both
  // lie side by side.
  const exportTo = (name: string) => {
    bridge.answers.getDefaultProjectPath = () => `/${name}.lumarek`;
    return session.saveFromExportDialog(`/${name}.mp4`);
  };
  const place = () => pickPieces(editor.getDocument(), ['projectDir', 'projectName', 'projectId', 'videoSourcePaths']);
  const read = async (dir: string) => JSON.parse(await bench.disk.get(`${dir}/project.json`)!.text());

  // A recording without a place becomes this project: folder, name and id of the open document are
  // those in the written file.
  expect(await exportTo('Walk')).toBe('/Walk.lumarek');
  const own = place();
  expect(own).toMatchObject({ projectDir: '/Walk.lumarek', projectName: 'Walk' });
  expect(await read('/Walk.lumarek')).toMatchObject({ projectName: 'Walk', projectId: own.projectId });

  change({ imageOverlays: [] });
  expect(await exportTo('Cut')).toBe('/Cut.lumarek');
  const copy = await read('/Cut.lumarek');
  expect(copy).toMatchObject({ projectName: 'Cut', imageOverlays: [] });
  // The copy has an id of its own, while the open project keeps its folder, name, id and video
  // paths.
  expect(copy.projectId).not.toBe(own.projectId);
  expect(place()).toEqual(own);
  // The edit went into the copy only. The open project's own file still has the overlay, so
  // closing has to ask, and a save has to write the edit there.
  expect((await read('/Walk.lumarek')).imageOverlays).toHaveLength(1);
  const closing = bridge.requestClose();
  await expect.poll(() => session.overlays.getState().answerDiscard).not.toBeNull();
  session.overlays.getState().answerDiscard!(false);
  expect(await closing).toEqual([false]);
  expect([await session.save(), (await read('/Walk.lumarek')).imageOverlays]).toEqual(['/Walk.lumarek', []]);
});

test.each(['from the library', 'by a drop'])(
  'a video that was opened %s is unsaved work only once it is edited',
  async (way) => {
    const isDropped = way === 'by a drop';
    const bench = createSessionBench(SAMPLE_FILES);
    // The two ways differ in how the session begins: one gets the video at launch, marked as
    // imported, the other starts empty and receives it as a file.
    const page = await bench.open(isDropped ? null : { ...SAMPLE_LAUNCH, isImported: true });
    const { session, editor, bridge, change } = page;
    if (isDropped) await session.importVideoFiles([new File([video(7)], 'a.mov', { type: 'video/quicktime' })]);
    session.overlays.subscribe(() => session.overlays.getState().answerDiscard?.(false));
    // Edits without a step in the history, like results that arrive by themselves. They mustn't
    // turn an untouched video into unsaved work.
    const add = (pieces: Partial<RecordingProjectState>) =>
      editor.edit((document) => ({ ...document, ...pieces }), { history: 'none' });

    // Waits until the length of the video is known, so that the edits below don't get mixed up
    // with those of the loading.
    await expect.poll(() => editor.getDocument().sourceDurations).not.toEqual([]);
    add({ transcriptData: transcriptOf(say('Hello', 0)) });
    const { settings } = editor.getDocument();
    add({ settings: { ...settings, background: { ...settings.background, color: '#123456' } } });
    expect(await bridge.requestClose()).toEqual([true]);
    // An edit with a step in the history makes the work unsaved, its Undo takes that back, and
    // Redo brings it about again.
    change({ cropRegion: { x: 0, y: 0, width: 0.5, height: 0.5 } });
    expect(await bridge.requestClose()).toEqual([false]);
    session.undo();
    expect(await bridge.requestClose()).toEqual([true]);
    session.redo();
    expect(await bridge.requestClose()).toEqual([false]);
    session.undo();
    // A finished drag has to count like any other edit, although its change is made while the drag
    // is in progress.
    const endDrag = editor.beginDrag();
    change({ cropRegion: { x: 0, y: 0, width: 0.25, height: 0.25 } });
    endDrag(true);
    expect(await bridge.requestClose()).toEqual([false]);
  },
);

test('a dropped video whose original is gone plays from the copy of it, which is no unsaved work', async () => {
  const bench = createSessionBench({});
  const { session, editor, bridge } = await bench.open(null);
  // The dropped file has no path on the bench's disk, so it plays from a temporary address until
  // the original is reported as lost.
  await session.importVideoFiles([new File([video(7)], 'a.mov', { type: 'video/quicktime' })]);
  const original = editor.getDocument().videoSrc!;
  await session.replaceLostVideo(original);
  const { videoSrc, videoSources, videoSourcePaths } = editor.getDocument();
  // The address changes from a blob to one served over HTTP, and the list of sources has to change
  // with it. The content stays the same.
  expect([original, videoSrc]).toEqual([expect.stringMatching(/^blob:/), expect.stringMatching(/^http:/)]);
  expect([videoSources, await bench.readText(videoSrc!)]).toEqual([[videoSrc], video(7)]);
  // Reports the same old address once more, as a player might that has failed twice. It is no
  // longer in use, so nothing may change.
  await session.replaceLostVideo(original);
  expect(editor.getDocument()).toMatchObject({ videoSrc, videoSourcePaths });
  expect([await bridge.requestClose(), editor.getView().error]).toEqual([[true], null]);
});

// After one Undo, the save runs with a single clip left. When the clip's project is then deleted,
// Redo brings back the second import, which refers to the same lost folder. Saving it must work
// from the media that the session has already taken over.
test('a clip that was imported twice and deleted once comes back with Undo, also without its project', async () => {
  const { bench, session, editor } = await openWithWork();
  await session.save();
  for (const [filePath, content] of [...bench.disk]) bench.disk.set(filePath.replace(FOLDER, '/Clip.lumarek'), content);
  bench.chosenFolder = '/Clip.lumarek';
  for (let count = 0; count < 2; count++) await session.importProjectAsClip();
  session.undo();
  await session.save();
  for (const filePath of [...bench.disk.keys()]) if (filePath.startsWith('/Clip')) bench.disk.delete(filePath);
  session.redo();
  expect([await session.save(), editor.getView().error]).toEqual([FOLDER, null]);
});
