/** Models the edits of a test screenshot with a grid of words, and compares them with pictures. */
import { FatalError, until } from '../../stand-ins/desktop/remote/deadline';
import type { ScreenshotEditor } from './screenshot-editor';
import { hasMargin, PLACE_COUNT, pointIn, readWordGrid } from './word-grid';

/**
 * Edits of a screenshot. `places` has a letter for each place in the grid of words: its word, a mark, or a blur.
 * Capital letters are pixels of the picture, lower-case ones are layers. Each edit creates a new object, and undo
 * restores the old one.
 */
export interface Edits {
  readonly places: string;
  /** True if there is a wallpaper around the picture. */
  readonly isFramed: boolean;
  /** Width of the wallpaper that earlier saves have drawn into the picture. */
  readonly marginPx: number;
}

export const NOTHING: Edits = { places: ' '.repeat(PLACE_COUNT), isFramed: false, marginPx: 0 };
/** Default width of a new frame. */
export const FRAME_PX = 64;

const outerPx = ({ isFramed, marginPx }: Edits) => marginPx + (isFramed ? FRAME_PX : 0);
export const burnIn = (edits: Edits): Edits => ({
  places: edits.places.toUpperCase(),
  isFramed: false,
  marginPx: outerPx(edits),
});
/** Returns the edits without layers and frame. */
export const pixelsOf = ({ places, marginPx }: Edits): Edits => ({
  places: places.replaceAll(/[a-z]/g, ' '),
  isFramed: false,
  marginPx,
});
export const shows = async (picture: Buffer, edits: Edits) =>
  (await hasMargin(picture, outerPx(edits))) &&
  (await readWordGrid(picture, outerPx(edits))) === edits.places.toLowerCase();
export const describe = (contents: Edits[]) =>
  [...new Set(contents.map((edits) => JSON.stringify(edits)))].join(' or ');
const countLayers = ({ places }: Edits) => places.replaceAll(/[^a-z]/g, '').length;

/** Returns the places in the grid of words that have one of these letters. */
export const placesWith = ({ places }: Edits, letters: RegExp) =>
  [...places].flatMap((letter, place) => (letters.test(letter) ? place : []));

export const put = (edits: Edits, place: number, letter: string): Edits => ({
  ...edits,
  places: edits.places.slice(0, place) + letter + edits.places.slice(place + 1),
});

/** Returns a position inside a place of the grid of words, in fractions of the canvas. */
export const pointOf = (edits: Edits, place: number, across = 0.5, down = 0.5) =>
  pointIn(place, across, down, outerPx(edits));

/**
 * Waits until the editor shows one of these contents, and returns it. While the editor opens, blurred words must never
 * be readable.
 */
export function expectOneOf(editor: ScreenshotEditor, contents: Edits[], isOpening = false): Promise<Edits> {
  return until(`the editor to show ${describe(contents)}`, async () => {
    const [picture, layerCount] = [await editor.pictureOfCanvas(), await editor.countLayers()];
    for (const edits of contents) if (countLayers(edits) === layerCount && (await shows(picture, edits))) return edits;
    const shown = await readWordGrid(picture, outerPx(contents[0]!));
    const isSecret = (place: number) => contents.every(({ places }) => /b/i.test(places[place]!));
    const isReadable = await hasMargin(picture, outerPx(contents[0]!));
    const isTold = isReadable && [...shown].some((letter, place) => letter === ' ' && isSecret(place));
    const message = `It shows "${shown}" with ${layerCount} layers.`;
    throw isOpening && isTold
      ? new FatalError(`${message} A blur must hide its word from the start.`)
      : new Error(message);
  });
}
