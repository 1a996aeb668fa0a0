import type { Rectangle, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import { createStore, type Store } from '#page-services/store';
import type { Edit } from '../document/recording-project';
import type { FillerTimelinePosition } from './playback/preview-position';

/** Where things show on the stage, the box of the displayed canvas. All in its CSS pixels unless said otherwise. */
export interface StageGeometry extends Size {
  /** The composition in its own units. */
  logicalSize: Size;
  /** The whole composition. It reaches beyond the stage when it is cropped. */
  canvas: Rectangle;
  /** The video without a zoom. */
  video: Rectangle;
}

/** What the compositor and the layers that lie over its picture tell each other. */
interface StageState {
  geometry: StageGeometry | null;
  /** A frame has been drawn with all that belongs to it. Before that, the video can lack its wallpaper. */
  isComplete: boolean;
  /** The video as the zoom camera shows it: overlays are placed in fractions of it. */
  frame: Rectangle | null;
  time: VideoTime;
  card: FillerTimelinePosition | null;
  /** How far the card has slid aside, in the units of the composition. */
  cardShift: number;
  /** What a drag has done so far. It is drawn, and goes into the project at the release. */
  draft: Edit | null;
  /** While a layer of a title card is dragged, the layers' animations stand still at this offset into the card. */
  frozenOffsetSeconds: number | null;
  /** The layer of a title card that is being typed into. */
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
