/** The desktop's state as plain data that survives JSON. Positions are global points. */

import type { FileFilter } from '#contracts/application/file-dialogs';
import type { Point, Rectangle } from '#contracts/base/geometry';

export type { FileFilter, Point, Rectangle };

export interface DesktopDisplay {
  id: number;
  label: string;
  bounds: Rectangle;
  /** Area of the display without the menu bar and the Dock. */
  workArea: Rectangle;
  scaleFactor: number;
  refreshRateHz: number;
  isInternal: boolean;
}

export interface DesktopWindow {
  id: number;
  title: string;
  bounds: Rectangle;
  /** Stacking level: a window is above all windows of lower levels. */
  level: number;
  isShown: boolean;
  isMinimized: boolean;
  opacity: number;
  /** The CSS background colour until the page is painted. */
  color: string;
  hasShadow: boolean;
  /** False for a click-through window: the pointer reaches what lies under it. */
  takesMouse: boolean;
  /** True for a click-through window whose page still gets pointer moves. */
  forwardsMoves: boolean;
  isFocusable: boolean;
  isFocused: boolean;
  /**
   * True for a panel: it also lies above another application's full screen, and can take the focus without activating
   * its application.
   */
  isPanel: boolean;
  /** True if captures of the screen leave this window out. */
  isProtected: boolean;
  /** Position of the close, minimise and zoom buttons in the window. Null for a window without a frame. */
  buttonsAt: Point | null;
  /** True if a person can drag the window's edges. */
  isResizable: boolean;
  parentId: number | null;
  /** The CSS cursor that the page shows at the pointer's position. */
  cursor: string;
}

export interface DesktopMenuItem {
  /** Unique within one run. */
  id: number;
  type: 'normal' | 'separator' | 'submenu' | 'checkbox';
  label: string;
  /** The shortcut, such as "CmdOrCtrl+Shift+L". */
  accelerator: string | null;
  isEnabled: boolean;
  isChecked: boolean;
  /** True if the system lists the open windows in this submenu. */
  listsWindows: boolean;
  submenu: DesktopMenuItem[];
}

export interface DesktopTray {
  id: number;
  toolTip: string;
  /** The icon as a PNG data URL. */
  image: string;
  /** True if the icon is drawn in the menu bar's text colour. */
  isTemplateImage: boolean;
  menu: DesktopMenuItem[];
}

interface DialogBase {
  id: number;
  /** The window that the dialog belongs to and blocks. */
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
  /** Index of the button that Escape presses. */
  cancelButton: number;
  checkboxLabel: string | null;
  isChecked: boolean;
  /** True if the system itself asks. Such a dialog lies above everything and always takes clicks. */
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

/** `prompt()`, `confirm()` or `alert()` of a page. The page's scripts stop until the answer. */
export interface PageDialog extends DialogBase {
  kind: 'page';
  type: 'alert' | 'confirm' | 'prompt';
  message: string;
  defaultText: string;
}

export type DesktopDialog = MessageDialog | OpenDialog | SaveDialog | PageDialog;

export type DialogAnswer =
  | { button: number; isChecked?: boolean }
  /** The paths chosen in an open or save dialog; empty if it was cancelled. */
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
  /** A PNG picture in base64. */
  image?: string;
  /** Absolute paths of copied files. */
  files?: string[];
}

type MediaAccess = 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown';

export interface DesktopPermissions {
  microphone: MediaAccess;
  camera: MediaAccess;
  screen: MediaAccess;
  /**
   * The screen permission that the running application still sees after a change, as on macOS until a restart. Null if
   * there was no change.
   */
  staleScreen: MediaAccess | null;
  accessibility: boolean;
  notifications: boolean;
  /** The answer when the system asks for a permission. With null, a dialog asks the person. */
  grantsWhenAsked: boolean | null;
}

export interface DesktopPower {
  thermalState: 'unknown' | 'nominal' | 'fair' | 'serious' | 'critical';
  /** The processor's speed limit in percent. */
  speedLimit: number;
  isOnBattery: boolean;
  isScreenLocked: boolean;
  /** Types of the blockers with which the application keeps the display or the system awake. */
  saveBlockers: string[];
}

interface DesktopApplication {
  name: string;
  isActive: boolean;
  /** True while another application is in full screen. */
  isBehindFullScreen: boolean;
  /** Whether the application has a Dock icon; null on a system without a Dock. */
  hasDockIcon: boolean | null;
  opensAtLogin: boolean;
}

/** A file that a page drags out of its window. */
export interface FileDrag {
  windowId: number;
  paths: string[];
  /** The drag's icon as a PNG data URL. */
  icon: string;
}

/** Everything that is on the desktop. Sections are immutable: a change replaces the whole section. */
export interface DesktopState {
  application: DesktopApplication;
  displays: readonly DesktopDisplay[];
  pointer: Point;
  /** All windows, the lowest first. */
  windows: readonly DesktopWindow[];
  applicationMenu: readonly DesktopMenuItem[];
  trays: readonly DesktopTray[];
  /** Open dialogs, the oldest first. */
  dialogs: readonly DesktopDialog[];
  notifications: readonly DesktopNotification[];
  clipboard: ClipboardContent;
  /** Accelerators of the application's global shortcuts. */
  shortcuts: readonly string[];
  /** Accelerators that other applications hold: registering one of them fails. */
  shortcutsOfOthers: readonly string[];
  /** Addresses given to the system to open, the oldest first. */
  openedAddresses: readonly string[];
  /** Paths that were shown in the file manager, the oldest first. */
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

/** Mouse input at a global position in points. */
export interface PointerInput extends Point {
  type: 'move' | 'down' | 'up' | 'wheel';
  /** The button that was pressed or released. */
  button?: 'left' | 'middle' | 'right';
  /** Bit mask of the buttons that are held after this event, as in `MouseEvent.buttons`. */
  buttons?: number;
  clickCount?: number;
  /** Scrolled distance in CSS pixels, for "wheel". */
  deltaX?: number;
  deltaY?: number;
  modifiers?: Modifiers;
}

/** Keyboard input; `key` and `code` are those of `KeyboardEvent`. */
export interface KeyInput {
  type: 'down' | 'up';
  key: string;
  code: string;
  isRepeat?: boolean;
  modifiers?: Modifiers;
}

/** A window's picture in device pixels: a PNG file, or a JPEG file while an opaque window changes. */
export interface WindowPicture {
  windowId: number;
  file: Uint8Array;
}

/** Sample rate of the loudspeaker's sound in hertz. */
export const SOUND_SAMPLE_RATE = 48_000;
