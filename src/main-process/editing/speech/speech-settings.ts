/*
 * Tells where the speech model is kept and which archive it is downloaded from. An archive given
 * in the environment takes precedence over the one in the build settings, and the result can be
 * null if neither describes one.
 */
import path from 'node:path';
import { app } from 'electron';
import * as v from 'valibot';
import { readBuildSettings } from '../../build-settings';
import { readEnvironmentSetting } from '../../environment-setting';
import { MODEL_NAME } from './model-files';
import type { ModelArchive } from './worker-protocol';

const PUBLISHED_URL = `https://github.com/k2-fsa/sherpa-onnx/releases/download/asr-models/${MODEL_NAME}.tar.bz2`;

/**
 * Only the address has a default. Size and hash must be present, since they describe one
 * particular archive.
 */
const builtInArchive = v.object({
  url: v.optional(v.pipe(v.string(), v.startsWith('https://')), PUBLISHED_URL),
  bytes: v.pipe(v.number(), v.integer(), v.minValue(1)),
  sha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/i)),
});

/**
 * Returns the folder of the speech model. It is outside the user-data folder, so that development and installed builds
 * share one download.
 */
export const getSpeechFolder = (): string =>
  path.join(app.getPath('home'), 'Library', 'Application Support', 'lumarek', 'parakeet');

export function readModelArchive(): ModelArchive | null {
  const local = readEnvironmentSetting('LUMAREK_SPEECH_MODEL');
  if (local) return JSON.parse(local);
  // `safeParse` reports a mismatch instead of throwing, so build settings without a valid size and
  // hash give null.
  const { success, output } = v.safeParse(builtInArchive, readBuildSettings('speech-runtime-config.json'));
  return success ? output : null;
}
