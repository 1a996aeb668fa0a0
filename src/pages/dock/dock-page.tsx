/*
 * Creates one dock object, passes it to `startDock`, then renders the page with it.
 */
import './dock-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { CaptureDockPage } from './capture-dock-page';
import { createDock } from './dock-store';
import { startDock } from './start-dock';

const dock = createDock();
startDock(dock);
showPage(<CaptureDockPage dock={dock} />);
