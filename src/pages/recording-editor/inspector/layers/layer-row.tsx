import { ChevronDown, CornerDownRight } from 'lucide-react';
import { memo } from 'react';
import type { OutputRange } from '#render-model/timeline/time-maps';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { NewAssetIcon, type NewAssetIconName } from '../../timeline/menus/asset-menu-item';
import type { TrackType } from '../../timeline/timeline-parts';
import type { Folds } from './folds';
import type { LayerKind } from './layer-groups';
import styles from './layers.module.css';

type RowKind = LayerKind | 'subtitles';

const LOOKS: Record<RowKind, [title: string, icon: NewAssetIconName, iconWhenAlone?: NewAssetIconName]> = {
  segment: ['Video', 'inline-video', 'video-clip'],
  transition: ['Transition', 'transition'],
  scene: ['Scene', 'transition', 'video-clip'],
  zoom: ['Zoom', 'inline-zoom'],
  audio: ['Audio', 'inline-audio', 'microphone'],
  subtitles: ['Subtitles', 'subtitles'],
  camera: ['Camera', 'camera'],
  blur: ['Blur overlay', 'blur'],
  image: ['Image overlay', 'image'],
  text: ['Text overlay', 'text'],
};

/** Returns the length in whole seconds. Rounding errors may leave a sum just short of a second, which still counts. */
export const getWholeSeconds = ({ timelineStart, timelineEnd }: OutputRange): number =>
  Math.floor(Math.max(0, timelineEnd - timelineStart) + 1e-6);

function formatMmSs(whole: number): string {
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

function select(editor: Editor, kind: RowKind, id: string): void {
  const { segments, cards, zooms, audio, camera, overlays } = getActions(editor);
  if (kind === 'blur' || kind === 'image' || kind === 'text') overlays[kind].openFromLayers(id);
  else if (kind !== 'subtitles')
    ({ segment: segments, transition: cards, scene: cards, zoom: zooms, audio, camera })[kind].select(id);
}

/** Props of a row. Only plain values among them change, so that an edit renders only the rows that it affects. */
interface LayerRowProps {
  editor: Editor;
  folds: Folds;
  trackType: TrackType;
  kind: RowKind;
  id: string;
  wholeSeconds: number;
  /**
   * Returns the row's time range when the pointer enters the row. If the range were a prop, each trim would render all
   * later rows again.
   */
  findRange: (id: string) => OutputRange | undefined;
  /** "alone" for the only item of a track, "child" for an overlay under its segment. */
  place: 'alone' | 'listed' | 'child';
  isSelected?: boolean;
  /** Undefined for a row without children. */
  isFolded?: boolean | undefined;
}

export const LayerRow = memo(function LayerRow(props: LayerRowProps) {
  const { editor, folds, trackType, kind, id, wholeSeconds, findRange, place, isSelected, isFolded } = props;
  const [title, icon, iconWhenAlone = icon] = LOOKS[kind];
  const highlight = () => {
    const { timelineStart = 0, timelineEnd = 0 } = findRange(id) ?? {};
    editor.setView({ layersHoverTimeRange: { timelineStart, timelineEnd, trackType } });
  };
  const clearHighlight = () => editor.setView({ layersHoverTimeRange: null });
  return (
    <div
      className={styles.row}
      data-place={place}
      data-selected={isSelected || undefined}
      onPointerEnter={highlight}
      onPointerLeave={clearHighlight}
    >
      {isFolded !== undefined && (
        <button
          type="button"
          className={styles.fold}
          aria-label="Overlays"
          aria-expanded={!isFolded}
          onClick={() => folds.toggle(id)}
        >
          <ChevronDown size={14} className={styles.chevron} />
        </button>
      )}
      <button
        type="button"
        className={styles.opener}
        onClick={() => {
          clearHighlight();
          select(editor, kind, id);
        }}
      >
        {place === 'child' && <CornerDownRight size={14} className={styles.elbow} />}
        <NewAssetIcon name={place === 'alone' ? iconWhenAlone : icon} size={18} />
        <span className={styles.title}>{title}</span>
        <span className={styles.detail}>{formatMmSs(wholeSeconds)}</span>
      </button>
    </div>
  );
});
