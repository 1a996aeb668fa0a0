/*
 * Works out which paths a file chooser would return, without touching the disk or any state. An
 * empty list means that there is nothing to accept yet. Paths are split and joined with "/" only.
 */
import type { FileFilter, OpenDialog, SaveDialog } from '../../desktop-records';
import type { FileEntry, FolderListing } from '../chooser-files';

export const baseName = (filePath: string) => filePath.slice(filePath.lastIndexOf('/') + 1);
/**
 * A name without a dot gives the whole name, because lastIndexOf returns -1 and the slice then
 * starts at 0: "README" gives "readme".
 */
export const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

const passes = (filter: FileFilter | undefined, { name }: FileEntry) =>
  !filter || filter.extensions.some((each) => each === '*' || each === extensionOf(name));

/**
 * Filters apply only to files that are opened, not to folders or to files picked as the target of
 * a save.
 */
export function canPick(dialog: OpenDialog | SaveDialog, filter: FileFilter | undefined, entry: FileEntry): boolean {
  if (dialog.kind === 'save') return !entry.isFolder;
  return entry.isFolder ? dialog.picksFolders : dialog.picksFiles && passes(filter, entry);
}

/** Adds the file type's extension to the name, unless the person has typed one. */
export function fullNameOf(name: string, filter: FileFilter | undefined): string {
  const extension = filter?.extensions.find((each) => each !== '*');
  return extension && name !== '' && !name.includes('.') ? `${name}.${extension}` : name;
}

export function pathToSave({ path }: FolderListing, fullName: string): string[] {
  if (fullName === '' || fullName.includes('/')) return [];
  // The root already ends in a slash, so joining it like other folders would give "//name".
  return [path === '/' ? `/${fullName}` : `${path}/${fullName}`];
}

/** Returns the selected paths, or the shown folder if folders are wanted and nothing is selected. */
export function pathsToOpen(
  dialog: OpenDialog,
  filter: FileFilter | undefined,
  listing: FolderListing,
  selected: string[],
): string[] {
  // The result follows the order of the listing, not of the clicks, and selected paths that belong
  // to another folder drop out.
  const picked = listing.entries.filter((entry) => selected.includes(entry.path) && canPick(dialog, filter, entry));
  return picked.length === 0 && dialog.picksFolders ? [listing.path] : picked.map(({ path }) => path);
}
