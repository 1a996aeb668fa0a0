/*
 * Plays the shutter sound and the recording countdown tick on macOS, each if its preference is on.
 * Both go through a player that synthesizes a sound file in the user data folder, or reuses the
 * one there, and passes its path to `afplay`. If that file can't be written, the shutter falls
 * back to a system sound and the tick stays silent. Failures end as warnings, so a capture or
 * recording goes on without its sound.
 */
import { access, stat } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { runTool } from '../../programs/run-tool';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { synthesizeCaptureSound, synthesizeCountdownTickSound } from './synthesize-sound';

const PLAYER_LIMIT_MS = 5000;
const EMPTY_WAV_LENGTH = 44;
const SYSTEM_SOUNDS = '/System/Library/Components/CoreAudio.component/Contents/SharedSupport/SystemSounds/system';

/**
 * A missing or unreadable file and a folder count as unplayable. So does a file of 44 bytes, which
 * has room for a WAV header but no samples; the content itself isn't checked.
 */
async function isPlayable(filePath: string): Promise<boolean> {
  const facts = await stat(filePath).catch(() => null);
  return facts?.isFile() === true && facts.size > EMPTY_WAV_LENGTH;
}

/** Returns the path of a sound file, creating the file if it is missing. */
async function prepareSound(fileName: string, synthesize: () => Buffer): Promise<string> {
  const filePath = path.join(app.getPath('userData'), 'sounds', fileName);
  if (!(await isPlayable(filePath))) await writeFileAtomic(filePath, synthesize());
  return filePath;
}

/** Returns the shutter sound, or a system sound if no file can be written. */
async function prepareCaptureSound(): Promise<string> {
  try {
    // An existing file is reused under its name, so a changed synthesis is heard by existing users
    // only if the version in the name changes too.
    return await prepareSound('lumarek-shutter-v11.wav', synthesizeCaptureSound);
  } catch (error) {
    console.warn('[capture] sound synthesis unavailable; using system sound:', error);
    const screenshotSound = path.join(SYSTEM_SOUNDS, 'Screen Capture.aif');
    const isThere = await access(screenshotSound).then(
      () => true,
      () => false,
    );
    return isThere ? screenshotSound : path.join(SYSTEM_SOUNDS, 'Grab.aif');
  }
}

async function prepareRecordingSound(): Promise<string> {
  try {
    return await prepareSound('lumarek-record-countdown-v3.wav', synthesizeCountdownTickSound);
  } catch (error) {
    console.warn('[recording] sound synthesis unavailable:', error);
    throw error;
  }
}

/**
 * Returns a function that resolves once its sound has started. Each sound is prepared once per run, even if that fails.
 */
function createPlayer(logTag: string, name: string, prepare: () => Promise<string>): () => Promise<void> {
  let prepared: Promise<string> | undefined;
  return async () => {
    let filePath: string;
    try {
      // Keeps the promise and not the path, so calls that overlap share one preparation. A
      // rejected promise is kept as well: later calls warn again but don't retry.
      prepared ??= prepare();
      filePath = await prepared;
    } catch (error) {
      console.warn(`[${logTag}] failed to prepare ${name}:`, error);
      return;
    }
    // Isn't awaited, so the caller continues while the sound plays. The catch is needed because
    // nobody else would handle the rejection.
    runTool('afplay', [filePath], { timeoutMs: PLAYER_LIMIT_MS }).catch((error) =>
      console.warn(`[${logTag}] failed to play ${name}:`, error),
    );
  };
}

const playShutter = createPlayer('capture', 'capture sound', prepareCaptureSound);
const playTick = createPlayer('recording', 'sound', prepareRecordingSound);

/** Plays the shutter sound without making the screenshot wait. */
export function playCaptureSound(): void {
  if (isMac() && appState.preferences.playCaptureSoundEffect) void playShutter();
}

async function playRecordingSound(): Promise<void> {
  if (isMac() && appState.preferences.playRecordingCountdownTicks) await playTick();
}

export function registerRecordingSound(): void {
  registerIpc('recording:play-sound', playRecordingSound);
}
