import { EmptyPage } from '#ui-kit/empty-page';
import { showPage } from '#ui-kit/show-page';

showPage(
  <EmptyPage title="Dashboard">
    <p>Your screenshots, recordings and shared links will be listed here.</p>
  </EmptyPage>,
);
