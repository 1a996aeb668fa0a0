/*
 * Exercises EditorRecoveryManager on real files in a temporary folder that is new for each test,
 * while the clock and timers are faked. Tests begin sessions, write to them, and then close,
 * discard or lose them. A loss is played by dropping the manager without closing it and
 * initializing a new one on the same folder, so that only what reached the disk counts. The
 * manager and folder variables are shared by the helpers and replaced before each test. Exports
 * are driven by the hold that a test takes on a media file and later releases with success,
 * failure or a promise.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdMedia, isBeingExported, isExportUnfinished, untilExported } from '../../export/media-in-use';
import { getLocalFileUrl } from '../../local-file-url';
import { getTempAssetRoot } from '../../shell/files/managed-folders';
import { deleteStaleEntries } from '../../stale-files';
import { app } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { EditorRecoveryManager } from './recovery-manager';

const HOUR_MS = 60 * 60 * 1000;
let folder: string;
/**
 * Replaced by each restart, so callbacks must read this variable when they run instead of
 * capturing one manager.
 */
let manager: EditorRecoveryManager;

const at = (...names: string[]) => path.join(folder, ...names);
/**
 * The extra fields are spread last, so that a test can override the kind or schema version and get
 * a checkpoint that is refused.
 */
const checkpoint = (edit: number, more = {}) => JSON.stringify({ schemaVersion: 1, kind: 'recording', edit, ...more });
/**
 * The blank title makes the manager fall back to "Recording". The payload names no project folder,
 * so the manager treats the owned recording as possibly the only copy.
 */
const begin = (...ownedPaths: string[]) =>
  manager.createSession({ kind: 'recording', title: ' ', launchPayload: '{"first":true}', ownedPaths });

function createFile(...names: string[]): string {
  mkdirSync(path.dirname(at(...names)), { recursive: true });
  writeFileSync(at(...names), 'content');
  return at(...names);
}
/**
 * The folder matters: owned paths outside the application's temporary folders are dropped when a
 * session is made, and would then never be deleted with it. Takes a single parameter, because it's
 * passed directly to map, which also hands over an index.
 */
const createRecordingFile = (name: string) => createFile('unsaved-work', 'lumarek-recordings', name);

/** Simulates the next run after a crash. */
async function restart(nowMs = Date.now()): Promise<void> {
  // Removes the heartbeat and expiry timers of the previous manager. They would otherwise fire
  // during the new run and change the same folder.
  vi.clearAllTimers();
  // Must come before initialize, which reads the time once and judges all stored offers by it.
  vi.setSystemTime(nowMs);
  manager = new EditorRecoveryManager(at('sessions'));
  await manager.initialize();
}

/**
 * Changes only the file, so the manager notices after a restart. A change to undefined removes the
 * field, since JSON.stringify leaves it out.
 */
function changeManifest(sessionId: string, changes: object): void {
  const file = at('sessions', sessionId, 'session.json');
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), ...changes }));
}

beforeEach(async () => {
  folder = temporaryFolder();
  app.paths.userData = folder;
  // Connects the manager to the real bookkeeping of exports. Discarding asks it whether an export
  // is unfinished and waits for its outcome.
  providePartialServices({ exports: { isBeingExported, isExportUnfinished, untilExported } });
  // Leaves setImmediate real, because file operations must go on and tests await single turns of
  // the event loop with it.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  await restart();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('an editor reopens from the newest checkpoint that is whole and has not brought it down', async () => {
  const id = await begin();
  const reopened = async () => {
    const { checkpointJson, generation } = (await manager.openLatest())!;
    return [generation, checkpointJson && JSON.parse(checkpointJson).edit];
  };
  // Starts three writes without waiting in between. They must still take effect in the order of
  // the calls: 3 becomes the current generation and 2 the previous one.
  await Promise.all([1, 2, 3].map((edit) => manager.writeCheckpoint(id, checkpoint(edit))));
  expect(await manager.writeCheckpoint(id, checkpoint(3))).toEqual({ changed: false });
  // The session is still active, and only lost work can be opened this way.
  expect(await manager.openLatest()).toBeNull();

  await restart();
  expect(await reopened()).toEqual(['current', 3]);
  // The mark is stored in the manifest, so the next run skips checkpoint 3 although its file is
  // whole, and falls back to 2.
  await manager.markGenerationFailed(id, 'current');
  await restart();
  expect(await reopened()).toEqual(['previous', 2]);
  writeFileSync(at('sessions', id, 'previous.json'), '{"cut off');
  // With one generation marked as failed and the other unreadable, no checkpoint is left. The work
  // is still offered, but from its launch payload.
  expect(await reopened()).toEqual([null, null]);

  await manager.activate(id);
  // A new checkpoint must not inherit the failure mark of "current" that was set above, or edit 4
  // would be skipped after the restart.
  await manager.writeCheckpoint(id, checkpoint(4));
  // Sets the payload that is opened from now on. The original one is kept beside it, which the
  // last expectation checks.
  await manager.rebase(id, '{"saved":true}');
  await restart();
  expect(await reopened()).toEqual(['current', 4]);
  expect(await manager.openLatest()).toMatchObject({
    title: 'Recording',
    launchPayload: '{"saved":true}',
    originalLaunchPayload: '{"first":true}',
  });
});

// The limit counts bytes, not characters: "é" takes two bytes in UTF-8, so 8,388,608 of them
// already fill 16,777,216 bytes, and the JSON around them exceeds the limit. Empty text is refused
// with the same message.
test.each([
  ['', 'exceeds 16777216 bytes'],
  [checkpoint(2, { text: 'é'.repeat(8 * 1024 * 1024) }), 'exceeds 16777216 bytes'],
  ['{"cut off', 'JSON'],
  [checkpoint(2, { kind: 'capture' }), 'does not match the session'],
  [checkpoint(2, { schemaVersion: 2 }), 'does not match the session'],
])('a checkpoint that is refused leaves the last one (%#)', async (text, reason) => {
  const id = await begin();
  await manager.writeCheckpoint(id, checkpoint(1));
  await expect(manager.writeCheckpoint(id, text)).rejects.toThrow(reason);
  // Uses readLaunch because it also reads active sessions, for which openLatest returns null.
  expect(await manager.readLaunch(id)).toMatchObject({ generation: 'current', checkpointJson: checkpoint(1) });
});

test('work that is discarded while it is being stored leaves nothing behind', async () => {
  // Discards at many moments, because only a file that is created in the middle of the deletion could stay.
  for (let moment = 0; moment < 100; moment += 1) {
    const id = await begin();
    const writes = [1, 2].map((edit) => manager.writeCheckpoint(id, checkpoint(edit)));
    // Each turn lets the pending file operations advance a little, so the discard meets the writes
    // at a different stage in each round. Round 0 discards before any turn.
    for (let turn = 0; turn < moment; turn += 1) await new Promise(setImmediate);
    await manager.discard(id);
    // A write may fail because its session is gone. Both outcomes are fine, as long as no file
    // remains.
    await Promise.allSettled(writes);
  }
  expect(readdirSync(at('sessions'))).toEqual([]);
});

test('a sidecar is stored once under a harmless name, for as long as a checkpoint or an open page may need it', async () => {
  const id = await begin();
  const write = async (extension: string, data = Uint8Array.of(1)) =>
    (await manager.writeSidecar(id, data, extension)).filePath!;
  // The first two have the same data and, once normalized, the same extension, so four calls give
  // three files. An extension without usable characters becomes "bin", and a long one is cut to
  // eight letters.
  const paths = await Promise.all(['.PNG', 'png', '/../', 'abcdefghijk'].map((extension) => write(extension)));
  expect(paths.map((filePath) => path.extname(filePath))).toEqual(['.png', '.png', '.bin', '.abcdefgh']);
  expect(readdirSync(at('sessions', id, 'sidecars'))).toHaveLength(3);

  // Grows the file to 256 MiB without writing that much data. A new picture then finds no room and
  // gets null, while one that is already stored still gets its path.
  truncateSync(paths[2]!, 256 * 1024 * 1024);
  expect([await write('png', Uint8Array.of(2)), await write('png')]).toEqual([null, paths[0]]);
  // Writes another kind of file, such as a transcript, for which the limit for pictures must leave room.
  const transcript = await write('json');
  const countFiles = () => readdirSync(at('sessions', id, 'sidecars')).length;
  await manager.writeCheckpoint(id, checkpoint(1, { paths, transcript }));
  // Checkpoint 1 is now the previous generation and still names the three pictures, so they stay
  // beside the transcript: four files. Checkpoint 3 pushes it out, which leaves the transcript
  // alone.
  await manager.writeCheckpoint(id, checkpoint(2, { transcript }));
  expect(countFiles()).toBe(4);
  await manager.writeCheckpoint(id, checkpoint(3, { transcript }));
  expect(countFiles()).toBe(1);

  // Writes a picture and opens another page, whose Undo may still need the picture.
  const picture = await write('png', Uint8Array.of(2));
  await manager.writeCheckpoint(id, checkpoint(4, { picture }));
  manager.beginPage(id);
  // After these two writes, neither generation names the picture. Without the new page it would be
  // deleted, as the pictures above were.
  for (const edit of [5, 6]) await manager.writeCheckpoint(id, checkpoint(edit));
  expect(existsSync(picture)).toBe(true);
  await manager.discard(id);
  await expect(write('png')).rejects.toThrow('not active');
});

test('lost work is offered, the latest first, each for a day from when the dock first shows it', async () => {
  const recording = createRecordingFile('screen.mp4');
  const older = await begin(recording);
  vi.setSystemTime(Date.now() + HOUR_MS);
  const newer = await begin();
  // Starts twice without a sign-in, so that the dock can't offer the lost work.
  for (const hours of [1, 99]) await restart(Date.now() + hours * HOUR_MS);
  // Starts the day of the newer work only. The older work has no end yet, however often the
  // application has started.
  manager.startOffer();
  expect(manager.getLatestSummary()?.sessionId).toBe(newer);

  // The next restart reads the end of the offer from disk, but startOffer doesn't wait for that
  // write. This awaited read lets it land first.
  await manager.readLaunch(newer);
  await restart(Date.now() + 23 * HOUR_MS);
  // Doesn't begin a new day, because the stored end shows that this work was offered before. 23 of
  // its 24 hours are gone, so one is left.
  manager.startOffer();
  vi.advanceTimersByTime(HOUR_MS - 1);
  expect(manager.getLatestSummary()?.sessionId).toBe(newer);
  vi.advanceTimersByTime(1);
  expect(manager.getLatestSummary()?.sessionId).toBe(older);

  // The older work outlasts these 99 hours, since its day begins with the next startOffer.
  vi.advanceTimersByTime(99 * HOUR_MS);
  manager.startOffer();
  vi.advanceTimersByTime(24 * HOUR_MS - 1);
  expect(existsSync(recording)).toBe(true);
  vi.advanceTimersByTime(1);
  // The timer only starts the deletion. The files are real and disappear some turns later, so the
  // test has to poll.
  await expect.poll(() => existsSync(recording)).toBe(false);
  expect(readdirSync(at('sessions'))).toEqual([]);
});

test('work that this run loses is kept until a later one offers it, and so is the work behind that', async () => {
  await begin();
  await restart(Date.now() + HOUR_MS);
  // Work lost in this run isn't counted as unseen, so startOffer finds it as the latest, sets no
  // end and doesn't move on to the older work behind it.
  await manager.markRecoverable(await begin());
  // Simulates the dock, which appears when the last editor is lost and then offers the lost work.
  manager.startOffer();
  vi.advanceTimersByTime(99 * HOUR_MS);
  expect(readdirSync(at('sessions'))).toHaveLength(2);
});

test.each([
  ['behind', -99],
  ['ahead', 99],
])('a clock that was %s when the work was offered neither ends the offer nor draws it out', async (_way, hours) => {
  const id = await begin();
  const rightMs = Date.now() + HOUR_MS;
  // Stores an end that is wrong by 99 hours: 75 hours before the right time in one case, 123 hours
  // after it in the other.
  await restart(rightMs + hours * HOUR_MS);
  manager.startOffer();
  // Moves the clock without firing timers. The running offer depends on its timer, so it goes on.
  vi.setSystemTime(rightMs);
  expect(manager.getLatestSummary()?.sessionId).toBe(id);
  await manager.readLaunch(id);

  // The stored end is implausible by the right clock. Loading must replace it with a whole day
  // from now, neither ending the offer at once nor keeping it for 123 hours.
  await restart(rightMs);
  manager.startOffer();
  vi.advanceTimersByTime(24 * HOUR_MS - 1);
  expect(manager.getLatestSummary()?.sessionId).toBe(id);
  vi.advanceTimersByTime(1);
  expect(manager.getLatestSummary()).toBeNull();
});

test('a recording that was first offered while the clock was days behind is offered for a whole day once it is right', async () => {
  const recording = createRecordingFile('screen.mp4');
  const rightMs = Date.now() + HOUR_MS;
  // Only the faked clock goes back. The recording file has its modification time from the file
  // system, which is far later than the stored end, and loading takes that time into account.
  vi.setSystemTime(rightMs - 99 * HOUR_MS);
  const id = await begin(recording);
  await restart(Date.now());
  // The first round offers the work under the wrong clock, the second under the right one. The
  // restart an hour later must keep the second end, so the day runs from rightMs: 23 hours after
  // it the work is there, 25 hours after it is gone.
  for (const nextStartMs of [rightMs, rightMs + HOUR_MS]) {
    manager.startOffer();
    await manager.readLaunch(id);
    await restart(nextStartMs);
  }
  await restart(rightMs + 23 * HOUR_MS);
  expect([manager.getLatestSummary(), existsSync(recording)]).toEqual([expect.anything(), true]);
  await restart(rightMs + 25 * HOUR_MS);
  // Needs no polling, because initialize waits for the deletion of work whose offer has ended.
  expect([manager.getLatestSummary(), existsSync(recording)]).toEqual([null, false]);
});

test('work that is being opened again when its day ends is not deleted', async () => {
  const recording = createRecordingFile('screen.mp4');
  const id = await begin(recording);
  await restart();
  manager.startOffer();
  manager.suppress(id);
  // The expiry timer fires, but skips suppressed work. Activating succeeds only if the session
  // still exists.
  vi.advanceTimersByTime(24 * HOUR_MS);
  expect(await manager.activate(id)).toBe(true);
  expect(existsSync(recording)).toBe(true);
});

test('an editor uses the files that it plays, not those that it was opened or saved from', async () => {
  const launchPayload = JSON.stringify({ videoFilePath: '/tmp/copy.mp4', sourcePath: '/Videos/Old.mp4' });
  const id = await manager.createSession({ kind: 'recording', title: '', launchPayload });
  const [one, two] = ['/One.lumarek/assets/clip.mp4', '/Two.lumarek/assets/clip.mp4'] as const;
  // The first clip path appears only as an original path, which the search leaves out, like the
  // launch's sourcePath. The second is in mediaPaths, so its project folder is found as the
  // beginning of a path.
  await manager.writeCheckpoint(id, checkpoint(1, { media: { originalPaths: { [two]: one } }, mediaPaths: [two] }));
  const uses = ['/Videos/Old.mp4', '/One.lumarek', '/tmp/copy.mp4', '/Two.lumarek'].map((each) =>
    manager.findUseOfPath(each),
  );
  expect(await Promise.all(uses)).toEqual([null, null, 'open', 'open']);
});

test('an editor that was left open for days is still offered after a kill', async () => {
  const id = await begin();
  vi.setSystemTime(Date.now() + 72 * HOUR_MS);
  // Lets the heartbeat fire once, which stores a recent time. Otherwise, the last sign of life on
  // disk would be three days old, and the crash would be dated by it.
  vi.advanceTimersByTime(5 * 60 * 1000);
  await manager.readLaunch(id);
  await restart();
  expect(manager.getLatestSummary()?.sessionId).toBe(id);
});

test('temporary files live as long as any session that names them, however old they are', async () => {
  const [shared, dropped, stale] = ['shared.mp4', 'dropped.mp4', 'stale.mp4'].map(createRecordingFile);
  const [first, second] = [await begin(shared!), await begin(shared!)];
  // Names a file that the session didn't own at first. From then on, the file is protected from
  // the sweep and goes with the session.
  await manager.writeCheckpoint(second, checkpoint(1, { mediaPaths: [dropped] }));
  await manager.markRecoverable(second);
  providePartialServices({ editorRecovery: { getLeasedPaths: () => manager.getLeasedPaths() } });
  vi.setSystemTime(Date.now() + 25 * HOUR_MS);
  await deleteStaleEntries(path.dirname(stale!));

  // The shared recording survives, because the second session still owns it. Closing that one
  // changes nothing, since it's offered for recovery and no longer active.
  await manager.closeClean(first);
  await manager.closeClean(second);
  manager.closeAllActiveCleanlySync();
  expect(readdirSync(path.dirname(stale!))).toEqual(['dropped.mp4', 'shared.mp4']);
  await manager.discard(second);
  expect(readdirSync(path.dirname(stale!))).toEqual([]);
});

test.each([
  ['an export', true],
  ['an export', false],
  ['a share that is published later', true],
  ['a share that is published later', false],
])('%s that has outlived its editor has its recording, which goes if it succeeds: %s', async (what, hasSucceeded) => {
  // Files of a recording that is exported. If the export fails, both must be kept.
  const recording = [createRecordingFile('screen.mp4'), createRecordingFile('camera.mp4')];
  // Holds only the screen file, yet the camera file must be kept too, since the recording is
  // useless in parts.
  const release = holdMedia({ entries: [{ durableSource: recording[0] }] });
  const id = await begin(...recording);
  await manager.writeCheckpoint(id, checkpoint(1));
  // Not awaited, because it ends only when the export does. The session has already left the list
  // of active ones when the call returns, so its paths are leased through the pending deletions.
  const closing = manager.closeClean(id);
  // Expects the recording to stay protected while the export needs it. Otherwise, the dock would offer the recording
  // again.
  expect(manager.getLeasedPaths()).toEqual(new Set(recording));
  await new Promise(setImmediate);
  // Deletes only files of sessions marked as discarded. This session isn't, because its recording
  // may be all there is.
  manager.closeAllActiveCleanlySync();
  expect(recording.every(existsSync)).toBe(true);
  if (what === 'an export') release(hasSucceeded);
  else {
    let publish = (_isPublished: boolean) => {};
    release(
      new Promise((resolve) => {
        publish = resolve;
      }),
    );
    await new Promise(setImmediate);
    // Simulates a quit before the share is published. The next start publishes the share, which can fail, so the
    // recording is still needed.
    manager.closeAllActiveCleanlySync();
    // The export itself is over, but its outcome hangs on the promise, so the recording is kept
    // although it no longer counts as being exported.
    expect([recording.every(existsSync), isBeingExported(recording[0]!)]).toEqual([true, false]);
    publish(hasSucceeded);
  }
  await closing;
  const left = hasSucceeded ? [] : recording;
  // After a failure, the session is listed again and leases its files itself. After a success,
  // neither files nor leases remain.
  expect([recording.filter(existsSync), [...manager.getLeasedPaths()]]).toEqual([left, left]);
  // After a failed export, the recording must be offered with its edits.
  expect((await manager.openLatest())?.checkpointJson).toBe(hasSucceeded ? undefined : checkpoint(1));
  expect(manager.getLatestSummary()?.isWaiting).toBe(hasSucceeded ? undefined : true);
  expect(readdirSync(at('sessions'))).toHaveLength(hasSucceeded ? 0 : 1);
});

test('an offer tells a recording that waits from a lost editor, also after a restart', async () => {
  const recording = createRecordingFile('screen.mp4');
  const id = await begin(recording);
  const release = holdMedia({ entries: [{ durableSource: recording }] });
  void manager.closeClean(id);
  // The new manager finds the session because its folder is kept while the export is unfinished.
  await restart();
  release(false);
  expect(manager.getLatestSummary()).toMatchObject({ sessionId: id, isWaiting: true });

  // The user goes on with the recording. Its editor is lost before it has loaded, and once more after an edit.
  for (const hasLoaded of [false, true]) {
    await manager.activate(id);
    // The first checkpoint turns waiting work into that of a lost editor. Opening it alone
    // doesn't, as the first round shows.
    if (hasLoaded) await manager.writeCheckpoint(id, checkpoint(1));
    await restart();
    expect(manager.getLatestSummary()).toMatchObject({ sessionId: id, isWaiting: !hasLoaded });
  }

  await manager.discard(id);
  await manager.offer({ kind: 'recording', title: 'Walk', launchPayload: '{}' });
  await restart();
  const { sessionId, isWaiting } = manager.getLatestSummary()!;
  expect(isWaiting).toBe(true);
  // Removes the field from the stored manifest, which must then be read as false.
  changeManifest(sessionId, { isWaiting: undefined });
  await restart();
  expect(manager.getLatestSummary()).toMatchObject({ sessionId, isWaiting: false });
});

test('an editor that closes as its export fails, and has not heard of that, leaves the recording', async () => {
  const recording = createRecordingFile('screen.mp4');
  const id = await begin(recording);
  // Fails before the editor closes, so the close must learn of the outcome afterwards instead of
  // waiting for it.
  holdMedia({ entries: [{ durableSource: recording }] })(false);
  // Simulates the last edits, which the editor writes as it closes.
  const writing = manager.writeCheckpoint(id, checkpoint(1));
  await manager.closeClean(id);
  await writing;
  expect([existsSync(recording), manager.getLatestSummary()?.isWaiting]).toEqual([true, true]);

  // The user goes on with the recording, and its editor is lost before the first edit.
  await manager.activate(id);
  // The text equals the checkpoint written before the close. Even so, this write must end the
  // waiting state.
  await manager.writeCheckpoint(id, checkpoint(1));
  await restart();
  expect(manager.getLatestSummary()?.isWaiting).toBe(false);
});

test('a quit right after a failed export leaves the recording that is offered again', async () => {
  const recording = createRecordingFile('screen.mp4');
  const release = holdMedia({ entries: [{ durableSource: recording }] });
  const closing = manager.closeClean(await begin(recording));
  release(false, true);
  await new Promise(setImmediate);
  manager.closeAllActiveCleanlySync();
  await closing;
  expect([existsSync(recording), (await manager.openLatest())?.title]).toEqual([true, 'Recording']);
});

test.each(['its export fails', 'the application quits during its upload'])(
  'a recording that was saved as a project is not offered once more when %s',
  async (what) => {
    const recording = createRecordingFile('screen.mp4');
    const id = await begin(recording);
    const release = holdMedia({ entries: [{ durableSource: recording }] });
    // With a project folder in the payload, the recording isn't the only copy. The close therefore
    // discards the session at once, and only the deletion of its files waits for the export.
    await manager.rebase(id, JSON.stringify({ projectDir: at('Walk.lumarek') }));
    const closing = manager.closeClean(id);
    if (what === 'its export fails') {
      release(false);
      await closing;
    } else {
      // Never settles, so the files can only be removed by the synchronous clean-up at the quit.
      release(new Promise(() => {}));
      manager.closeAllActiveCleanlySync();
    }
    expect([existsSync(recording), readdirSync(at('sessions'))]).toEqual([false, []]);
  },
);

test.each(['the export ends', 'the application dies'])(
  'a recovered picture that is exported goes with its discarded session once %s',
  async (end) => {
    const id = await begin();
    const { filePath } = await manager.writeSidecar(id, Uint8Array.of(1), 'png');
    const release = holdMedia({ entries: [{ durableSource: filePath }] });
    const writing = manager.writeCheckpoint(id, checkpoint(1, { filePath }));
    const closing = manager.closeClean(id);
    // The close settles while the export is still running, unlike that of a session whose owned
    // recording is held. The folder with the picture must remain until later.
    await Promise.allSettled([writing, closing]);
    expect(existsSync(filePath!)).toBe(true);
    if (end === 'the export ends') release(true);
    else await restart();
    // Nothing that the test could await covers this deletion, so it checks repeatedly.
    await vi.waitFor(() => expect(readdirSync(at('sessions'))).toEqual([]));
    expect(await manager.openLatest()).toBeNull();
    release(true);
  },
);

test('a manifest that was tampered with deletes nothing outside the temporary folders', async () => {
  const precious = createFile('documents', 'thesis.txt');
  const recordings = path.dirname(createRecordingFile('other.mp4'));
  symlinkSync(at('documents'), path.join(recordings, 'link'));
  const id = await begin();
  // Built as plain text, because path.join would resolve the ".." parts before the manager sees
  // them. The entries cover a file elsewhere, the temporary folder itself, a way out through "..",
  // one through a link, and a value that isn't text.
  const ownedPaths = [precious, recordings, `${recordings}/../../documents`, `${recordings}/link/thesis.txt`, 7];
  changeManifest(id, { ownedPaths });
  const foreign = await begin();
  // A manifest whose id differs from its folder's name is refused on loading. Only the folder it
  // lies in is deleted, not the one it names.
  changeManifest(foreign, { sessionId: '../documents' });

  await restart();
  expect(readdirSync(at('sessions'))).toEqual([id]);
  await manager.discard(id);
  expect([precious, path.join(recordings, 'other.mp4')].map(existsSync)).toEqual([true, true]);
});

test('writes that are under way at a clean close bring no false crash back', async () => {
  const id = await begin();
  // Started but not awaited, so that the close overtakes them. None may create the folder again,
  // or the next start would offer work that was closed properly.
  const writes = Promise.allSettled([
    manager.writeCheckpoint(id, checkpoint(1)),
    manager.writeSidecar(id, Uint8Array.of(1), 'png'),
    manager.rebase(id, '{}'),
  ]);
  await manager.closeClean(id);
  await writes;
  expect(readdirSync(at('sessions'))).toEqual([]);
});

test('a folder that cannot be written does not keep the application from starting', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The parent of the sessions folder is a file here, so creating and listing the folder both
  // fail.
  await expect(
    new EditorRecoveryManager(path.join(createFile('file'), 'sessions')).initialize(),
  ).resolves.toBeUndefined();
});

test('a session that begins on a full disk is stored once there is space, and takes its files along in any case', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [kept, discarded] = ['kept.mp4', 'discarded.mp4'].map(createRecordingFile) as [string, string];
  rmSync(at('sessions'), { recursive: true });
  // A file in the place of the folder makes each attempt to store a session fail. Beginning one
  // only logs this and still returns an id.
  createFile('sessions');
  const id = await begin(kept);
  let isStored = false;
  void manager.untilStored(id).then(() => {
    isStored = true;
  });
  // Deletes the recording even though its session was never stored, because the owned paths are
  // also in memory.
  await manager.closeClean(await begin(discarded));
  expect([existsSync(kept), existsSync(discarded)]).toEqual([true, false]);
  await expect(manager.writeCheckpoint(id, checkpoint(1))).rejects.toThrow();
  // Expects an error if the work can't be stored, since the caller deletes its own files after a success.
  await expect(manager.offer({ kind: 'recording', title: '', launchPayload: '{}' })).rejects.toThrow();
  expect(isStored).toBe(false);

  rmSync(at('sessions'));
  expect(await manager.readSavedEdits(id)).toEqual([]);
  // Also stores the session itself, which had existed only in memory. That resolves untilStored
  // and lets the next run find the work.
  await manager.writeCheckpoint(id, checkpoint(2));
  expect(isStored).toBe(true);
  await restart();
  expect(await manager.openLatest()).toMatchObject({ sessionId: id, checkpointJson: checkpoint(2) });
});

test('a temporary picture that a checkpoint shows outlasts the sweep, and the session too', async () => {
  // The space and "#" are escaped in a file URL, so the name is recognized only if the URL is
  // decoded properly.
  const [shown, unused] = ['a #1.png', 'b.png'].map((name) =>
    createFile(path.relative(folder, getTempAssetRoot()), name),
  );
  vi.setSystemTime(Date.now() + 30 * HOUR_MS);
  const id = await begin();
  // The text resembles a file URL, but its lone "%" can't be decoded. It must not make the
  // checkpoint fail.
  const state = { background: { wallpaperUploadUrl: getLocalFileUrl(shown!) }, text: 'lumarek-file://no/%' };
  await manager.writeCheckpoint(id, checkpoint(1, { state }));
  await restart();
  providePartialServices({ editorRecovery: { getLeasedPaths: () => manager.getLeasedPaths() } });
  await deleteStaleEntries(getTempAssetRoot());
  // The picture was only borrowed: it's leased while the session exists, but isn't among the owned
  // files that a discard deletes.
  await manager.discard(id);
  expect([existsSync(shown!), existsSync(unused!)]).toEqual([true, false]);
});
