import './base.css';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';

/** Shows a page in the window that has loaded it. */
export function showPage(page: ReactNode): void {
  createRoot(document.body.appendChild(document.createElement('main'))).render(page);
}
