import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/show-page';
import { DrawOverlay } from './draw-overlay';

showPage(<DrawOverlay />);
