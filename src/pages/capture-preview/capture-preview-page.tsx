import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/show-page';
import { CapturePreview } from './capture-preview';

showPage(<CapturePreview />);
