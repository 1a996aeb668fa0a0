/** A file to store in the project under the name `dest`. */
export interface ProjectFileOperation {
  src: string;
  dest: string;
}

export interface ProjectSaveRequest {
  projectDir: string;
  projectJson: string;
  /**
   * The project's `savedAt` when the page last saw it. If the stored one differs, the user is asked whether to replace
   * that version.
   */
  knownSavedAt: string | null;
  /** True if the page doesn't continue in this project, and still needs the temporary files from which it is saved. */
  isCopy: boolean;
  videoSourceOps: ProjectFileOperation[];
  assetFileOps?: ProjectFileOperation[];
  /** Files that the project no longer uses, but that Undo or Paste may need. */
  retainedPaths?: string[];
}

export interface SavedProject {
  success: true;
  /** Paths of the video sources, in order. */
  videoSourcePaths: string[];
  assetPathsByDest: Record<string, string>;
  /** New paths of files that Undo may need and that this save has moved out of the project. */
  movedPaths: Record<string, string>;
}

/** A project that the user has chosen in a dialog. */
export interface ChosenProject {
  canceled: boolean;
  projectDir: string | null;
}
