export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface SaveDialogOptions {
  title?: string;
  /** A folder, a file name or both. */
  defaultPath?: string;
  filters?: FileFilter[];
}

/** What the user chose; null or absent when nothing was. */
export interface ChosenFile {
  canceled: boolean;
  filePath?: string | null;
}
