import { clsx } from 'clsx';
import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { Button } from '#ui-kit/buttons/button.tsx';
import styles from './content-areas.module.css';
import { useNearViewport } from './use-near-viewport';

const SCROLLING_MARK_MS = 800;

/** Number of rows or cards that are added at a time while scrolling. */
export const ITEMS_PER_STEP = 50;

/** Empty area while a list is loading. With `comesLater`, the window appears without waiting for the list. */
export const LoadingPlaceholder = ({ comesLater = false }) => (
  <div className={styles.fill} aria-busy data-comes-later={comesLater ? '' : undefined} />
);

/** Fades in its content. */
const ContentReveal = ({ className, children }: { className?: string | undefined; children: ReactNode }) => (
  <div className={clsx(styles.reveal, className)}>{children}</div>
);

interface LibraryEmptyStateProps {
  icon?: LucideIcon;
  title: string;
  description: string;
  action?: { label: string; onSelect: () => void } | undefined;
}

export const LibraryEmptyState = ({ icon: Icon, title, description, action }: LibraryEmptyStateProps) => (
  <ContentReveal className={clsx(styles.fill, styles.empty)}>
    {Icon && <Icon size={24} className={styles.emptyIcon} />}
    <h2>{title}</h2>
    <p className={styles.description}>{description}</p>
    {action && (
      <Button tone="secondary" onClick={() => action.onSelect()}>
        {action.label}
      </Button>
    )}
  </ContentReveal>
);

/** Scrollable area whose scrollbar is only visible while scrolling. */
export function ScrollArea({ children }: { children: ReactNode }) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const markAsScrolling = (area: HTMLElement) => {
    area.toggleAttribute('data-scrolling', true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => area.removeAttribute('data-scrolling'), SCROLLING_MARK_MS);
  };
  return (
    <div
      className={clsx(styles.fill, styles.reveal, styles.scrollArea)}
      data-scroll-area
      onScroll={({ currentTarget }) => markAsScrolling(currentTarget)}
    >
      {children}
    </div>
  );
}

interface LoadMoreFooterProps {
  hint: string;
  isLoading?: boolean;
  onStep: () => void;
}

/** Footer that calls `onStep` once when it comes near the visible area. A new key allows another call. */
export function LoadMoreFooter({ hint, isLoading = false, onStep }: LoadMoreFooterProps) {
  const { ref, isNear } = useNearViewport();
  const step = useEffectEvent(onStep);
  useEffect(() => {
    if (isNear) step();
  }, [isNear]);
  return (
    <footer ref={ref} className={styles.footer}>
      {isLoading ? 'Loading more…' : hint}
      <Button tone="secondary" disabled={isLoading} onClick={() => onStep()}>
        {isLoading ? 'Loading…' : 'Load more'}
      </Button>
    </footer>
  );
}
