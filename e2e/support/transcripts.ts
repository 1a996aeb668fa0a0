/** Uses transcripts and voiceovers in the recording editor like a person, and checks the files that remain. */
import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { ElementQuery } from '../../stand-ins/desktop/remote/element-query';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { choosingPath } from './editor-projects';
import type { Lumarek, Machine } from './machine';

/** Time limit for speech recognition and exports on a busy machine. */
export const LONG_WORK_MS = 120_000;

export const button = (name: string) => ({ role: 'button', name });
export const menuItem = (name: string) => ({ role: 'menuitem', name });

export const speechFolder = (machine: Machine) =>
  path.join(machine.home, 'Library/Application Support/lumarek/parakeet');
export const listFolder = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);
export const listSoundFiles = (machine: Machine) =>
  listFolder(path.join(machine.unsavedWork, 'lumarek-media-assets')).filter((name) => name.endsWith('.wav'));

export const untilShown = (editor: RemoteWindow, query: ElementQuery) =>
  until(JSON.stringify(query), async () => (await editor.count(query)) || undefined, LONG_WORK_MS);

export async function showTranscriptPanel(editor: RemoteWindow): Promise<void> {
  await editor.click(button('Transcript'));
  await editor.waitFor({ css: 'section[aria-label=Transcript]' });
}

/** Returns the words in reading order. A filter such as "[data-played]" selects some of them. */
export const readWords = async (editor: RemoteWindow, filter = '') =>
  (await editor.evaluate(
    `[...document.querySelectorAll('[data-transcript-word-id]${filter}')].map((word) => word.textContent.trim())`,
  )) as string[];

export const untilWords = (editor: RemoteWindow, what: string, areRight: (words: string[]) => boolean, filter = '') =>
  until(
    what,
    async () => {
      const words = await readWords(editor, filter);
      if (areRight(words)) return words;
      throw new Error(`They are: ${words.join(' ')}`);
    },
    LONG_WORK_MS / 4,
  );

export const readPlayhead = async (editor: RemoteWindow) =>
  Number(await editor.evaluate(`document.querySelector('[aria-label=Playhead]').ariaValueNow`));

/** Exports in the smallest size and answers that the project shouldn't be saved. */
export async function exportSmallVideo(lumarek: Lumarek, editor: RemoteWindow, file: string): Promise<void> {
  await editor.click(button('Export settings'));
  await editor.click(button('720p'));
  await choosingPath(lumarek, file, () => editor.click(button('Export File')));
  await untilShown(editor, button('No thanks'));
  await editor.click(button('No thanks'));
  await editor.waitFor({ text: 'Exported successfully.' });
  await editor.press('Escape');
}
