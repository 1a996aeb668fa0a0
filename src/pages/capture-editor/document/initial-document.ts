import type { Size } from '#contracts/base/geometry';
import type { CaptureEditorLaunchData, InitialFrameStyle } from '#contracts/editing/editor-launch';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { isFiniteNumber } from '#render-model/base/numbers';
import { resolvePixelCropRect } from '#render-model/frame/canvas-crop';
import { layoutCaptureFrame, resolveVisibleSource } from '#render-model/screenshot/capture-frame-layout';
import { resolveAutoCaptureFramePadding } from '#render-model/screenshot/capture-framing';
import {
  AREA_CAPTURE_EDIT_SETTINGS,
  DEFAULT_CAPTURE_EXPORT_SETTINGS,
  DEFAULT_CAPTURE_GLOBAL_COLOR,
  DEFAULT_CAPTURE_SETTINGS,
} from './capture-defaults';
import { flattenCaptureManifest, resetExportScale } from './flatten';
import { changeSettings } from './framing';
import { readStoredManifest } from './stored-manifest';

function chooseNewSettings(launch: CaptureEditorLaunchData): ProjectSettings {
  if (launch.defaultSource === 'area-capture-edit') return AREA_CAPTURE_EDIT_SETTINGS;
  const { video, background } = DEFAULT_CAPTURE_SETTINGS;
  return {
    video: { ...video, padding: resolveAutoCaptureFramePadding(launch.pngDimensions) },
    background: launch.startWithSystemWallpaper ? background : { ...background, wallpaperId: 'custom-1' },
  };
}

const createNewDocument = (launch: CaptureEditorLaunchData, captureTimestamp: number): CaptureManifest => ({
  pngPath: launch.pngPath,
  pngDimensions: launch.pngDimensions,
  displayDimensions: launch.displayDimensions ?? null,
  captureTimestamp,
  settings: chooseNewSettings(launch),
  imageOverlays: [],
  blurOverlays: [],
  shapeOverlays: [],
  textOverlays: [],
  annotations: [],
  nextShapeNumber: 1,
  exportSettings: DEFAULT_CAPTURE_EXPORT_SETTINGS,
  globalColor: DEFAULT_CAPTURE_GLOBAL_COLOR,
  savedColors: [],
  cropRegionSource: null,
});

const isSameSize = (a: Size, b: Size) => a.width === b.width && a.height === b.height;

/** Returns the export scale at which the exported picture is as large as the PNG, or undefined if there is none. */
const findScaleOfOutput = (stored: CaptureManifest, pngSize: Size): number | undefined =>
  [1, stored.exportSettings.scale].find((scale) => {
    const frame = layoutCaptureFrame(stored.settings, resolveVisibleSource(stored), scale);
    return isSameSize(resolvePixelCropRect(stored.canvasCropRegion, frame.width, frame.height) ?? frame, pngSize);
  });

/**
 * Returns the document without frame and layers if the PNG already shows them, else null. Save writes the PNG first and
 * the document second. After a crash between the two, drawing the edits again would show everything twice.
 */
function flattenIfComposed(
  { composedFingerprint, ...stored }: CaptureManifest,
  { pngDimensions, pngFingerprint }: CaptureEditorLaunchData,
): CaptureManifest | null {
  if (!pngDimensions) return null;
  const scale = findScaleOfOutput(stored, pngDimensions);
  // Whether the PNG is as large as the finished picture, and so probably contains the edits already. Some stored
  // documents have no fingerprint to compare.
  const hasSizeOfOutput =
    scale !== undefined && stored.pngDimensions !== null && !isSameSize(stored.pngDimensions, pngDimensions);
  const isComposed = composedFingerprint !== undefined && composedFingerprint === pngFingerprint;
  if (!isComposed && !hasSizeOfOutput) return null;
  return flattenCaptureManifest(scale === 1 ? stored : resetExportScale(stored), pngDimensions);
}

function openStoredDocument(launch: CaptureEditorLaunchData, captureTimestamp: number): CaptureManifest {
  const { pngPath, pngDimensions, displayDimensions } = launch;
  const stored = { ...readStoredManifest(launch.manifest, captureTimestamp), pngPath };
  const flattened = flattenIfComposed(stored, launch);
  if (flattened) return flattened;
  const { composedFingerprint: _, ...edits } = stored;
  return {
    ...edits,
    pngDimensions: pngDimensions ?? edits.pngDimensions,
    displayDimensions: displayDimensions ?? edits.displayDimensions,
  };
}

function applyFrameStyle(document: CaptureManifest, { padding, borderRadius }: InitialFrameStyle): CaptureManifest {
  const video = {
    ...document.settings.video,
    ...(isFiniteNumber(padding) && { padding }),
    ...(isFiniteNumber(borderRadius) && { borderRadius }),
  };
  return changeSettings(document, { video });
}

/** Returns the first document of an editor window. Throws a message for the user if the stored one can't be read. */
export function buildInitialDocument(launch: CaptureEditorLaunchData): CaptureManifest {
  const build = launch.manifest === null ? createNewDocument : openStoredDocument;
  const document = build(launch, launch.captureTimestamp ?? Date.now());
  return launch.initialFrameStyle ? applyFrameStyle(document, launch.initialFrameStyle) : document;
}
