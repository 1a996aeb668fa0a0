import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { EmptyPage } from '#ui-kit/layout/empty-page.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';

initializeShareTokenRefreshBridge();
showPage(
  <EmptyPage title="Dashboard">
    <p>Your screenshots, recordings and shared links will be listed here.</p>
  </EmptyPage>,
);
