/*
 * Shows the saved projects as a grid of cards below tabs that filter them by type. The filter
 * comes in as a prop and is changed through the library store, while the number of visible cards
 * is local state. Depending on the projects, the area below the tabs is a placeholder, an empty
 * state or a grid that grows in steps.
 */
import { useState } from 'react';
import { useLibrary } from '../data/library-context';
import type { LibraryTypeFilter } from '../data/library-items';
import {
  ITEMS_PER_STEP,
  LibraryEmptyState,
  LoadingPlaceholder,
  LoadMoreFooter,
  ScrollArea,
} from '../frame/content-areas';
import { LibrarySectionTabs, TYPE_FILTER_OPTIONS } from '../frame/library-section-tabs';
import { ProjectsIcon } from '../frame/section-icons';
import { chooseAndOpenProject } from './choose-and-open-project';
import { ProjectCard } from './project-card';
import styles from './projects-grid.module.css';
import { useProjects } from './use-projects';

export function ProjectsGrid({ typeFilter }: { typeFilter: LibraryTypeFilter }) {
  const { store } = useLibrary();
  const { projects, openingPath, actions } = useProjects();
  // Upper limit for the cards, which may exceed the number of projects. With steps of 20 and 45
  // matches, the grid shows 20, 40 and then 45 cards, and the footer disappears at a limit of 60.
  const [cardCount, setCardCount] = useState(ITEMS_PER_STEP);

  function changeTypeFilter(chosen: LibraryTypeFilter): void {
    // Choosing the active tab again keeps the cards that are already loaded.
    if (chosen !== typeFilter) setCardCount(ITEMS_PER_STEP);
    store.update({ typeFilter: chosen });
  }

  function renderGrid() {
    if (projects === null) return <LoadingPlaceholder />;
    // Null was handled above, so from here an empty list means that nothing matches or nothing is
    // saved.
    const filtered = projects.filter(({ kind }) => typeFilter === 'all' || kind === typeFilter);
    if (filtered.length === 0) {
      // The assertion requires an option in `TYPE_FILTER_OPTIONS` for every filter value. The
      // label is used when projects exist but none has the chosen type.
      const filterLabel = TYPE_FILTER_OPTIONS.find(({ value }) => value === typeFilter)!.label.toLowerCase();
      return (
        <LibraryEmptyState
          icon={ProjectsIcon}
          title={projects.length === 0 ? 'No saved projects yet' : `No ${filterLabel} yet`}
          description="Open an existing Lumarek project to continue working on it."
          action={{ label: 'Open project', onSelect: chooseAndOpenProject }}
        />
      );
    }
    // The filter as key gives each type a new scroll area instead of reusing the old scroll
    // position. The count as key replaces the footer after each step, so a footer that stays in
    // view starts afresh.
    return (
      <ScrollArea key={typeFilter}>
        <div className={styles.grid}>
          {filtered.slice(0, cardCount).map((project) => (
            <ProjectCard
              key={project.path}
              project={project}
              opening={project.path === openingPath}
              actions={actions}
            />
          ))}
        </div>
        {cardCount < filtered.length && (
          <LoadMoreFooter
            key={cardCount}
            hint="More projects load as you scroll"
            onStep={() => setCardCount(cardCount + ITEMS_PER_STEP)}
          />
        )}
      </ScrollArea>
    );
  }

  return (
    <>
      <LibrarySectionTabs options={TYPE_FILTER_OPTIONS} active={typeFilter} onSelect={changeTypeFilter} />
      {renderGrid()}
    </>
  );
}
