import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/show-page';
import { WindowPicker } from './window-picker';

showPage(<WindowPicker />);
