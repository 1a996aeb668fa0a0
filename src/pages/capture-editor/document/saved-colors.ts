/*
 * Adds a colour to the document's saved colours, or returns the same document if a swatch or saved
 * colour already matches.
 */
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { CAPTURE_SWATCH_COLORS } from './capture-defaults';

export function addSavedColor(document: CaptureManifest, color: string): CaptureManifest {
  const known = [...CAPTURE_SWATCH_COLORS, ...document.savedColors];
  // Ignores case, so `#ffaa00` matches `#FFAA00`.
  const isKnown = known.some((other) => other.toUpperCase() === color.toUpperCase());
  return isKnown ? document : { ...document, savedColors: [...document.savedColors, color] };
}
