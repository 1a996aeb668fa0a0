import type { Rectangle, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import { createStore, type Store } from '#page-services/store';
import type { Edit } from '../document/recording-project';
import type { FillerTimelinePosition } from './playback/preview-position';

/** Positions on the stage, which is the box of the displayed canvas. In CSS pixels, unless stated otherwise. */
export interface StageGeometry extends Size {
  /** Size of the composition, in its own units. */
  logicalSize: Size;
  /** Area of the whole composition. It extends beyond the stage if the composition is cropped. */
  canvas: Rectangle;
  /** Area of the video without a zoom. */
  video: Rectangle;
}

/** State that the drawing of the preview shares with the editing layers over it. */
interface StageState {
  geometry: StageGeometry | null;
  /** True once a complete frame was drawn. Earlier ones may lack the wallpaper. */
  isComplete: boolean;
  /** Area of the video including the zoom. Overlays are placed in fractions of this area. */
  frame: Rectangle | null;
  time: VideoTime;
  card: FillerTimelinePosition | null;
  /** Horizontal shift of the title card during its transition, in units of the composition. */
  cardShift: number;
  /** Edit by the current drag. It is drawn at once, but applied to the project only at the release. */
  draft: Edit | null;
  /** Time in the title card at which its animations stand still while a layer is dragged. */
  frozenOffsetSeconds: number | null;
  /** Id of the title card's layer whose text is being edited. */
  typedLayerId: string | null;
}

export type StageStore = Store<StageState>;

export const createStageStore = (): StageStore =>
  createStore<StageState>({
    geometry: null,
    isComplete: false,
    frame: null,
    time: 0,
    card: null,
    cardShift: 0,
    draft: null,
    frozenOffsetSeconds: null,
    typedLayerId: null,
  });
