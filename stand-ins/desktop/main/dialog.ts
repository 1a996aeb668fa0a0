/*
 * Turns calls of Electron's dialog functions into records for `desktop.ask`, and its answers back
 * into Electron's results. The asynchronous functions first separate an optional parent window
 * from the options, then fill in defaults, then wait for the answer. An answer that lacks what a
 * dialog needs counts as cancelling: no paths for a file dialog, the cancel button for a message.
 */
import { existsSync, statSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type {
  Dialog,
  MessageBoxOptions,
  MessageBoxReturnValue,
  OpenDialogOptions,
  OpenDialogReturnValue,
  SaveDialogOptions,
  SaveDialogReturnValue,
} from 'electron';
import type { DialogAnswer } from '../desktop-records';
import { desktop } from '../desktop-state';
import { showErrorBox } from './error-boxes';
import { BrowserWindow } from './windows/browser-window';

/** Splits the arguments of a dialog function, whose first one may be a parent window. */
function splitArguments<Options>(args: unknown[]): { windowId: number | null; options: Options } {
  const [first, second] = args;
  if (first instanceof BrowserWindow) return { windowId: first.id, options: (second ?? {}) as Options };
  // Options also count in second place when the first argument is null or undefined instead of a
  // window.
  return { windowId: null, options: (second ?? first ?? {}) as Options };
}

const base = (windowId: number | null, title = '') => ({ id: desktop.nextId(), windowId, title });
const pathsOf = (answer: DialogAnswer) => ('paths' in answer ? answer.paths : []);

/** Options that open and save dialogs share. */
const fileDialogBase = (windowId: number | null, options: OpenDialogOptions | SaveDialogOptions) => ({
  ...base(windowId, options.title),
  defaultPath: options.defaultPath ?? '',
  buttonLabel: options.buttonLabel ?? '',
  filters: (options.filters ?? []).map(({ name, extensions }) => ({ name, extensions: [...extensions] })),
});

/** The path that a save panel proposes. As on macOS, an existing folder is opened, and a project is a folder. */
function placeToSave({ defaultPath = '', filters = [] }: SaveDialogOptions): string {
  // An absolute path stays as it is, a bare name lands in the home folder, and an empty path means
  // the home folder itself, which then leads to "Untitled" inside it.
  const place = path.resolve(os.homedir(), defaultPath);
  const [extension] = filters[0]?.extensions ?? [];
  const isFolder = statSync(place, { throwIfNoEntry: false })?.isDirectory();
  // For an existing folder Walk.lumarek and a filter with the extension "lumarek", this gives
  // Walk.lumarek/Untitled.lumarek.
  return isFolder ? path.join(place, extension ? `Untitled.${extension}` : 'Untitled') : place;
}

/** Folder in which an open panel begins by default. */
function usualPlaceToOpen(): string {
  const downloads = path.join(os.homedir(), 'Downloads');
  return existsSync(downloads) ? downloads : os.homedir();
}

/** Index of the button that cancels: the given one, or the first one named "Cancel" or "No", or 0. */
function cancelButtonOf({ cancelId, buttons = [] }: MessageBoxOptions): number {
  // Compared with undefined, so that an explicit 0 counts as given.
  if (cancelId !== undefined) return cancelId;
  // `findIndex` gives -1 when no label matches, which the maximum turns into 0.
  return Math.max(
    0,
    buttons.findIndex((label) => /^(cancel|no)$/i.test(label)),
  );
}

export const dialog = {
  showErrorBox,

  async showMessageBox(...args: unknown[]): Promise<MessageBoxReturnValue> {
    const { windowId, options } = splitArguments<MessageBoxOptions>(args);
    // An empty list is treated like a missing one, so there is at least one button to answer with.
    const buttons = options.buttons?.length ? [...options.buttons] : ['OK'];
    const answer = await desktop.ask({
      kind: 'message',
      ...base(windowId, options.title),
      type: options.type ?? 'none',
      message: options.message,
      detail: options.detail ?? '',
      buttons,
      defaultButton: options.defaultId ?? 0,
      cancelButton: cancelButtonOf(options),
      checkboxLabel: options.checkboxLabel ?? null,
      isChecked: options.checkboxChecked ?? false,
    });
    const response = 'button' in answer ? answer.button : cancelButtonOf(options);
    // Checks the index against the array: with two buttons, 0 and 1 pass and 2 throws. This also
    // covers a `cancelId` out of range.
    if (!(response in buttons)) throw new Error(`The dialog "${options.message}" has no button ${response}.`);
    // An answer that leaves the checkbox out keeps its initial state; a dialog ended without a
    // button reports false.
    const checkboxChecked = 'button' in answer ? (answer.isChecked ?? options.checkboxChecked ?? false) : false;
    return { response, checkboxChecked };
  },

  async showOpenDialog(...args: unknown[]): Promise<OpenDialogReturnValue> {
    const { windowId, options } = splitArguments<OpenDialogOptions>(args);
    const properties = options.properties ?? ['openFile'];
    // The usual folder comes first in the object, so a `defaultPath` in the options overrides it.
    // Files can be picked unless only folders were asked for.
    const answer = await desktop.ask({
      ...fileDialogBase(windowId, { defaultPath: usualPlaceToOpen(), ...options }),
      kind: 'open',
      picksFiles: properties.includes('openFile') || !properties.includes('openDirectory'),
      picksFolders: properties.includes('openDirectory'),
      picksMany: properties.includes('multiSelections'),
      showsHiddenFiles: properties.includes('showHiddenFiles'),
    });
    const filePaths = pathsOf(answer);
    return { canceled: filePaths.length === 0, filePaths };
  },

  async showSaveDialog(...args: unknown[]): Promise<SaveDialogReturnValue> {
    const { windowId, options } = splitArguments<SaveDialogOptions>(args);
    const defaultPath = placeToSave(options);
    // `defaultPath` has to follow the spread, which contains the unresolved path from the options.
    const answer = await desktop.ask({ ...fileDialogBase(windowId, options), kind: 'save', defaultPath });
    const [filePath = ''] = pathsOf(answer);
    return { canceled: filePath === '', filePath };
  },
} satisfies Pick<Dialog, 'showErrorBox' | 'showMessageBox' | 'showOpenDialog' | 'showSaveDialog'>;
