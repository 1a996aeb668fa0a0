import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/show-page';
import { CameraBubble } from './camera-bubble';

showPage(<CameraBubble />);
