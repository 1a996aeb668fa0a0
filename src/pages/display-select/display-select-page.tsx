import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/show-page';
import { DisplayPicker } from './display-picker';

showPage(<DisplayPicker />);
