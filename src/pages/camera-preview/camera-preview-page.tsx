/*
 * Starts the camera preview page, with the bubble as its content.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { CameraBubble } from './camera-bubble';

showPage(<CameraBubble />);
