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
  /** The area is being recorded: the overlay only frames it. */
  isLocked: boolean;
  /** Null while the pointer is elsewhere. */
  pointer: Point | null;
  pointerShape: PointerShape;
  /** The size of the overlay's display, in points. */
  display: Size;
  /** The stored area that the selection shows, by its place in the list. */
  presetSlot: number | null;
  /** What has been typed into a field that still has the focus. */
  typed: { name: CoordinateName; text: string } | null;
  /** An input method, as for Japanese, is making a text of what was typed. */
  isComposing: boolean;
  hasInstructions: boolean;
  hasShortcutHelp: boolean;
  isShortcutHelpExpanded: boolean;
  hasGrid: boolean;
  hasLoupe: boolean;
  loupeScreenshot: LoupeScreenshot | null;
  /** The newest one heard of: events about older pictures are ignored. */
  loupeGeneration: number;
  /** The shade over the screen is drawn anew, and may fade in again, whenever this changes. */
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

/** The one record behind the overlay. What a person does with it are functions that take it first. */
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

  /** The display in page pixels. The window's own size is rounded to whole ones. */
  get viewport(): Size {
    const { width, height } = this.state.display;
    return { width: width / APP_ZOOM_FACTOR, height: height / APP_ZOOM_FACTOR };
  }

  /** Selects an area for good: whoever waits for one goes on with it. Null says that nothing is selected any more. */
  commit(selection: PageRectangle | null, presetSlot: number | null = null): void {
    this.update({ selection, presetSlot });
    offeredBridge().sendAreaSelection?.(selection && toDisplayRect(selection));
  }

  /** From the first drawing on, the overlay no longer follows the pointer to other displays. */
  reportDrawing(isDrawing: boolean): void {
    if (isDrawing === this.isDrawingReported) return;
    this.isDrawingReported = isDrawing;
    offeredBridge().sendAreaDrawingActive?.(isDrawing);
  }
}

export const useAreaOverlayState = (overlay: AreaOverlay): Readonly<AreaOverlayState> =>
  useSyncExternalStore(overlay.subscribe, () => overlay.state);
