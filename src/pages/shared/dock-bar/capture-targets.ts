import type { ComponentType } from 'react';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { AreaIcon, type DockIconProps, FullScreenIcon, WindowIcon } from './icons/dock-icons';

interface CaptureTarget {
  mode: CaptureMode;
  label: string;
  /** Key that selects this target, without modifiers. */
  shortcut: string;
  Icon: ComponentType<DockIconProps>;
}

/** Targets of recordings and screenshots, in the order of the bar's buttons. */
export const captureTargets: readonly CaptureTarget[] = [
  { mode: 'full-screen', label: 'Display', shortcut: 'D', Icon: FullScreenIcon },
  { mode: 'window', label: 'Window', shortcut: 'W', Icon: WindowIcon },
  { mode: 'area', label: 'Area', shortcut: 'A', Icon: AreaIcon },
];
