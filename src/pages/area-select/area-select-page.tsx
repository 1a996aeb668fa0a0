/*
 * Shows the overlay for a single `AreaOverlay` store and connects its listeners.
 * `startAreaOverlay` runs at once, and only the stop function that it returns waits for
 * `pagehide`.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { AreaOverlay } from './area-overlay-store';
import { AreaSelectOverlay } from './area-select-overlay';
import { startAreaOverlay } from './start-area-overlay';

/** Whether the main process is about to send an earlier selection. */
const isRestoring = new URLSearchParams(location.search).get('restoreArea') === '1';

const overlay = new AreaOverlay({ hasInstructions: !isRestoring });
showPage(<AreaSelectOverlay overlay={overlay} />);
addEventListener('pagehide', startAreaOverlay(overlay), { once: true });
