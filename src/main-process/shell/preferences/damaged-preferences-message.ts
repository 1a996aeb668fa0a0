import { dialog } from 'electron';

/** Tells the user that the settings couldn't be read, without blocking the start. */
export function tellOfDamagedPreferences(keptPath: string): void {
  void dialog.showMessageBox({
    type: 'warning',
    message: 'Your settings couldn’t be read',
    detail: `Lumarek starts with its default settings. The damaged file is kept as “${keptPath}”.`,
  });
}
