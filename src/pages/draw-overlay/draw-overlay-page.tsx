/*
 * Shows the drawing overlay on a page with a transparent background.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { DrawOverlay } from './draw-overlay';

showPage(<DrawOverlay />);
