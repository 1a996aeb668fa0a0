import type { RecordingStartRequest } from './recording-start';

/**
 * What recordings and screenshots do for the rest of the dock: its bar, its commands and its dialogs. The files behind
 * it import the dock's views and targets, so these reach them through here.
 */
export interface DockRecording {
  /** Listens to the main process and follows the dock's state. Gives the function that stops it. */
  start(): () => void;

  /** The bar's Record button. The devices default to the chosen ones. */
  handleRecord(micId?: string | null, cameraId?: string | null): Promise<void>;
  takeScreenshot(): Promise<void>;
  beginRecordingOrCountdown(request: RecordingStartRequest): Promise<void>;
  cancelCountdown(): void;
  /** Tells the person why nothing is recorded. The label stands in for an error without a message. */
  handleRecordingStartFailure(label: string, error: unknown): void;

  stopRecording(): Promise<void>;
  pauseRecording(): void;
  resumeRecording(): void;
  restartRecording(): Promise<void>;
  discardRecording(): Promise<void>;
  toggleDrawing(): Promise<void>;
  changeDrawingColor(color: string): void;
  closeDock(): Promise<void>;

  selectCamera(cameraId: string | null): void;
  /** The pointer has reached the bar: a recording may be near. */
  warmSelectedCamera(): void;
  warmCameraForPicker(): void;
}
