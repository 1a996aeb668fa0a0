import './base.css';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';

/** Shows a page in the window that has loaded it. Icons of every size get lines of the same width. */
export function showPage(page: ReactNode): void {
  createRoot(document.body.appendChild(document.createElement('main'))).render(
    <LucideProvider absoluteStrokeWidth strokeWidth={1.6}>
      {page}
    </LucideProvider>,
  );
}
