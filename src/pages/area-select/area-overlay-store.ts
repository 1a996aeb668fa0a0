import { useSyncExternalStore } from 'react';
import { APP_ZOOM_FACTOR, type PageRectangle, type Point, type Size } from '#contracts/base/geometry';
import type { LoupeScreenshot } from '#contracts/capture/area-selection';
import { offeredBridge } from '#page-services/page-bridge';
import { toDisplayRect } from './area-geometry';
import type { PointerShape } from './drag-mode';
import type { Drag } from './drag-selection';
import type { PresetPanel } from './toolbar/preset-panel';

export type CoordinateName = 'x' | 'y' | 'width' | 'height';

export interface AreaOverlayState {
  selection: PageRectangle | null;
  drag: Drag | null;
  /** Whether the area is being recorded. The overlay then only shows its frame. */
  isLocked: boolean;
  /** Pointer position, or null while the pointer is outside the overlay. */
  pointer: Point | null;
  pointerShape: PointerShape;
  /** Size of the overlay's display in points. */
  display: Size;
  /** Index of the selected stored area, or null for a drawn selection. */
  presetSlot: number | null;
  /** Text that the user is typing in one of the coordinate fields. */
  typed: { name: CoordinateName; text: string } | null;
  /** Whether an input method, such as for Japanese, is composing text. */
  isComposing: boolean;
  hasInstructions: boolean;
  hasShortcutHelp: boolean;
  isShortcutHelpExpanded: boolean;
  hasGrid: boolean;
  hasLoupe: boolean;
  loupeScreenshot: LoupeScreenshot | null;
  /** Number of the latest screenshot for the loupe. Events about earlier ones are ignored. */
  loupeGeneration: number;
  /** React key of the shade over the screen. A change renders the shade again. */
  shadeGeneration: number;
  isShadeFadingIn: boolean;
  presetPanel: PresetPanel | null;
}

const initialState = (): AreaOverlayState => ({
  selection: null,
  drag: null,
  isLocked: false,
  pointer: null,
  pointerShape: 'crosshair',
  display: { width: screen.width, height: screen.height },
  presetSlot: null,
  typed: null,
  isComposing: false,
  hasInstructions: false,
  hasShortcutHelp: false,
  isShortcutHelpExpanded: false,
  hasGrid: true,
  hasLoupe: false,
  loupeScreenshot: null,
  loupeGeneration: -1,
  shadeGeneration: 0,
  isShadeFadingIn: true,
  presetPanel: null,
});

/** State of the area selection's overlay, passed to the functions for user actions. */
export class AreaOverlay {
  private current: AreaOverlayState;
  private readonly listeners = new Set<() => void>();
  private isDrawingReported = false;

  constructor(initial: Partial<AreaOverlayState> = {}) {
    this.current = { ...initialState(), ...initial };
  }

  get state(): Readonly<AreaOverlayState> {
    return this.current;
  }

  update(changes: Partial<AreaOverlayState>): void {
    this.current = { ...this.current, ...changes };
    for (const listener of this.listeners) listener();
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  /** Size of the display in CSS pixels, which is more precise than the window's rounded size. */
  get viewport(): Size {
    const { width, height } = this.state.display;
    return { width: width / APP_ZOOM_FACTOR, height: height / APP_ZOOM_FACTOR };
  }

  /** Sets the selection and reports it to the main process. Null clears the selection. */
  commit(selection: PageRectangle | null, presetSlot: number | null = null): void {
    this.update({ selection, presetSlot });
    offeredBridge().sendAreaSelection?.(selection && toDisplayRect(selection));
  }

  /** Reports whether the user is drawing. The overlay then stops following the pointer to other displays. */
  reportDrawing(isDrawing: boolean): void {
    if (isDrawing === this.isDrawingReported) return;
    this.isDrawingReported = isDrawing;
    offeredBridge().sendAreaDrawingActive?.(isDrawing);
  }
}

export const useAreaOverlayState = (overlay: AreaOverlay): Readonly<AreaOverlayState> =>
  useSyncExternalStore(overlay.subscribe, () => overlay.state);
