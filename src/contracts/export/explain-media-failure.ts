/** Explains in plain words what is wrong with a file that an export needs. */
export const explainMissingMedia = (filePath: string): string =>
  `The file "${filePath}" is missing. It may have been moved, renamed or deleted.`;

export const explainChangedMedia = (filePath: string): string =>
  `The file "${filePath}" was changed during the export. Check it, then export again.`;
