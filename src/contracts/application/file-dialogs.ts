export interface FileFilter {
  name: string;
  /** File extensions without dots. */
  extensions: string[];
}

export interface OpenDialogRequest {
  filters?: FileFilter[];
}

/** Answer of an open dialog. The path is missing if the user chose nothing. */
export interface OpenDialogAnswer {
  canceled: boolean;
  filePath?: string;
}

export interface SaveDialogRequest {
  title?: string;
  /** Proposed file name, or a complete path. */
  defaultPath?: string;
  filters?: FileFilter[];
}

/** Answer of a save dialog. The path is empty if the user chose nothing. */
export interface SaveDialogAnswer {
  canceled: boolean;
  filePath: string;
}

export interface DirectoryPickerRequest {
  title?: string;
  defaultPath?: string;
}

export interface DirectoryPickerAnswer {
  canceled: boolean;
  filePath: string | null;
}
