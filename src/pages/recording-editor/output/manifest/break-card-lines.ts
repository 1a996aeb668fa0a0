/*
 * Measures title card texts that lack spaces and writes the resulting lines back with explicit
 * line breaks. The cards are copied, so the given scene keeps its texts. Without a measurer the
 * scene is returned unbroken.
 */
import type { ExportScene } from '#contracts/export/export-scene';
import type { FillerLayer } from '#contracts/project/filler-block';
import { resolveExportLayoutSize } from '#export-engine/plan/output-size';
import { lacksBlanks } from '#render-model/text/line-breaks';
import { getMeasurer } from '#render-model/text/text-layout';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { getTitleCardArea, layoutFillerText } from '#render-model/title-cards/title-card-layout';
import { getCroppedReferenceSize } from '../start/export-scene';

/** Adds line breaks to title cards whose text has no spaces. The native helper only breaks lines at spaces. */
export function breakCardLines(scene: ExportScene): ExportScene {
  const measurer = getMeasurer();
  if (!measurer) return scene;
  const size = resolveExportLayoutSize(scene.settings.video, getCroppedReferenceSize(scene));
  const fillerBlocks = scene.fillerBlocks.map((card) => {
    const breakLines = (layer: FillerLayer): FillerLayer =>
      layer.type === 'text' && lacksBlanks(layer.text)
        ? { ...layer, text: layoutFillerText(measurer, layer, getTitleCardArea(card, size)).lines.join('\n') }
        : layer;
    // Handles both kinds of card alike, as a list of layers. A card with layers gets the list
    // back, while for one without, only the text of the first layer returns to `card.text`. An
    // empty text leaves the card as it is.
    const layers = getFillerLayers(card).map(breakLines);
    if (card.layers) return { ...card, layers };
    const [ownText] = layers;
    return ownText?.type === 'text' && ownText.text ? { ...card, text: ownText.text } : card;
  });
  return { ...scene, fillerBlocks };
}
