import type { Point } from '#contracts/base/geometry';

/** The overlay on which a person selects an area of the screen. */
export interface AreaSelectionService {
  /** False while the overlay only frames the area that is recorded. */
  readonly isAreaSelectionShown: boolean;
  /** The corner of the overlay's display in global points, also after the selection; null before the first one. */
  readonly activeAreaDisplayOrigin: Point | null;
  /** Takes the overlay off the screen and keeps it for the next selection. */
  parkAreaSelectionWindow(): void;
  /** A person gives up, or only leaves a field of the overlay. */
  handleEscape(): void;
  /** Closes the overlay for good. */
  destroyAreaSelectionWindow(): void;
}

/** The overlays on which a person picks a window or a display. */
export interface PickerService {
  readonly isWindowPickerShown: boolean;
  readonly isDisplayPickerShown: boolean;
  /** Takes the window picker off the screen and keeps it for the next time. */
  hideWindowSelectionOverlay(): void;
  closeWindowSelectionOverlay(): void;
  closeDisplaySelectionOverlay(): void;
  /** The person gives up: the dock hears of it. */
  cancelWindowSelection(): void;
  cancelDisplaySelection(): void;
}
