/** A file that a save places into the project under the name `dest`. */
export interface ProjectFileOperation {
  src: string;
  dest: string;
}

export interface ProjectSaveRequest {
  projectDir: string;
  projectJson: string;
  videoSourceOps: ProjectFileOperation[];
  assetFileOps?: ProjectFileOperation[];
}

export interface SavedProject {
  success: true;
  /** One path for each video source, in order. */
  videoSourcePaths: string[];
  assetPathsByDest: Record<string, string>;
}

/** The project that was chosen in a dialog. */
export interface ChosenProject {
  canceled: boolean;
  projectDir: string | null;
}
