import type { ReactNode } from 'react';

/** Something to look at. Each picture is taken in a page of its own, so it may change whatever it likes there. */
export interface Picture {
  /** Size of the page, in page pixels. */
  width: number;
  height: number;
  /** What the page shows: interface, or an element such as a canvas that has been drawn on. */
  show: () => ReactNode | Element | Promise<ReactNode | Element>;
  /** Elements to click, to focus and to leave the pointer on, by selectors such as `text="Edit"`. */
  press?: string | string[];
  doublePress?: string;
  /** Typed after the presses. */
  type?: string;
  focus?: string;
  hover?: string;
  /** For what shows only after a while, such as tooltips. */
  waitMs?: number;
}

/** The default export of a `*.gallery.tsx` file, by the names of the pictures. */
export type Pictures = Record<string, Picture>;
