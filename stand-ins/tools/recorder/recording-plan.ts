import type { Rectangle } from '../../desktop/desktop-records';
import { toScreenPixels } from '../screen-geometry';
import { listWindows, type PictureSource } from '../screen-program';
import type { SystemState } from '../system-state';

/** Configuration of the recorder, passed as its only argument. */
export interface RecorderConfig {
  type: 'display' | 'window';
  windowId?: number;
  displayId?: number;
  /** Recorded area, in points from the display's corner. */
  cropRect?: Rectangle;
  fps: number;
  resolution: string;
  microphoneDeviceId?: string;
  outputPath: string;
}

export interface RecordingPlan {
  source: PictureSource;
  /** Recorded area in global points. Null for a window, which is recorded without its surroundings. */
  area: Rectangle | null;
  framesPerSecond: number;
  /** The video's size if it is smaller than the source. */
  size: { width: number; height: number } | null;
  /** Pitch of the microphone's test tone; 0 without a microphone or with a sound file. */
  pitchHz: number;
  /** Sound file that the microphone plays instead of the test tone. */
  soundFile: string | null;
}

/** An error that prevents a recording. Programs read the code, people the message. */
export class RecorderError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

const LONGEST_SIDES: Record<string, number> = { '720p': 1280, '1080p': 1920, '1440p': 2560, '4k': 3840 };

function findSource(system: SystemState, config: RecorderConfig) {
  if (config.type === 'window') {
    const window = listWindows().find(({ id }) => id === config.windowId);
    if (!window) throw new RecorderError('window-not-found', `There is no window ${config.windowId} on the screen.`);
    return { source: window.id, size: window, area: null };
  }
  const display = system.displays.find(({ id }) => id === config.displayId);
  if (!display) throw new RecorderError('display-not-found', `There is no display ${config.displayId}.`);
  const { cropRect } = config;
  const area = cropRect
    ? { ...cropRect, x: display.bounds.x + cropRect.x, y: display.bounds.y + cropRect.y }
    : display.bounds;
  const source = toScreenPixels(system, area);
  return { source, size: source, area };
}

/** Rounds to an even number, since video stores colours for blocks of two by two pixels. */
const toEven = (pixels: number) => Math.max(2, 2 * Math.round(pixels / 2));

export function planRecording(system: SystemState, config: RecorderConfig): RecordingPlan {
  if (!system.canCaptureScreen) throw new RecorderError('permission-denied', 'The screen may not be recorded.');
  const longestSide = LONGEST_SIDES[config.resolution];
  if (!longestSide) throw new RecorderError('invalid-config', `The resolution "${config.resolution}" is unknown.`);
  if (!(config.fps > 0))
    throw new RecorderError('invalid-config', `"${config.fps}" frames a second can't be recorded.`);
  const microphone = system.microphones.findIndex(({ id }) => id === config.microphoneDeviceId);
  if (config.microphoneDeviceId !== undefined && microphone < 0)
    throw new RecorderError('microphone-not-found', `The microphone "${config.microphoneDeviceId}" is not connected.`);

  const { source, size, area } = findSource(system, config);
  const scale = longestSide / Math.max(size.width, size.height);
  const soundFile = (microphone >= 0 && process.env.LUMAREK_MICROPHONE_FILE) || null;
  return {
    source,
    area,
    framesPerSecond: config.fps,
    size: scale < 1 ? { width: toEven(size.width * scale), height: toEven(size.height * scale) } : null,
    pitchHz: soundFile ? 0 : 440 * (microphone + 1),
    soundFile,
  };
}
