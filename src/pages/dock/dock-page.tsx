import './dock-page.css';
import { offeredBridge } from '#page-services/page-bridge';
import { showPage } from '#ui-kit/show-page';
import { CaptureDockPage } from './capture-dock-page';
import type { DockRecording } from './dock-recording';
import { createDock } from './dock-store';
import { startDock } from './start-dock';

/** Until recordings and screenshots are there, the dock can be looked at and closed. */
const notYet = async () => console.warn('The dock can neither record nor capture yet.');
const recording: DockRecording = {
  start: () => () => {},
  closeDock: async () => offeredBridge().minimizeDock?.(),
  handleRecord: notYet,
  takeScreenshot: notYet,
  beginRecordingOrCountdown: notYet,
  cancelCountdown: notYet,
  handleRecordingStartFailure: notYet,
  stopRecording: notYet,
  pauseRecording: notYet,
  resumeRecording: notYet,
  restartRecording: notYet,
  discardRecording: notYet,
  toggleDrawing: notYet,
  changeDrawingColor: notYet,
  selectCamera: notYet,
  warmSelectedCamera: notYet,
  warmCameraForPicker: notYet,
};

const dock = createDock(() => recording);
startDock(dock);
showPage(<CaptureDockPage dock={dock} />);
