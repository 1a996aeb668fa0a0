/*
 * Shows an icon in the macOS menu bar whose menu starts captures, opens windows and offers to
 * continue an interrupted editor. One variable holds the icon and also tells whether there is one.
 * Creation ends with the same refresh that later updates use, and a refresh replaces the whole
 * menu instead of changing single items.
 */
import path from 'node:path';
import { app, Menu, type MenuItemConstructorOptions, nativeImage, Tray } from 'electron';
import type { DockShortcutCommand } from '#contracts/capture/dock';
import { isMac } from '../../platform';
import { services } from '../../services';
import { getPageFolder } from '../files/app-protocol';

/**
 * Keeps the icon referenced while it is shown, because a tray icon disappears once its object is
 * garbage-collected.
 */
let statusTray: Tray | null = null;

const separator: MenuItemConstructorOptions = { type: 'separator' };

const dockCommand = (label: string, command: DockShortcutCommand): MenuItemConstructorOptions => ({
  label,
  click: () => services.captureDock.sendDockShortcutCommand(command),
});

/**
 * Takes the recoverable session as it is now, and a click continues that one, so the menu needs a
 * refresh whenever this session changes.
 */
function buildStatusMenu(): Menu {
  const recoverable = services.editorRecovery.getLatestSummary();
  const continueEditing: MenuItemConstructorOptions[] = recoverable
    ? [
        {
          label: 'Continue Editing',
          click: () => void services.editorWindows.continueRecoverySession(recoverable.sessionId),
        },
        separator,
      ]
    : [];
  return Menu.buildFromTemplate([
    ...continueEditing,
    dockCommand('Open dock', 'open-picker-dock'),
    separator,
    dockCommand('Record display', 'record-display'),
    dockCommand('Record window', 'record-window'),
    dockCommand('Record area', 'record-area-select'),
    separator,
    dockCommand('Capture display', 'capture-display'),
    dockCommand('Capture window', 'capture-window'),
    dockCommand('Capture area', 'capture-area-select'),
    separator,
    dockCommand('Open project', 'open-project'),
    separator,
    { label: 'Dashboard', click: () => services.libraryWindow.createLibraryWindow() },
    separator,
    dockCommand('Settings', 'open-settings'),
    dockCommand('Account', 'open-account'),
    separator,
    { label: 'Quit app', role: 'quit' },
  ]);
}

function createStatusMenuIcon() {
  const iconPath = path.join(getPageFolder(), 'lumarek-logoTemplate.png');
  const icon = nativeImage.createFromPath(iconPath);
  // Electron returns an empty image for a file that is missing or can't be decoded, and the icon
  // would then be invisible.
  if (icon.isEmpty()) throw new Error(`Unable to load the Lumarek menu bar icon at ${iconPath}`);
  icon.setTemplateImage(true);
  return icon;
}

/** Creates the status icon if necessary, and updates its menu. */
export function createStatusMenu(): void {
  if (!isMac()) return;
  if (!statusTray) {
    statusTray = new Tray(createStatusMenuIcon());
    statusTray.setToolTip(app.name);
  }
  refreshStatusMenu();
}

/** Updates the menu of an existing icon. The preferences and the sign-in decide whether there is one. */
export function refreshStatusMenu(): void {
  statusTray?.setContextMenu(buildStatusMenu());
}

/**
 * Clearing the variable makes a later refresh do nothing, and lets a later `createStatusMenu`
 * create a new icon.
 */
export function removeStatusMenu(): void {
  statusTray?.destroy();
  statusTray = null;
}
