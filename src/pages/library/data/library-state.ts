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
  /** The pages of shared links that have come since the last reload. */
  shares: readonly ShareSummary[] | null;
  /** Older links, as they were before the last reload. They stay until the pages reach them again. */
  staleShares: readonly ShareSummary[];
  nextCursor: string | null;
  /** Error code of the last load of the first page, if that load failed. */
  listErrorCode: string | null;
  /** The last request for a page of links. */
  pageRequest: 'loading' | 'done' | 'failed';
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
  staleShares: [],
  nextCursor: null,
  listErrorCode: null,
  pageRequest: 'done',
  jobs: [],
  receipts: null,
  pinnedIds: null,
};
