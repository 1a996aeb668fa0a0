export interface FileFilter {
  name: string;
  /** Without dots. */
  extensions: string[];
}

export interface OpenDialogRequest {
  filters?: FileFilter[];
}

/** The path is absent when nothing was chosen. */
export interface OpenDialogAnswer {
  canceled: boolean;
  filePath?: string;
}

export interface SaveDialogRequest {
  title?: string;
  /** A file name, or a whole path. */
  defaultPath?: string;
  filters?: FileFilter[];
}

/** The path is empty when nothing was chosen. */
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
