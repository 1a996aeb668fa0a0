import type { ReactNode } from 'react';

/** A picture of the gallery. Each is taken in a page of its own, so `show` may change anything there. */
export interface Picture {
  /** Size of the page, in page pixels. */
  width: number;
  height: number;
  /** Returns what the page shows: React elements, or a DOM element such as a canvas. */
  show: () => ReactNode | Element | Promise<ReactNode | Element>;
  /** Selectors of elements to click, such as `text="Edit"`. The pointer stays on the last one. */
  press?: string | string[];
  doublePress?: string;
  /** Text to type after the clicks. */
  type?: string;
  focus?: string;
  hover?: string;
  /** Time to wait for elements that appear late, such as tooltips. */
  waitMs?: number;
}

/** Default export of a `*.gallery.tsx` file: its pictures by name. */
export type Pictures = Record<string, Picture>;
