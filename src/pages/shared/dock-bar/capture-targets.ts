import type { ComponentType } from 'react';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { AreaIcon, type DockIconProps, FullScreenIcon, WindowIcon } from './icons/dock-icons';

interface CaptureTarget {
  mode: CaptureMode;
  label: string;
  /** The key that chooses it, without a modifier. */
  shortcut: string;
  Icon: ComponentType<DockIconProps>;
}

/** What can be recorded or captured, in the bar's order. */
export const captureTargets: readonly CaptureTarget[] = [
  { mode: 'full-screen', label: 'Display', shortcut: 'D', Icon: FullScreenIcon },
  { mode: 'window', label: 'Window', shortcut: 'W', Icon: WindowIcon },
  { mode: 'area', label: 'Area', shortcut: 'A', Icon: AreaIcon },
];
