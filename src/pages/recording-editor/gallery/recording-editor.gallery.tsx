/*
 * Defines the states in which the gallery shows the recording editor, keyed by picture name. An
 * entry hands `page` a setup function that receives the editor and its actions, and in some cases
 * options such as a camera, a page size or a selector to press. Setups inside `afterEveryBlock`
 * count on a filled project, so they take its first text overlay or zoom without checking that
 * there is one.
 */
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import { afterEveryBlock, everyBlock, firstCardText, page, segmentId } from './editor-page';

export default {
  empty: page(null),
  loaded: page(() => {}),
  'every-block': page(everyBlock, { hasCamera: true }),
  'segment-selected': page(afterEveryBlock((editor, { segments }) => segments.select(segmentId(editor, 1)))),
  'text-selected': page(
    afterEveryBlock((editor, { overlays }) => overlays.text.openSettings(editor.getDocument().textOverlays[0]!.id)),
  ),
  'zoom-selected': page(
    afterEveryBlock((editor, { zooms, transport }) => {
      zooms.select(editor.getDocument().zoomPoints[0]!.id);
      transport.seek(11);
    }),
  ),
  crop: page((_editor, { crop }) => {
    crop.toggle();
    // Fractions of the video: the region spans 0.16 to 0.72 across and 0.07 to 0.75 down, so it
    // stays inside the frame.
    crop.setRegion({ x: 0.16, y: 0.07, width: 0.56, height: 0.68 });
  }),
  'title-card': page(
    afterEveryBlock((editor, { cards, transport }) => {
      cards.selectLayer(...firstCardText(editor));
      transport.seekFromTimeline(18, { timelineTime: 20.5 });
    }),
  ),
  'add-asset': page(everyBlock, { press: 'text="Add new asset"' }),
  recovered: page((_editor, _actions, { overlays }) => {
    const recoveryNotice =
      'The saved project was unavailable, so Lumarek restored the original media with the latest recoverable edits.';
    overlays.update({ recoveryNotice, proxyProgress: { phase: 'encoding', progress: 0.4 } });
  }),
  'video-drop': page(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([], 'film.mp4'));
    // Repeats the event, because the page listens to events only after its first render.
    setInterval(() => dispatchEvent(new DragEvent('dragenter', { dataTransfer })), 200);
  }),
  narrow: page(everyBlock, { hasCamera: true, width: 1280, height: 850 }),
} satisfies Pictures;
