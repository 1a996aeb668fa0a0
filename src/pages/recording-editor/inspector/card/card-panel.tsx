/*
 * Shows the settings of a title card, and switches to the layer panel as soon as one of the card's
 * layers is selected. Card, selected layer, clip count and video settings are read from the editor
 * state in one go, and every change goes back through the card actions with the card's id.
 * Selecting a layer in the list therefore changes the editor's selection, which in turn replaces
 * this panel.
 */
import type { FillerBlock, FillerLayer } from '#contracts/project/filler-block';
import { clamp } from '#render-model/base/numbers';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { ImageLayerIcon, TextLayerIcon } from '#ui-kit/icons/layer-icons.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import { getActions } from '../../actions/editor-actions';
import { findById } from '../../document/pieces';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { InspectorPanel, LinkRow, type PanelProps, SoftDivider } from '../inspector-panel';
import { AddLayerMenu } from './add-layer-menu';
import { CardBackgroundField } from './card-background-field';
import { CardLayerPanel } from './card-layer-panel';

const ANIMATION_STYLES = listOptions<NonNullable<FillerBlock['animationStyle']>>({
  fade: 'Fade',
  slide: 'Slide',
  none: 'None',
});
/**
 * Used both for the input's limits and for clamping the shown value, so the two cannot drift
 * apart.
 */
const ANIMATION_SECONDS = { min: 0.1, max: 5, step: 0.1 };

/**
 * Text made up of spaces counts as empty and is listed as "Text", so the row always has a readable
 * name. An image layer without a source gets an icon in place of a thumbnail.
 */
function describeLayer(layer: FillerLayer) {
  if (layer.type === 'text') return { name: layer.text.trim() || 'Text', thumbnail: { badge: <TextLayerIcon /> } };
  return { name: 'Image', thumbnail: layer.src ? { src: layer.src } : { badge: <ImageLayerIcon /> } };
}

/** Settings of a title card, or of its selected layer. */
export function FillerBlockSettingsPanel({ editor, id }: PanelProps) {
  const { cards } = getActions(editor);
  const { card, layerId, segmentCount, videoSettings } = useShallowEditorState(editor, ({ document, selection }) => ({
    card: findById(document.fillerBlocks, id),
    layerId: selection.selectedFillerLayer,
    segmentCount: document.videoSegments.length,
    videoSettings: document.settings.video,
  }));
  // The id may no longer match a card, in which case there is nothing to edit.
  if (!card) return null;
  const layers = getFillerLayers(card);
  const selectedLayer = findById(layers, layerId);
  // The key remounts the panel when another layer is selected, so that no local state of the
  // previous layer carries over. A layer id that is not on this card finds nothing, and the card's
  // own settings appear.
  if (selectedLayer) return <CardLayerPanel key={layerId} editor={editor} card={card} layer={selectedLayer} />;

  // Cards without stored animation values are shown as fading for one second; the defaults are not
  // written to the project.
  const { sequenceIndex, animationStyle = 'fade', animationDuration = 1 } = card;
  const timeCaption = animationStyle === 'slide' ? 'Slide Time' : 'Fade Time';
  // A transition has clips on both sides. With three clips, indexes 1 and 2 are transitions, while
  // 0 lies before the first clip and 3 after the last.
  const isTransition = sequenceIndex > 0 && sequenceIndex < segmentCount;
  // The duration is rounded and clamped for display only: a stored 0.04 is shown as 0.1 and 7.26
  // as 5, and the project changes only when the user edits the field.
  return (
    <InspectorPanel
      editor={editor}
      title={isTransition ? 'Transition Settings' : 'Block Settings'}
      onDelete={() => cards.remove(id)}
    >
      <CardBackgroundField card={card} videoSettings={videoSettings} onChange={(patch) => cards.update(id, patch)} />
      <SoftDivider />
      <FieldGroup label="Block Layers">
        {layers.map((layer) => (
          <LinkRow key={layer.id} {...describeLayer(layer)} onClick={() => cards.selectLayer(id, layer.id)} />
        ))}
        <AddLayerMenu onAdd={(type) => cards.addLayer(id, type)} />
      </FieldGroup>
      <SoftDivider />
      <FieldGroup label="Animation">
        <Switcher
          options={ANIMATION_STYLES}
          value={animationStyle}
          onChange={(animationStyle) => cards.update(id, { animationStyle })}
        />
        {animationStyle !== 'none' && (
          <NumberInput
            {...ANIMATION_SECONDS}
            label={timeCaption}
            showLabel={false}
            inlineLabel="s."
            unit={timeCaption}
            value={clamp(Number(animationDuration.toFixed(1)), ANIMATION_SECONDS.min, ANIMATION_SECONDS.max)}
            onChange={(animationDuration) => cards.update(id, { animationDuration })}
          />
        )}
      </FieldGroup>
    </InspectorPanel>
  );
}
