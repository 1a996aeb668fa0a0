import type { ExportJobSnapshot } from '#contracts/export/export-job';
import type { DashboardReceipt } from '#contracts/library/dashboard';

/** The recents: what was captured and exported, whether or not a project was saved. A failed write throws. */
export interface ReceiptService {
  /** Those whose file is there, newest first. Forgets those whose file is gone; one on a disk that is away may return. */
  list(): Promise<DashboardReceipt[]>;
  /** Also those on a disk that is away. */
  listAll(): readonly DashboardReceipt[];
  find(id: string): DashboardReceipt | null;
  /** A recent names exactly this file or thumbnail. Asked at every file request, so it must not touch the disk. */
  ownsFile(absolutePath: string): boolean;
  /** Tells the open library, too. Gives the recent as it is listed: one that was replaced leaves it its id. */
  add(receipt: DashboardReceipt): DashboardReceipt;
  remove(id: string): void;
  /** Null when there is no such recent. */
  rename(id: string, names: Pick<DashboardReceipt, 'title' | 'filePath' | 'thumbnailPath'>): DashboardReceipt | null;
  /** To be called when the picture in a recent's file has changed. Null when no recent names it. */
  touchThumbnail(filePath: string): DashboardReceipt | null;
}

/** The project bundles that were saved or opened, wherever they lie. */
export interface SavedProjectService {
  list(): string[];
  record(projectDir: string): void;
  remove(projectDir: string): void;
  /** Does nothing for a project that isn't known. */
  rename(oldDir: string, newDir: string): void;
}

/** Tells the user about work that ends when no page is open to show it. */
export interface NotificationService {
  /** Tells that an export is complete or has failed. A cancelled one is no news. */
  announceExport(snapshot: Pick<ExportJobSnapshot, 'status' | 'outputPath' | 'errorMessage'>): void;
  announceFailure(title: string, body: string): void;
}

export interface LibraryWindowService {
  /** Opens the library, or brings the open one forward. */
  createLibraryWindow(): void;
}
