import type { ExportJobSnapshot } from '#contracts/export/export-job';
import type { DashboardReceipt } from '#contracts/library/dashboard';

/**
 * The library's list of recent screenshots and exports, with or without a saved project. Throws if it can't be saved.
 */
export interface ReceiptService {
  /**
   * Returns the recent items whose file exists, newest first. Removes the others, unless their disk is missing and may
   * return, and the oldest of a long list, except pinned and edited ones.
   */
  list(): Promise<DashboardReceipt[]>;
  /** Returns all recent items, including those on a missing disk. */
  listAll(): readonly DashboardReceipt[];
  /** Whether the list was damaged at some time. Screenshots with edits may then be missing from it. */
  hasLostItems(): boolean;
  find(id: string): DashboardReceipt | null;
  /**
   * Whether an item has exactly this file or thumbnail. Called for every file request, so it must not access the disk.
   */
  ownsFile(absolutePath: string): boolean;
  /**
   * Adds an item and notifies an open library. An item that replaces another keeps the old id, so use the returned one.
   */
  add(receipt: DashboardReceipt): DashboardReceipt;
  remove(id: string): void;
  /** Changes the names of a recent item. Returns null if the item doesn't exist. */
  rename(id: string, names: Pick<DashboardReceipt, 'title' | 'filePath' | 'thumbnailPath'>): DashboardReceipt | null;
  /** Updates the thumbnail of a recent item after its file has changed. Returns null if no item has this file. */
  touchThumbnail(filePath: string): DashboardReceipt | null;
}

/** All projects that were saved or opened, in any folder. */
export interface SavedProjectService {
  list(): string[];
  record(projectDir: string): void;
  remove(projectDir: string): void;
  /** Updates a project's path. Does nothing if the project is unknown. */
  rename(oldDir: string, newDir: string): void;
}

/** Notifies the user of finished work when no open page can show it. */
export interface NotificationService {
  /** Reports that an export is complete or has failed. Cancelled exports aren't reported. */
  announceExport(snapshot: Pick<ExportJobSnapshot, 'status' | 'outputPath' | 'errorMessage'>): void;
  announceFailure(title: string, body: string): void;
}

export interface LibraryWindowService {
  /** Opens the library, or brings an open one to the front. */
  createLibraryWindow(): void;
}
