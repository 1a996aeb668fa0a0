/*
 * Entry point that shows the window picker as a page.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { WindowPicker } from './window-picker';

showPage(<WindowPicker />);
