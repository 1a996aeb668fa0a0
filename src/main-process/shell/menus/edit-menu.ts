import { BrowserWindow, Menu, type MenuItemConstructorOptions } from 'electron';
import { isMac } from '../../platform';
import { services } from '../../services';
import { sendToPage } from '../ipc/register-ipc';

const separator: MenuItemConstructorOptions = { type: 'separator' };

/** The platform's own items reach only what was typed into a field, and an editor has more to undo and to delete. */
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
    // A file dialog has the focus, with a field for the name.
    else if (isMac()) Menu.sendActionToFirstResponder(`${command}:`);
  },
});

/** The platform's standard Edit menu, apart from what an editor does itself. */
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
