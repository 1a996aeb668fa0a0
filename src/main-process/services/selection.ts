/** The overlay on which a person selects an area of the screen. */
export interface AreaSelectionService {
  readonly isAreaSelectionShown: boolean;
  /** Takes the overlay off the screen and keeps it for the next selection. */
  parkAreaSelectionWindow(): void;
  /** The same for a person who gives up: the dock hears of it. */
  cancelAreaSelection(): void;
}

/** The overlays on which a person picks a window or a display. */
export interface PickerService {
  readonly isWindowPickerShown: boolean;
  readonly isDisplayPickerShown: boolean;
  closeWindowSelectionOverlay(): void;
  cancelWindowSelection(): void;
  cancelDisplaySelection(): void;
}
