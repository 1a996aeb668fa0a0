/** What happens to windows and pages, for those who can't import them without a circle. */
import { EventEmitter } from 'node:events';
import type { BrowserWindow } from './windows/browser-window';
import type { WebContents } from './windows/web-contents';

interface LifecycleEvents {
  pageCreated: [page: WebContents];
  pageGone: [page: WebContents, details: { reason: string; exitCode: number }];
  windowCreated: [window: BrowserWindow];
  /** The application kept a window that was asked to close. */
  closeRefused: [];
  windowClosed: [];
  windowFocused: [window: BrowserWindow];
  windowBlurred: [window: BrowserWindow];
}

export const lifecycle = new EventEmitter<LifecycleEvents>();

export const openWindows = new Set<BrowserWindow>();
