/*
 * Mounts the display picker as a page of its own.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { DisplayPicker } from './display-picker';

showPage(<DisplayPicker />);
