/*
 * Chooses the sizes of the timeline's rows from the number of rows and the width of the window.
 * The width is held once for the whole module as a cached boolean, which window events refresh and
 * components read through a hook.
 */
import { type CSSProperties, useSyncExternalStore } from 'react';

const NARROW_BELOW_PX = 1440;

const rowSizes = {
  fourRows: { height: 56, innerHeight: 50, radius: 20, innerRadius: 17, blockRadius: 20, gap: 8 },
  narrow: { height: 56, innerHeight: 48, radius: 14, innerRadius: 14, blockRadius: 14, gap: 12 },
  wide: { height: 70, innerHeight: 62, radius: 24, innerRadius: 20, blockRadius: 21, gap: 12 },
};

/** Returns the CSS variables for the size of the timeline's rows. */
export function getTimelineDensity(rowCount: number, isNarrow: boolean): CSSProperties {
  // Four or more rows take precedence over the window's width, while the heights of the bottom bar
  // below still depend on isNarrow alone.
  const row = rowCount >= 4 ? rowSizes.fourRows : isNarrow ? rowSizes.narrow : rowSizes.wide;
  return {
    '--timeline-row-height': `${row.height}px`,
    '--timeline-row-inner-height': `${row.innerHeight}px`,
    '--timeline-row-radius': `${row.radius}px`,
    '--timeline-inner-radius': `${row.innerRadius}px`,
    '--timeline-block-radius': `${row.blockRadius}px`,
    '--timeline-row-gap': `${row.gap}px`,
    '--timeline-bottom-bar-height': isNarrow ? '278px' : '306px',
    '--timeline-bottom-bar-height-audio': isNarrow ? '346px' : '388px',
  } as CSSProperties;
}

/**
 * The smallest of three widths decides, and a width of 0 is replaced by innerWidth. At 1440 the
 * window is not narrow, at 1439 it is.
 */
const measure = () =>
  Math.min(innerWidth, document.documentElement.clientWidth || innerWidth, screen.width || innerWidth) <
  NARROW_BELOW_PX;

/** Whether the window is narrow. Cached until the window changes, because measuring causes a layout. */
let isNarrow: boolean | undefined;

function followWindowWidth(onChange: () => void): () => void {
  const stop = new AbortController();
  const take = () => {
    isNarrow = measure();
    onChange();
  };
  addEventListener('resize', take, stop);
  addEventListener('orientationchange', take, stop);
  visualViewport?.addEventListener('resize', take, stop);
  // Measures on subscribing, as the cached value may be outdated from a time without listeners.
  take();
  return () => stop.abort();
}

export const useIsNarrowWindow = (): boolean => useSyncExternalStore(followWindowWidth, () => (isNarrow ??= measure()));
