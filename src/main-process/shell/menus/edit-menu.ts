import { BrowserWindow, Menu, type MenuItemConstructorOptions } from 'electron';
import { isMac } from '../../platform';
import { services } from '../../services';
import { sendToPage } from '../ipc/register-ipc';

const separator: MenuItemConstructorOptions = { type: 'separator' };

/**
 * Creates a menu item for an editing command. The platform's own items only work in text fields, but editors have more
 * to undo and delete.
 */
const editItem = (
  command: 'undo' | 'redo' | 'delete',
  item: MenuItemConstructorOptions,
): MenuItemConstructorOptions => ({
  ...item,
  click() {
    const window = BrowserWindow.getFocusedWindow();
    if (window && services.editorWindows.isEditorWindow(window))
      sendToPage(window.webContents, 'editor:edit-command', command);
    else if (window) window.webContents[command]();
    // Passes the command to the system if no window has the focus, because a file dialog may have it, whose name field
    // then handles the command.
    else if (isMac()) Menu.sendActionToFirstResponder(`${command}:`);
  },
});

/** Builds the Edit menu from standard items and those that editors handle themselves. */
export const buildEditMenu = (): MenuItemConstructorOptions => ({
  role: 'editMenu',
  submenu: [
    editItem('undo', { label: 'Undo', accelerator: 'CmdOrCtrl+Z' }),
    editItem('redo', { label: 'Redo', accelerator: 'Shift+CmdOrCtrl+Z' }),
    separator,
    { role: 'cut' },
    { role: 'copy' },
    { role: 'paste' },
    { role: 'pasteAndMatchStyle' },
    editItem('delete', { label: 'Delete' }),
    { role: 'selectAll' },
    separator,
    {
      label: 'Substitutions',
      submenu: [
        { role: 'showSubstitutions' },
        separator,
        { role: 'toggleSmartQuotes' },
        { role: 'toggleSmartDashes' },
        { role: 'toggleTextReplacement' },
      ],
    },
    { label: 'Speech', submenu: [{ role: 'startSpeaking' }, { role: 'stopSpeaking' }] },
  ],
});
