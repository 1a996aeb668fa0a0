/*
 * Checks how sounds are synthesized, stored and played. A script takes the place of the system's
 * player and writes its arguments to a file, so the tests see which sound file was played and how
 * often. The modules are loaded anew for each test, and the tests reach the shutter sound by a
 * direct call and the countdown tick through IPC.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { synthesizeCaptureSound, synthesizeCountdownTickSound } from './synthesize-sound';

let folder: string;
let playCaptureSound: typeof import('./capture-sound').playCaptureSound;
let appState: typeof import('../../app-state').appState;
/** Plays the countdown tick through the channel that a page uses. */
let playTick: () => Promise<unknown>;

beforeEach(async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = temporaryFolder();
  provideTool(folder, 'afplay', `echo "$*" >> '${folder}/played'`);
  // Reloads the module for each test, because it prepares each sound only once.
  vi.resetModules();
  // These imports must follow the reset. A module imported at the top of the file would be another
  // instance, and changes to its preferences wouldn't reach the sound module.
  const { app, BrowserWindow, ipcMain } = await import('../../testing/electron-double');
  app.setPath('userData', folder);
  const sounds = await import('./capture-sound');
  ({ playCaptureSound } = sounds);
  ({ appState } = await import('../../app-state'));
  appState.preferences = createDefaultAppPreferences(false);
  const page = new BrowserWindow();
  (await import('../../shell/ipc/trusted-senders')).markTrustedWindow(page as never, 'app');
  sounds.registerRecordingSound();
  playTick = () => ipcMain.request(page.webContents, 'recording:play-sound');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const shutter = () => path.join(folder, 'sounds', 'lumarek-shutter-v11.wav');
/**
 * The file doesn't exist before the first sound is played. Reading it throws until then, and
 * waitFor tries again.
 */
const untilPlayed = (times: number) =>
  vi.waitFor(() =>
    expect(readFileSync(`${folder}/played`, 'utf8').trim().split('\n')).toEqual(Array(times).fill(shutter())),
  );

// The peaks are small parts of the 16-bit maximum of 32,767: 1638 is about 5 percent, and 573 is
// less than 2 percent.
test.each([
  ['shutter', synthesizeCaptureSound, 1638, 8160],
  ['tick', synthesizeCountdownTickSound, 573, 2784],
] as const)('the %s is short and quiet, the same in both ears and at every time', (_name, synthesize, peak, frames) => {
  const wav = synthesize();
  expect(wav.equals(synthesize())).toBe(true);
  // The samples follow a header of 44 bytes and take two bytes each. The two channels alternate,
  // so even positions belong to one ear and odd positions to the other.
  const samples = new Int16Array(wav.buffer, wav.byteOffset + 44, (wav.length - 44) / 2);
  const [left, right] = [0, 1].map((ear) => [...samples].filter((_, index) => index % 2 === ear));
  expect(left).toEqual(right);
  expect(Math.max(...left!.map(Math.abs))).toBe(peak);
  expect(left!.length).toBeLessThanOrEqual(frames);
  // A sound that stopped far from zero would end with a click.
  expect(Math.abs(left!.at(-1)!)).toBeLessThanOrEqual(1);
  // The size at byte 4 leaves out the first 8 bytes of the file, and the one at byte 40 counts
  // only the samples.
  expect([wav.readUInt32LE(4), wav.readUInt32LE(40)]).toEqual([wav.length - 8, wav.length - 44]);
});

test('a sound is made once, and used as it is from then on', async () => {
  playCaptureSound();
  playCaptureSound();
  await untilPlayed(2);
  expect(readFileSync(shutter()).equals(synthesizeCaptureSound())).toBe(true);
});

// 44 bytes are a header alone, so 45 is the shortest file that counts as having a sound.
test.each([
  ['a file without a sound in it is made again', 44, false],
  ['any other file is played as it is', 45, true],
])('%s', async (_fact, length, isKept) => {
  mkdirSync(path.dirname(shutter()));
  writeFileSync(shutter(), Buffer.alloc(length));
  playCaptureSound();
  await untilPlayed(1);
  expect(statSync(shutter()).size === length).toBe(isKept);
});

test('each sound is heard only while the user wants it', async () => {
  Object.assign(appState.preferences, { playCaptureSoundEffect: false, playRecordingCountdownTicks: false });
  playCaptureSound();
  await playTick();
  // The missing folder shows that a sound that is turned off isn't even prepared.
  expect(existsSync(path.join(folder, 'sounds'))).toBe(false);
  appState.preferences.playRecordingCountdownTicks = true;
  await playTick();
  const tick = path.join(folder, 'sounds', 'lumarek-record-countdown-v3.wav');
  await vi.waitFor(() => expect(readFileSync(`${folder}/played`, 'utf8')).toBe(`${tick}\n`));
});

test('a tick that can’t be kept is tried once, and the countdown goes on without it', async () => {
  // A file with the folder's name makes it impossible to create the folder.
  writeFileSync(path.join(folder, 'sounds'), 'in the way');
  await playTick();
  await playTick();
  // Both ticks report that there is no sound, but the synthesis fails only once, because its
  // result is kept.
  expect(vi.mocked(console.warn).mock.calls.map(([line]) => line)).toEqual([
    '[recording] sound synthesis unavailable:',
    ...Array(2).fill('[recording] failed to prepare sound:'),
  ]);
});

test('where the sound can’t be kept, the system’s own is played', async () => {
  writeFileSync(path.join(folder, 'sounds'), 'in the way');
  playCaptureSound();
  await vi.waitFor(() =>
    expect(readFileSync(`${folder}/played`, 'utf8')).toMatch(/SystemSounds\/system\/Grab\.aif\n$/),
  );
});
