/** Events of windows and pages. In a module of its own to avoid an import cycle. */
import { EventEmitter } from 'node:events';
import type { BrowserWindow } from './windows/browser-window';
import type { WebContents } from './windows/web-contents';

interface LifecycleEvents {
  pageCreated: [page: WebContents];
  pageGone: [page: WebContents, details: { reason: string; exitCode: number }];
  windowCreated: [window: BrowserWindow];
  /** The application has refused to close a window. */
  closeRefused: [];
  windowClosed: [];
  windowFocused: [window: BrowserWindow];
  windowBlurred: [window: BrowserWindow];
}

export const lifecycle = new EventEmitter<LifecycleEvents>();

export const openWindows = new Set<BrowserWindow>();
