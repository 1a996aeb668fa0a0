/** What the desktop holds, as plain data: everything here survives JSON. Positions are global points. */

import type { FileFilter } from '#contracts/application/file-dialogs';
import type { Point, Rectangle } from '#contracts/base/geometry';

export type { FileFilter, Point, Rectangle };

export interface DesktopDisplay {
  id: number;
  label: string;
  bounds: Rectangle;
  /** The bounds without the menu bar and the Dock. */
  workArea: Rectangle;
  scaleFactor: number;
  refreshRateHz: number;
  isInternal: boolean;
}

export interface DesktopWindow {
  id: number;
  title: string;
  bounds: Rectangle;
  /** Windows of a higher level lie above all of a lower one. */
  level: number;
  isShown: boolean;
  isMinimized: boolean;
  opacity: number;
  /** The CSS colour that it has until its page is painted. */
  color: string;
  hasShadow: boolean;
  /** False for a click-through window: the pointer reaches what lies under it. */
  takesMouse: boolean;
  /** A click-through window that still hears of pointer moves over it. */
  forwardsMoves: boolean;
  isFocusable: boolean;
  isFocused: boolean;
  /** Also lies above another application's full screen, and leaves the application inactive when it takes the focus. */
  isPanel: boolean;
  /** Left out of every capture of the screen. */
  isProtected: boolean;
  /** Where the close, minimise and zoom buttons lie in the window; null for a window without a frame. */
  buttonsAt: Point | null;
  /** A person can pull its edges. */
  isResizable: boolean;
  parentId: number | null;
  /** The CSS cursor that the page shows under the pointer. */
  cursor: string;
}

export interface DesktopMenuItem {
  /** Never given twice in one run. */
  id: number;
  type: 'normal' | 'separator' | 'submenu' | 'checkbox';
  label: string;
  /** Such as "CmdOrCtrl+Shift+L". */
  accelerator: string | null;
  isEnabled: boolean;
  isChecked: boolean;
  /** The system adds the open windows to its submenu. */
  listsWindows: boolean;
  submenu: DesktopMenuItem[];
}

export interface DesktopTray {
  id: number;
  toolTip: string;
  /** PNG as a data URL. */
  image: string;
  /** Drawn in the menu bar's own colour. */
  isTemplateImage: boolean;
  menu: DesktopMenuItem[];
}

interface DialogBase {
  id: number;
  /** The window that it belongs to and blocks. */
  windowId: number | null;
  title: string;
}

export interface MessageDialog extends DialogBase {
  kind: 'message';
  type: 'none' | 'info' | 'error' | 'question' | 'warning';
  message: string;
  detail: string;
  buttons: string[];
  defaultButton: number;
  /** The button that Escape stands for. */
  cancelButton: number;
  checkboxLabel: string | null;
  isChecked: boolean;
  /** Asked by the system itself: nothing lies above it, and it takes clicks at any time. */
  isFromSystem?: true;
}

export interface OpenDialog extends DialogBase {
  kind: 'open';
  defaultPath: string;
  buttonLabel: string;
  filters: FileFilter[];
  picksFiles: boolean;
  picksFolders: boolean;
  picksMany: boolean;
  showsHiddenFiles: boolean;
}

export interface SaveDialog extends DialogBase {
  kind: 'save';
  defaultPath: string;
  buttonLabel: string;
  filters: FileFilter[];
}

/** `prompt()`, `confirm()` and `alert()` of a page; the page stands still until it is answered. */
export interface PageDialog extends DialogBase {
  kind: 'page';
  type: 'alert' | 'confirm' | 'prompt';
  message: string;
  defaultText: string;
}

export type DesktopDialog = MessageDialog | OpenDialog | SaveDialog | PageDialog;

export type DialogAnswer =
  | { button: number; isChecked?: boolean }
  /** Paths of an open or save dialog; none means that it was cancelled. */
  | { paths: string[] }
  | { accepted: boolean; text?: string };

export interface DesktopNotification {
  id: number;
  title: string;
  subtitle: string;
  body: string;
  isSilent: boolean;
  actions: string[];
}

export interface ClipboardContent {
  text?: string;
  /** PNG in base64. */
  image?: string;
  /** Absolute paths of copied files. */
  files?: string[];
}

type MediaAccess = 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown';

export interface DesktopPermissions {
  microphone: MediaAccess;
  camera: MediaAccess;
  screen: MediaAccess;
  /** What the running application goes on hearing about the screen until it starts anew; null for the same. */
  staleScreen: MediaAccess | null;
  accessibility: boolean;
  notifications: boolean;
  /** The answer when the system asks for one of these; null asks the person in a dialog. */
  grantsWhenAsked: boolean | null;
}

export interface DesktopPower {
  thermalState: 'unknown' | 'nominal' | 'fair' | 'serious' | 'critical';
  /** Processor speed in percent. */
  speedLimit: number;
  isOnBattery: boolean;
  isScreenLocked: boolean;
  /** The application keeps the display awake. */
  keepsDisplayAwake: boolean;
}

interface DesktopApplication {
  name: string;
  isActive: boolean;
  /** Another application fills the screen. */
  isBehindFullScreen: boolean;
  /** Null on a system without a Dock. */
  hasDockIcon: boolean | null;
  opensAtLogin: boolean;
}

/** A file that a page drags out of its window. */
export interface FileDrag {
  windowId: number;
  paths: string[];
  /** PNG as a data URL. */
  icon: string;
}

/** Every section is replaced as a whole when something in it changes, never written into. */
export interface DesktopState {
  application: DesktopApplication;
  displays: readonly DesktopDisplay[];
  pointer: Point;
  /** The lowest first. */
  windows: readonly DesktopWindow[];
  applicationMenu: readonly DesktopMenuItem[];
  trays: readonly DesktopTray[];
  /** Those that wait for an answer, the oldest first. */
  dialogs: readonly DesktopDialog[];
  notifications: readonly DesktopNotification[];
  clipboard: ClipboardContent;
  /** Accelerators of the global shortcuts. */
  shortcuts: readonly string[];
  /** Accelerators that other applications hold: registering one of them fails. */
  shortcutsOfOthers: readonly string[];
  /** Addresses given to the system to open, the oldest first. */
  openedAddresses: readonly string[];
  /** Files shown in the system's file manager, the oldest first. */
  revealedFiles: readonly string[];
  fileDrag: FileDrag | null;
  permissions: DesktopPermissions;
  power: DesktopPower;
}

export interface Modifiers {
  shift?: boolean;
  control?: boolean;
  alt?: boolean;
  meta?: boolean;
}

/** Positions are global points. */
export interface PointerInput extends Point {
  type: 'move' | 'down' | 'up' | 'wheel';
  /** Of "down" and "up". */
  button?: 'left' | 'middle' | 'right';
  /** All buttons held after this event, as in a page's `MouseEvent.buttons`. */
  buttons?: number;
  clickCount?: number;
  /** Of "wheel", in page pixels. */
  deltaX?: number;
  deltaY?: number;
  modifiers?: Modifiers;
}

/** `key` and `code` as in a page's `KeyboardEvent`. */
export interface KeyInput {
  type: 'down' | 'up';
  key: string;
  code: string;
  isRepeat?: boolean;
  modifiers?: Modifiers;
}

/** What a window shows, in device pixels: a PNG file, or a JPEG file while an opaque window changes. */
export interface WindowPicture {
  windowId: number;
  file: Uint8Array;
}

/** Of what the loudspeaker plays. */
export const SOUND_SAMPLE_RATE = 48_000;
