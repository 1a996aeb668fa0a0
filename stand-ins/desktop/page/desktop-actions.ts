/*
 * Gathers the functions that can be called remotely into one object: a fixed list of the desktop's
 * own methods, the two functions of the input router, setters for sections of the state, and
 * folder helpers. `DesktopConnection.call` takes its names, arguments and answers from the type of
 * this object, so a changed signature here shows up at its callers when types are checked. Answers
 * travel as JSON, hence the picture in base64.
 */
import { writeSetting } from '../../tools/settings';
import { systemFolder } from '../../tools/system-state';
import type { Desktop } from '../desktop-state';
import { listFolder, makeFolder, usualFolders } from './chooser-files';
import type { InputRouter } from './input-router';

/** Methods of the desktop that its page and the tests can call remotely. */
const desktopMethods = [
  'activate',
  'answerDialog',
  'answerNextDialog',
  'clickMenuItem',
  'clickNotification',
  'closeNotification',
  'closeWindow',
  'dropFiles',
  'endFileDrag',
  'focusWindow',
  'inspectWindow',
  'minimizeWindow',
  'openFile',
  'openUrl',
  'patch',
  'pressShortcut',
  'quit',
  'setWindowBounds',
  'zoomWindow',
] as const;

type DesktopMethods = Pick<Desktop, (typeof desktopMethods)[number]>;

export function desktopActions(desktop: Desktop, input: InputRouter) {
  // Binding keeps `this` on the desktop after the methods are copied into another object.
  // `Object.fromEntries` forgets which name has which signature, so the cast to `DesktopMethods`
  // brings that back.
  const methods = Object.fromEntries(desktopMethods.map((name) => [name, desktop[name].bind(desktop)]));
  return {
    ...(methods as unknown as DesktopMethods),
    sendPointer: input.pointer,
    sendKey: input.key,
    /** Returns a PNG in base64. */
    takePicture: async (windowId: number) => Buffer.from(await desktop.takePicture(windowId)).toString('base64'),
    setClipboard: (content: Desktop['state']['clipboard']) => desktop.change('clipboard', content),
    setDisplays: (displays: Desktop['state']['displays']) => desktop.change('displays', displays),
    setShortcutsOfOthers: (accelerators: string[]) => desktop.change('shortcutsOfOthers', accelerators),
    refuseUnexpectedDialogs: (refuses: boolean) => {
      desktop.refusesUnexpectedDialogs = refuses;
    },
    turnOffScreenshotShortcuts: () => {
      const off = { enabled: false };
      writeSetting(systemFolder(), 'com.apple.symbolichotkeys', 'AppleSymbolicHotKeys', { 28: off, 30: off, 184: off });
    },
    listFolder,
    makeFolder,
    usualFolders,
  };
}

export type DesktopActions = ReturnType<typeof desktopActions>;
