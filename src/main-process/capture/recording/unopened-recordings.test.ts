import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState } from '../../app-state';
import type { UnopenedRecording } from '../../services/recording';
import { app } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { makeVideo } from '../../testing/videos';
import { protectFromCleanup, recordingsFolder } from './recordings-folder';
import { offerUnopenedRecordings } from './unopened-recordings';

let folder: string;
let offers: UnopenedRecording[];
/**
 * Unlike the offers, this set isn't emptied before each test, so paths from earlier tests stay in
 * it.
 */
const leasedPaths = new Set<string>();

providePartialServices({
  editorRecovery: {
    getLeasedPaths: () => leasedPaths,
    async offerRecording(recording) {
      offers.push(recording);
      leasedPaths.add(recording.videoPath);
    },
  },
});

beforeEach(() => {
  const temporary = temporaryFolder();
  app.paths.userData = temporary;
  folder = path.join(temporary, 'unsaved-work/lumarek-recordings');
  mkdirSync(folder, { recursive: true });
  offers = [];
  // Without this flag no search starts, and the offers would stay empty in every test.
  appState.areRecoveryLeasesKnown = true;
});
afterEach(() => vi.unstubAllEnvs());

const at = (name: string) => path.join(folder, name);

const silent = await makeVideo('mp4');
const spoken = await makeVideo('mp4', { hasSound: true });

function write(files: Record<string, Buffer | string>): void {
  for (const [name, content] of Object.entries(files)) writeFileSync(at(name), content);
}

// Covers the pairing of files by the times in their names. The camera file 201000 began 300 ms
// after the journal's start at 200700, which gives the offset of 0.3 seconds. The camera file
// 360000 is a minute away from the recording 300000 and isn't paired with it. The journal's last
// line is cut off, and only the complete position before it is kept.
test('each recording that has reached no editor is offered once, with its parts, its sound and its own camera', async () => {
  write({
    'sck-100000-seg1.mp4': spoken,
    'sck-100000-seg2.mp4': spoken,
    'sck-100000-seg3.mp4': '',
    'camera-100400.mp4': silent,
    'camera-100400-normalized.mp4': 'half',
    'sck-200000.mp4': silent,
    'sck-200000-cursor.jsonl':
      '{"screenWidth":800,"startedAtEpochMs":200700}\n[{"x":0,"y":1,"timestamp":16}]\n[{"x":0,',
    'camera-201000.mp4': silent,
    'recording-205000.webm': 'no video',
    'camera-205000.webm': silent,
    'sck-300000.mp4': silent,
    // Camera file of a voiceover that was recorded a minute later.
    'camera-360000.mp4': silent,
  });
  // The second call is queued behind the first, so it must find nothing left to offer.
  await Promise.all([offerUnopenedRecordings(), offerUnopenedRecordings()]);
  const parts = [at('sck-100000-seg1.mp4'), at('sck-100000-seg2.mp4')];
  expect(offers).toEqual([
    { videoPath: parts[0], videoPaths: parts, hasMicAudio: true, cameraPath: at('camera-100400.mp4') },
    {
      videoPath: at('sck-200000.mp4'),
      hasMicAudio: false,
      cameraPath: at('camera-201000.mp4'),
      cameraStartOffsetSeconds: 0.3,
      cursorPath: expect.any(String),
    },
    { videoPath: at('recording-205000.webm'), hasMicAudio: false, cameraPath: at('camera-205000.webm') },
    { videoPath: at('sck-300000.mp4'), hasMicAudio: false },
  ]);
  const track = JSON.parse(readFileSync(offers[1]!.cursorPath!, 'utf8'));
  expect(track).toEqual({ positions: [{ x: 0, y: 1, timestamp: 16 }], screenWidth: 800, sliceMarkers: [] });
});

test('on a full disk, a recording waits with its cursor for a later start', async () => {
  write({ 'sck-1.mp4': silent, 'sck-1-cursor.jsonl': '{}\n[{"x":0,"y":1,"timestamp":16}]\n' });
  // Opens a file only to reach the prototype that file handles share, since Node doesn't export
  // their class.
  const handle = await open(at('sck-1.mp4'));
  const failure = new Error('ENOSPC: no space left on device, write');
  // Fails just one write, the one that saves the cursor track. The error is thrown on before the
  // offer is made and before the journal is deleted, so the second search finds both files and
  // succeeds.
  vi.spyOn(Object.getPrototypeOf(handle), 'writeFile').mockRejectedValueOnce(failure);
  await handle.close();
  await offerUnopenedRecordings();
  expect(offers).toEqual([]);
  await offerUnopenedRecordings();
  expect(offers).toEqual([{ videoPath: at('sck-1.mp4'), hasMicAudio: false, cursorPath: expect.any(String) }]);
});

test('what an editor holds and what is empty are not offered', async () => {
  write({ 'sck-1.mp4': silent, 'sck-2.mp4': '', 'voiceover-4.mp4': spoken });
  leasedPaths.add(at('sck-1.mp4'));
  await offerUnopenedRecordings();
  expect(offers).toEqual([]);
});

test('a recording that a power cut has ended before a long weekend is still there to be offered', async () => {
  write({ 'sck-1000.mp4': silent, 'camera-2000.mp4': silent, 'sck-90000.mp4': '', 'camera-99000.mp4': silent });
  // Sets the files' times to 1970, so that they look far older than a weekend.
  for (const name of readdirSync(folder)) utimesSync(at(name), 0, 0);
  await recordingsFolder.cleanupRecordingsDir();
  expect(readdirSync(folder)).toEqual(['camera-2000.mp4', 'sck-1000.mp4']);
  await offerUnopenedRecordings();
  expect(offers).toEqual([{ videoPath: at('sck-1000.mp4'), hasMicAudio: false, cameraPath: at('camera-2000.mp4') }]);
});

test('a recorder that still finishes its file is waited for', async () => {
  write({ 'sck-1.mp4': '' });
  const endWriting = protectFromCleanup(at('sck-1.mp4'));
  const search = offerUnopenedRecordings();
  // Waits a moment, in which the search would end if it didn't wait for the recorder.
  await Promise.race([search, new Promise((resolve) => setTimeout(resolve, 50))]);
  // The content must be there before the protection ends, because the search then goes on and
  // would skip an empty file.
  write({ 'sck-1.mp4': spoken });
  endWriting();
  await search;
  expect(offers).toEqual([{ videoPath: at('sck-1.mp4'), hasMicAudio: true }]);
});
