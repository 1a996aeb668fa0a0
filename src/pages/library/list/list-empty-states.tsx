/*
 * Provides the messages that the library list shows in place of rows, or below them when loading
 * the shares fails. Which one appears is decided by the list view: an empty tab, a type filter
 * without matches, or an error code. The buttons act through the page bridge or reload the shares.
 */
import { getPageBridge } from '#page-services/page-bridge';
import { libraryErrorMessage } from '#shared/sharing/share-messages.ts';
import { useLibrary } from '../data/library-context';
import type { LibraryTab, LibraryTypeFilter } from '../data/library-items';
import { LibraryEmptyState } from '../frame/content-areas';
import { TYPE_FILTER_OPTIONS } from '../frame/library-section-tabs';
import { ExportsIcon, PinnedIcon, RecentIcon, SharesIcon } from '../frame/section-icons';

/**
 * Needs an entry for each tab, because both components below look up their icon here without a
 * fallback.
 */
const EMPTY_STATE_COPY = {
  all: {
    icon: RecentIcon,
    title: 'Nothing here yet',
    description: "Capture or record something — it'll show up here as soon as it's saved or exported.",
  },
  exports: {
    icon: ExportsIcon,
    title: 'No saved exports yet',
    description: 'Record and export something — it will show up here when it is ready.',
  },
  shared: {
    icon: SharesIcon,
    title: 'Nothing shared yet',
    description: "Publish a link from any project's Share button and it'll show up here.",
  },
  pinned: {
    icon: PinnedIcon,
    title: 'Nothing pinned yet',
    description: 'Pin a recording, screenshot, or shared link to keep it close at hand.',
  },
};

/**
 * The bridge is fetched on click rather than on import, so this module can load before a bridge is
 * installed, as in the gallery.
 */
const CREATE_NEW = { label: 'Create new', onSelect: () => void getPageBridge().dashboardOpenDock('picker') };

/** Ends the expired session, which opens the sign-in window. */
const SIGN_IN_AGAIN = { label: 'Sign in again', onSelect: () => void getPageBridge().authLogout() };

export const EmptyTab = ({ tab }: { tab: LibraryTab }) => (
  <LibraryEmptyState {...EMPTY_STATE_COPY[tab]} action={tab === 'pinned' ? undefined : CREATE_NEW} />
);

/** Message for a tab that only contains items of another type. */
export function NothingOfType({ tab, typeFilter }: { tab: LibraryTab; typeFilter: LibraryTypeFilter }) {
  // `typeFilter` must be one of the offered options, otherwise `find` returns undefined and
  // reading the label throws. A label "Recordings" would give the title "No recordings here".
  const { label } = TYPE_FILTER_OPTIONS.find(({ value }) => value === typeFilter)!;
  return (
    <LibraryEmptyState
      icon={EMPTY_STATE_COPY[tab].icon}
      title={`No ${label.toLowerCase()} here`}
      description="Choose “All” above to see everything in this section."
    />
  );
}

export function ShareListError({ code }: { code: string }) {
  const { shares } = useLibrary();
  // Both codes lead to a new sign-in instead of "Try again".
  if (code === 'AUTH_REQUIRED' || code === 'AUTH_INVALID') {
    return (
      <LibraryEmptyState
        title="Sign-in expired"
        description="Sign in again to see your dashboard."
        action={SIGN_IN_AGAIN}
      />
    );
  }
  // `reload` is passed without its object, so it must work without `this`.
  return (
    <LibraryEmptyState
      title={code === 'NETWORK_ERROR' ? "You're offline" : "Couldn't load your dashboard"}
      description={libraryErrorMessage(code)}
      action={{ label: 'Try again', onSelect: shares.reload }}
    />
  );
}
