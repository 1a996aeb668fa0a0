import '../base.css';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { GlobalErrorListeners } from '#page-services/diagnostics/global-error-listeners';
import { TooltipLayer } from '../menus/tooltip';
import { Announcer } from './announcer';
import { ErrorBoundary } from './error-boundary';
import { keepBlankUntilComplete } from './first-picture';

/**
 * Shows a page in the window that has loaded it, with the styles, the font, the tooltips and the reporting of errors that
 * every page has. Icons of every size get lines of the same width. Resolves once the page is in view, which is when its
 * first picture is complete. `opened` ends the time in which nobody waits for that picture yet.
 */
export function showPage(page: ReactNode, opened?: Promise<unknown>): Promise<void> {
  const main = document.body.appendChild(document.createElement('main'));
  // Not the body itself: React would then look at each event of the page twice.
  const announcements = document.body.appendChild(document.createElement('div'));
  createRoot(main).render(
    <LucideProvider absoluteStrokeWidth strokeWidth={1.6}>
      <GlobalErrorListeners />
      <ErrorBoundary>{page}</ErrorBoundary>
      <TooltipLayer />
      {/* Outside the page, which is taken for unfinished until it has an element. */}
      {createPortal(<Announcer />, announcements)}
    </LucideProvider>,
  );
  return keepBlankUntilComplete(main, opened);
}
