/*
 * Checks in a browser, where text can be measured, that long title card texts without spaces
 * arrive in the native manifest with line breaks. One scene holds a card with its own text, a card
 * with a text layer and an English card that must stay as it is. The broken lines are then
 * measured again with the same font.
 */
import { expect, test } from 'vitest';
import { createSampleScene, createSampleSettings } from '#export-engine/testing/sample-scene';
import { getMeasurer } from '#render-model/text/text-layout';
import { adaptSceneToHelper } from './adapt-scene';
import { buildNativeExportManifest } from './native-export-manifest';

test('the manifest has the line breaks of a title card that is written without blanks', () => {
  const title = '新しい画面録画機能を、本日より「すべてのお客様」にご利用いただけるようになりました。';
  const card = { id: 'own', sequenceIndex: 0, duration: 2, text: title, textFontSize: 96 };
  const english = { ...card, id: 'english', text: 'A new way to record your screen, from today on, for everybody' };
  const [layer] = [{ id: 'text', type: 'text', text: title, fontSize: 48, width: 600 } as never];
  const scene = createSampleScene(['/a.mp4'], {
    settings: createSampleSettings({ aspectRatio: '16:9' }),
    fillerBlocks: [card, english, { ...card, id: 'layers', layers: [layer] }],
  });
  const { overlayPlan } = buildNativeExportManifest({
    scene: adaptSceneToHelper(scene),
    assetManifest: { schemaVersion: 1, entries: [] },
  });
  const find = (id: string) => overlayPlan.fillerBlocks.find((block) => block.id === id);

  expect(find('english')).toMatchObject(english);
  const [layered] = find('layers')!.layers!;
  // The card's own text may use the canvas width less 48 pixels, the layer its own 600. At roughly
  // one em for each of the 42 characters, the text needs about 4000 pixels at size 96, so both
  // have to break.
  for (const [text, fontSize, width] of [
    [find('own')!.text!, 96, 1920 - 48],
    [layered?.type === 'text' ? layered.text : '', 48, 600],
  ] as const) {
    const lines = text.split('\n');
    // A break may neither replace nor drop a character.
    expect(lines.join('')).toBe(title);
    const measurer = getMeasurer()!;
    measurer.font = `400 ${fontSize}px "Inter Variable", Inter, Arial, sans-serif`;
    const widths = lines.map((line) => measurer.measureText(line).width);
    expect(Math.max(...widths)).toBeLessThanOrEqual(width);
    // Only the last line of a text may be short.
    expect(Math.min(...widths.slice(0, -1))).toBeGreaterThan(width / 2);
    // No line may begin with a comma, full stop or closing bracket, or end with an opening
    // bracket.
    for (const line of lines) expect(line).toMatch(/^[^、。」].*[^「]$/);
  }
});
