import type { DashboardReceipt } from '#contracts/library/dashboard';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import type { ShareSummary } from '#contracts/sharing/share-library';
import type { Store } from '#page-services/store';
import type { LibraryTypeFilter } from './library-items';

export type LibrarySection = 'recent' | 'exports' | 'shares' | 'projects' | 'pinned' | 'account' | 'settings';

/** State of the library window. Lists are null while they are loading for the first time. */
export interface LibraryState {
  section: LibrarySection;
  typeFilter: LibraryTypeFilter;
  selectedKey: string | null;
  /** Shares that were loaded since the last reload. */
  shares: readonly ShareSummary[] | null;
  /** Older shares from before the last reload. Shown until the list has been loaded that far again. */
  staleShares: readonly ShareSummary[];
  nextCursor: string | null;
  /** Error code if the first page of shares couldn't be loaded, or null. */
  listErrorCode: string | null;
  /** State of the last request for a page of shares. */
  pageRequest: 'loading' | 'done' | 'failed';
  jobs: readonly ShareJobSnapshot[];
  receipts: DashboardReceipt[] | null;
  pinnedIds: ReadonlySet<string> | null;
}

export type LibraryStore = Store<LibraryState>;

/** Result of an action. The message is meant for the user. */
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
