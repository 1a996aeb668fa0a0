import '../base.css';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { GlobalErrorListeners } from '#page-services/diagnostics/global-error-listeners';
import { TooltipLayer } from '../menus/tooltip';
import { Announcer } from './announcer';
import { ErrorBoundary } from './error-boundary';
import { hideUntilComplete } from './first-picture';

/**
 * Renders a page with everything that all pages need: styles, font, tooltips and error reports. Icons of all sizes get
 * the same line width. Resolves once the page is visible, which is when its first picture is complete. The time limit
 * for that starts when `opened` settles.
 */
export function showPage(page: ReactNode, opened?: Promise<unknown>): Promise<void> {
  const main = document.body.appendChild(document.createElement('main'));
  // Adds a separate element, because React handles every event twice if two of its roots are nested.
  const announcements = document.body.appendChild(document.createElement('div'));
  createRoot(main).render(
    <LucideProvider absoluteStrokeWidth strokeWidth={1.6}>
      <GlobalErrorListeners />
      <ErrorBoundary>{page}</ErrorBoundary>
      <TooltipLayer />
      {/* Rendered outside `main`, because the page counts as ready once `main` has an element. */}
      {createPortal(<Announcer />, announcements)}
    </LucideProvider>,
  );
  return hideUntilComplete(main, opened);
}
