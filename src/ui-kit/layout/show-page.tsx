import '../base.css';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { GlobalErrorListeners } from '#page-services/diagnostics/global-error-listeners';
import { TooltipLayer } from '../menus/tooltip';
import { ErrorBoundary } from './error-boundary';

/**
 * Shows a page in the window that has loaded it, with the styles, the font, the tooltips and the reporting of errors that
 * every page has. Icons of every size get lines of the same width.
 */
export function showPage(page: ReactNode): void {
  createRoot(document.body.appendChild(document.createElement('main'))).render(
    <LucideProvider absoluteStrokeWidth strokeWidth={1.6}>
      <GlobalErrorListeners />
      <ErrorBoundary>{page}</ErrorBoundary>
      <TooltipLayer />
    </LucideProvider>,
  );
}
