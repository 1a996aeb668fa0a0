/** A file that a save places into the project under the name `dest`. */
export interface ProjectFileOperation {
  src: string;
  dest: string;
}

export interface ProjectSaveRequest {
  projectDir: string;
  projectJson: string;
  /** The `savedAt` that the page knows of this project. When the file names another one, the user is asked. */
  knownSavedAt: string | null;
  /** The page goes on in another project, and keeps the files that this one is made of. */
  isCopy: boolean;
  videoSourceOps: ProjectFileOperation[];
  assetFileOps?: ProjectFileOperation[];
  /** Files that the document no longer names, but that Undo or Paste can bring back. */
  retainedPaths?: string[];
}

export interface SavedProject {
  success: true;
  /** One path for each video source, in order. */
  videoSourcePaths: string[];
  assetPathsByDest: Record<string, string>;
  /** The temporary copy of each retained file that this save has taken out of the bundle, or left in another one. */
  movedPaths: Record<string, string>;
}

/** The project that was chosen in a dialog. */
export interface ChosenProject {
  canceled: boolean;
  projectDir: string | null;
}
