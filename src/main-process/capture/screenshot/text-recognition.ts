/*
 * Answers two requests from pages: to find the text in a PNG by running a helper program, and to
 * let the user choose a PNG for that. A chosen picture comes back as a path that has passed the
 * same read check that recognition applies. Errors thrown along the way are turned into results
 * with `ok: false`, so that the page gets a message to show.
 */
import path from 'node:path';
import { dialog, type WebContents } from 'electron';
import type { ActionResult, DialogResult } from '#contracts/base/action-result';
import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import { platform } from '../../platform';
import { runHelper } from '../../programs/helper-programs';
import { assertManagedPngReadPath, copyIntoManagedTempIfNeeded } from '../../shell/files/readable-files';
import { assertAbsolutePath } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { showInFront } from '../../shell/windows/show-in-front';

const TIME_LIMIT_MS = 30_000;
const LABEL = 'pngPath';

/**
 * `as const` keeps `ok` as the literal `false`, by which the result types tell failure from
 * success.
 */
const refuse = (error: unknown) => ({ ok: false as const, error: messageOf(error) });

function isTextRegion(value: unknown): value is OcrTextRegion {
  if (!isJsonObject(value) || typeof value.text !== 'string' || !isJsonObject(value.bounds)) return false;
  const { x, y, width, height } = value.bounds;
  // `Number.isFinite` converts nothing, so a missing coordinate or a string such as "1" fails.
  // `line` may be absent, but if present it must be a number too.
  return [x, y, width, height].every(Number.isFinite) && (value.line === undefined || Number.isFinite(value.line));
}

async function findText(filePath: string): Promise<OcrTextRegion[]> {
  // Handled apart from the parsing below, so that a failed or timed-out helper keeps its own error
  // message.
  const { stdout } = await runHelper('lumarek-ocr-helper', [filePath], { timeoutMs: TIME_LIMIT_MS }).catch((error) => {
    console.error('[ocr] helper failed:', error);
    throw error;
  });
  try {
    // Malformed entries are dropped one by one and the rest is kept. Output that is valid JSON but
    // no list throws here too, since it has no `filter`.
    return JSON.parse(stdout).filter(isTextRegion);
  } catch {
    console.error('[ocr] JSON parse failed, stdout:', stdout);
    throw new Error('Failed to parse OCR results.');
  }
}

/** Recognises the text in a picture that pages may read. */
async function recognizeText(pngPath: unknown): Promise<ActionResult<{ regions: OcrTextRegion[] }>> {
  if (!['darwin', 'win32'].includes(platform())) {
    return refuse('Text recognition is not supported on this platform.');
  }
  try {
    // The path comes from a page, so it is checked before the helper gets it. Awaiting inside the
    // `try` turns a rejection into a refusal.
    return { ok: true, regions: await findText(await assertManagedPngReadPath(pngPath, LABEL)) };
  } catch (error) {
    return refuse(error);
  }
}

/** Lets the user choose a picture and allows pages to read it. */
async function selectOcrImage(sender: WebContents): Promise<DialogResult<{ path: string }>> {
  const { canceled, filePaths } = await showInFront(
    () => dialog.showOpenDialog({ properties: ['openFile'], filters: [{ name: 'PNG Images', extensions: ['png'] }] }),
    sender,
  );
  const [chosen] = filePaths;
  if (canceled || chosen === undefined) return { ok: false, cancelled: true };
  try {
    const filePath = assertAbsolutePath(chosen, LABEL);
    // Checks only the name, and does so before the file might be copied.
    if (path.extname(filePath).toLowerCase() !== '.png') return refuse('Selected file must be a PNG image.');
    const readablePath = await copyIntoManagedTempIfNeeded(filePath, LABEL, 'png');
    // Checks the path that the page will get, which differs from the chosen one if the file was
    // copied.
    return { ok: true, path: await assertManagedPngReadPath(readablePath, LABEL) };
  } catch (error) {
    return refuse(error);
  }
}

export function registerTextRecognition(): void {
  registerIpc('capture:recognize-text', (_event, pngPath) => recognizeText(pngPath));
  registerIpc('capture:select-ocr-image', ({ sender }) => selectOcrImage(sender));
}
