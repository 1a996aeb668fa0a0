import { initializeShareTokenRefreshBridge } from '#page-services/share-token-refresh';
import { EmptyPage } from '#ui-kit/empty-page';
import { showPage } from '#ui-kit/show-page';

initializeShareTokenRefreshBridge();
showPage(
  <EmptyPage title="Dashboard">
    <p>Your screenshots, recordings and shared links will be listed here.</p>
  </EmptyPage>,
);
