import type { DashboardReceipt } from '#contracts/library/dashboard';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';
import type { Store } from '#page-services/store';
import type { LibraryTypeFilter } from './library-items';

export type LibrarySection = 'recent' | 'exports' | 'shares' | 'projects' | 'pinned' | 'account' | 'settings';

/** A list is null until its first request has settled. */
export interface LibraryState {
  section: LibrarySection;
  typeFilter: LibraryTypeFilter;
  selectedKey: string | null;
  shares: readonly ShareSummary[] | null;
  nextCursor: string | null;
  /** Of the last load of the first page, if that failed. */
  listErrorCode: string | null;
  loadingMore: boolean;
  jobs: readonly ShareJobSnapshot[];
  receipts: DashboardReceipt[] | null;
  pinnedIds: ReadonlySet<string> | null;
}

export type LibraryStore = Store<LibraryState>;

/** How an operation went, in words for the user. */
export type LibraryActionResult<Given = unknown> = ({ ok: true } & Given) | { ok: false; message: string };

export const INITIAL_LIBRARY_STATE: LibraryState = {
  section: 'recent',
  typeFilter: 'all',
  selectedKey: null,
  shares: null,
  nextCursor: null,
  listErrorCode: null,
  loadingMore: false,
  jobs: [],
  receipts: null,
  pinnedIds: null,
};
