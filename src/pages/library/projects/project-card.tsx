/*
 * Shows a saved project as a card that opens on click and has a menu for renaming, revealing and
 * deleting it. The card keeps just its rename dialog and thumbnail in its own state; opening and
 * changing the project is left to the `actions` from its parent. The thumbnail is requested
 * through the page bridge once the card has come near the viewport.
 */
import { LoaderCircle } from 'lucide-react';
import { memo, useEffect, useRef, useState } from 'react';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { toLocalAssetUrl, toLocalFileUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { groupMenuItems, LibraryActionMenu, type LibraryActionMenuHandle } from '#ui-kit/menus/library-action-menu.tsx';
import { formatProjectEditedLabel } from '../data/labels';
import { MAX_TITLE_LENGTH, RenameDialog } from '../dialogs/rename-dialog';
import { ThumbnailPicture } from '../frame/thumbnail-picture';
import { useNearViewport } from '../frame/use-near-viewport';
import { revealInFinder } from '../reveal-in-finder';
import styles from './project-card.module.css';
import type { ProjectActions } from './use-projects';

/** Loads a project's thumbnail when its card is almost visible, and again after the project was saved. */
function useProjectThumbnail({ path, updatedAtIso }: DashboardProjectEntry) {
  const { ref, isNear } = useNearViewport();
  const [hasBeenNear, setHasBeenNear] = useState(false);
  // Remembers that the card was near once, so scrolling away and back doesn't load the picture
  // again. Setting state during rendering is allowed here because the condition turns false right
  // after, which ends the repetition.
  if (isNear && !hasBeenNear) setHasBeenNear(true);
  const [src, setSrc] = useState<string | null>(null);
  useEffect(() => {
    if (!hasBeenNear) return;
    // The save time in milliseconds goes into the URL as the revision: "1970-01-01T00:00:01Z"
    // becomes 1000. A newer save therefore gives a different URL even if the path stays the same.
    // An answer without a path clears the picture, while a failed request keeps the one shown
    // before.
    getPageBridge()
      .dashboardProjectThumbnail(path)
      .then((answer) => setSrc(answer.path && toLocalAssetUrl(toLocalFileUrl(answer.path), Date.parse(updatedAtIso))))
      .catch(() => {});
  }, [hasBeenNear, path, updatedAtIso]);
  return { ref, src };
}

interface ProjectCardProps {
  project: DashboardProjectEntry;
  /**
   * Shows the spinner and marks the button as busy, but doesn't disable it. Further clicks are
   * ignored by `actions.open` while a project is being opened.
   */
  opening: boolean;
  /**
   * Has to stay the same object between renders, or `memo` would render every card again.
   */
  actions: ProjectActions;
}

export const ProjectCard = memo(function ProjectCard({ project, opening, actions }: ProjectCardProps) {
  const { title, kind } = project;
  const { ref, src } = useProjectThumbnail(project);
  // Lets a right-click on the card open the same menu that the menu button shows, at the position
  // of the pointer.
  const menu = useRef<LibraryActionMenuHandle>(null);
  const [isRenaming, setRenaming] = useState(false);
  const open = () => void actions.open(project);
  // The inner arrays are groups, which keeps Delete apart from the harmless entries.
  const items = groupMenuItems([
    [
      { key: 'open', label: 'Open', onSelect: open },
      { key: 'rename', label: 'Rename', onSelect: () => setRenaming(true) },
      { key: 'reveal', label: 'Show in Finder', onSelect: () => revealInFinder(project.path) },
    ],
    [{ key: 'delete', label: 'Delete', destructive: true, onSelect: () => void actions.confirmAndRemove(project) }],
  ]);
  // A title longer than `MAX_TITLE_LENGTH` is cut for display: with a limit of 10, one of 12
  // characters shows its first 10 and an ellipsis. The accessible name and the rename dialog still
  // get the full title.
  return (
    <div className={styles.card}>
      <button
        type="button"
        className={styles.opener}
        aria-label={title}
        aria-busy={opening}
        onClick={open}
        onContextMenu={(event) => {
          // Keeps the browser's own context menu from appearing together with this one.
          event.preventDefault();
          menu.current?.openAt(event.clientX, event.clientY);
        }}
      >
        <span ref={ref} className={styles.thumbnail}>
          <ThumbnailPicture src={src} kind={kind} iconSize={32} />
          {opening && (
            <span className={styles.veil}>
              <LoaderCircle size={22} />
            </span>
          )}
        </span>
        <span className={styles.title}>
          {title.length > MAX_TITLE_LENGTH ? `${title.slice(0, MAX_TITLE_LENGTH)}…` : title}
        </span>
        <span className={styles.subtitle}>
          {kind === 'recording' ? 'Recording' : 'Screenshot'} · {formatProjectEditedLabel(project.updatedAtIso)}
        </span>
      </button>
      <div className={styles.menu}>
        <LibraryActionMenu ref={menu} items={items} />
      </div>
      {isRenaming && (
        <RenameDialog
          dialogTitle="Rename"
          initialTitle={title}
          onSubmit={(newTitle) => actions.rename(project, newTitle)}
          onClose={() => setRenaming(false)}
        />
      )}
    </div>
  );
});
