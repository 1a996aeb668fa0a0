/*
 * Shows the timeline's blocks as foldable lists, one section per track. `LayersPanel` renders the
 * sections, and each takes its layers from `LAYERS_OF_TRACK` and its collapsed state from the
 * `folds` store, where track names and layer ids share one set of keys. Rows write the hovered
 * time range to the view state, and the panel clears it on unmount. Much of the structure serves
 * to keep an edit from rendering rows that it does not affect.
 */
import { Collapsible } from '@base-ui/react/collapsible';
import { ChevronDown } from 'lucide-react';
import { memo, type ReactNode, useCallback, useEffect } from 'react';
import { getOwn } from '#contracts/base/get-own';
import { useStore } from '#page-services/store';
import { getTimeMaps } from '../../document/derived';
import type { Editor } from '../../editor/editor';
import { getSelectedOverlayId } from '../../editor/selection';
import { useDocument, useEditorState, useShallowEditorState } from '../../editor/use-editor-state';
import { NewAssetIcon, type NewAssetIconName } from '../../timeline/menus/asset-menu-item';
import { formatMinutesSeconds } from '../../timeline/time-labels';
import type { TrackType } from '../../timeline/timeline-parts';
import { areSubtitlesShown, getSubtitleCaptions } from '../../transcript/text/derived-text';
import { Hint } from '../inspector-panel';
import type { Folds } from './folds';
import { LAYERS_OF_TRACK, type Layer } from './layer-groups';
import { getWholeSeconds, LayerRow } from './layer-row';
import styles from './layers.module.css';

const HEADERS: Record<TrackType, [title: string, icon: NewAssetIconName]> = {
  video: ['Video Clips', 'video-clip'],
  zoom: ['Zoom Clips', 'inline-zoom'],
  audio: ['Audio Clips', 'microphone'],
  camera: ['Camera Clips', 'camera'],
};

interface LayersProps {
  editor: Editor;
  folds: Folds;
}

/**
 * Calls the function during its own render, which happens only once the collapsible panel mounts
 * its content. Calling it directly in `Foldable` would build the rows even while they are folded.
 */
const Rows = ({ render }: { render: () => ReactNode }) => render();

/** Renders the rows of a track only while they are visible, because a track may have hundreds. */
const Foldable = ({ isFolded, children }: { isFolded: boolean | undefined; children: () => ReactNode }) => (
  <Collapsible.Root open={!isFolded}>
    <Collapsible.Panel className={styles.foldable}>
      <Rows render={children} />
    </Collapsible.Panel>
  </Collapsible.Root>
);

/**
 * The row spans from the start of the first caption to the end of the last, mapped to the finished
 * video. Without captions both ends fall back to 0. The selector returns a new object each time,
 * so it relies on the shallow comparison to avoid needless renders.
 */
function SubtitlesRow(props: LayersProps) {
  const { isShown, ...range } = useShallowEditorState(props.editor, ({ document }) => {
    const captions = getSubtitleCaptions(document);
    return {
      isShown: areSubtitlesShown(document),
      ...getTimeMaps(document).mapSourceRangeToTimelineRange(
        captions[0]?.startTime ?? 0,
        captions.at(-1)?.endTime ?? 0,
      ),
    };
  });
  return (
    isShown && (
      <LayerRow
        {...props}
        wholeSeconds={getWholeSeconds(range)}
        findRange={() => range}
        trackType="audio"
        kind="subtitles"
        id=""
        place="alone"
      />
    )
  );
}

const LayerSection = memo(function LayerSection({ trackType, ...props }: LayersProps & { trackType: TrackType }) {
  const { editor, folds } = props;
  const layers = useDocument(editor, LAYERS_OF_TRACK[trackType]);
  const folded = useStore(folds.store, (state) => state);
  // Only overlays can be selected here. For any other item, the sidebar shows a panel instead of this list.
  const selectedOverlayId = useEditorState(editor, ({ selection }) =>
    trackType === 'video' ? getSelectedOverlayId(selection) : null,
  );
  // Unfolds the video track when an overlay becomes selected, so the track does not hide the
  // selected row. The effect depends on the selection, not on the fold state, so the user can fold
  // the track again while the overlay stays selected.
  useEffect(() => {
    if (selectedOverlayId !== null) folds.store.update({ [trackType]: false });
  }, [selectedOverlayId, folds, trackType]);
  // Reads the document when called instead of closing over `layers`. The function therefore keeps
  // its identity across edits, which the memoised rows need. Children are flattened in so that
  // overlays are found as well.
  const findRange = useCallback(
    (id: string) =>
      LAYERS_OF_TRACK[trackType](editor.getDocument())
        .flatMap((layer) => [layer, ...(layer.children ?? [])])
        .find((layer) => layer.id === id),
    [editor, trackType],
  );
  // This also leaves out the subtitles row when the audio track has no layers, because that row is
  // part of the section.
  if (layers.length === 0) return null;

  // Only top-level layers count, so one segment with three overlays is still alone. A lone layer
  // gets no header, and its track's fold state is ignored below; otherwise the audio track, folded
  // by default, would hide its single row with no button to reveal it.
  const isAlone = layers.length === 1;
  const renderRow = (layer: Layer, isChild: boolean) => (
    <LayerRow
      key={layer.id}
      editor={editor}
      folds={folds}
      trackType={trackType}
      kind={layer.kind}
      id={layer.id}
      wholeSeconds={getWholeSeconds(layer)}
      findRange={findRange}
      place={isChild ? 'child' : isAlone ? 'alone' : 'listed'}
      isSelected={layer.id === selectedOverlayId}
      isFolded={layer.children?.length ? Boolean(getOwn(folded, layer.id)) : undefined}
    />
  );
  // A layer with children yields two siblings, its row and the foldable list, so the list needs a
  // key different from the layer's id. `flatMap` merges these pairs with the single rows.
  const renderLayer = (layer: Layer) =>
    layer.children?.length
      ? [
          renderRow(layer, false),
          <Foldable key={`under ${layer.id}`} isFolded={getOwn(folded, layer.id)}>
            {() => layer.children?.map((child) => renderRow(child, true))}
          </Foldable>,
        ]
      : renderRow(layer, false);
  const [title, icon] = HEADERS[trackType];
  return (
    <div className={styles.section}>
      {!isAlone && (
        <button
          type="button"
          className={styles.header}
          aria-expanded={!folded[trackType]}
          onClick={() => folds.toggle(trackType)}
        >
          <NewAssetIcon name={icon} size={18} />
          <span className={styles.title}>{title}</span>
          <span className={styles.detail}>{layers.length} clips</span>
          <ChevronDown size={12} className={styles.chevron} />
        </button>
      )}
      <Foldable isFolded={!isAlone && folded[trackType]}>{() => layers.flatMap(renderLayer)}</Foldable>
      {trackType === 'audio' && <SubtitlesRow {...props} />}
    </div>
  );
});

/** Lists all blocks of the timeline by track. Hovering over a row highlights its time on the timeline. */
export function LayersPanel(props: LayersProps) {
  const { editor } = props;
  // The heading adds a tiny amount to this sum, for the same reason as `getWholeSeconds` does in
  // the rows.
  const seconds = useDocument(editor, (document) => getTimeMaps(document).effectiveDuration);
  // A row that is removed under the pointer gets no leave event, so the highlight would stay on
  // the timeline without this cleanup.
  useEffect(() => () => editor.setView({ layersHoverTimeRange: null }), [editor]);
  return (
    <div className={styles.list}>
      <h2 className={styles.heading}>
        Layers <span className={styles.detail}>{formatMinutesSeconds(seconds + 1e-6)}</span>
      </h2>
      {seconds === 0 && <Hint>No timeline blocks yet</Hint>}
      {(['video', 'zoom', 'audio', 'camera'] as const).map((trackType) => (
        <LayerSection key={trackType} {...props} trackType={trackType} />
      ))}
    </div>
  );
}
