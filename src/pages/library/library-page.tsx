/*
 * Starts the library page: sets up the token refresh for shares, then shows the window with a new
 * library.
 */
import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { createLibrary } from './data/library';
import { LibraryWindow } from './library-window';

initializeShareTokenRefreshBridge();
showPage(<LibraryWindow library={createLibrary()} />);
