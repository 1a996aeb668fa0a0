import type { CropRegion, CropTarget, Point, Rectangle } from '#contracts/base/geometry';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { createLatestWins } from '#page-services/latest-wins';
import { FULL_CROP_REGION, getEffectiveCanvasCrop, snapCropRegionToPixels } from '#render-model/frame/canvas-crop';
import {
  layoutCaptureFrame,
  resolvePngSize,
  resolveVisibleSource,
} from '#render-model/screenshot/capture-frame-layout';
import { nudgeCropRegion } from '#shared/boxes/crop-geometry.ts';
import { sameRect, toFractions } from '#shared/boxes/unit-geometry.ts';
import { applyBalancedCrop, awaitsBalancedCrop, changeSettings, cropScreenshot, isBalanced } from '../document/framing';
import { naturalSizeOf } from '../geometry/canvas-metrics';
import { captureUrlOf } from '../source/capture-bitmap';
import { computeBalancedCrop } from '../source/source-analysis';
import type { EditorContext } from './editor-context';

const CAPTURE_BALANCE_OFF_DELAY_MS = 360;

/** Whether the canvas can be cropped. Without padding, this would be the same as cropping the screenshot. */
export const canCropCanvas = ({ settings, canvasCropRegion }: CaptureManifest): boolean =>
  settings.video.padding > 0 || getEffectiveCanvasCrop(canvasCropRegion) !== null;

/** Commands for the crops of screenshot and canvas, and for balance (the automatic crop with equal margins). */
export function createCropCommands({ store, view }: EditorContext) {
  const balanceRequests = createLatestWins();
  let balanceOffTimer: ReturnType<typeof setTimeout> | undefined;
  let lastTarget: CropTarget = 'screenshot';
  let hasReportedCrop = false;

  function reportCrop(region: CropRegion | null): void {
    if (!region || hasReportedCrop) return;
    hasReportedCrop = true;
    trackEvent('capture_crop_applied');
  }

  const switchBalance = (enabled: boolean) =>
    store.edit(
      (document) => changeSettings(document, { video: { ...document.settings.video, balance: { enabled } } }),
      'settings',
    );

  function cancelBalanceWork(): void {
    clearTimeout(balanceOffTimer);
    balanceRequests.cancel();
  }

  /** Adds the computed crop with equal margins to the undo step that switched this crop on, and ends that step. */
  function addBalancedCrop(crop: Rectangle): void {
    if (store.edit((document) => applyBalancedCrop(document, crop), null)) store.endStep();
  }

  async function setBalance(enabled: boolean): Promise<void> {
    cancelBalanceWork();
    switchBalance(enabled);
    if (!enabled) return;
    const document = store.getDocument();
    const isCurrent = balanceRequests.begin();
    const crop = await computeBalancedCrop(document);
    if (!isCurrent() || captureUrlOf(store.getDocument()) !== captureUrlOf(document)) return;
    if (crop) addBalancedCrop(crop);
    else if (awaitsBalancedCrop(store.getDocument())) switchBalance(false);
  }

  /**
   * Crops the screenshot by hand, which switches the automatic crop off after a pause. Several changes in a row
   * therefore make only one undo step.
   */
  function setCropRegion(region: CropRegion | null): void {
    cancelBalanceWork();
    store.edit((document) => cropScreenshot(document, region), 'cropRegion');
    reportCrop(region);
    if (!isBalanced(store.getDocument())) return;
    if (!region) {
      switchBalance(false);
      return;
    }
    balanceOffTimer = setTimeout(() => {
      const document = store.getDocument();
      if (document.cropRegionSource === 'manual' && isBalanced(document)) switchBalance(false);
    }, CAPTURE_BALANCE_OFF_DELAY_MS);
  }

  /**
   * Crops the canvas, rounded to whole pixels at once. Rounding on leaving the crop mode would count as an edit, even
   * if the user has changed nothing.
   */
  function setCanvasCropRegion(region: CropRegion | null): void {
    store.edit((document) => {
      const { width, height } = layoutCaptureFrame(document.settings, resolveVisibleSource(document));
      return { ...document, canvasCropRegion: region && snapCropRegionToPixels(region, width, height) };
    }, 'canvasCropRegion');
    reportCrop(region);
  }

  const exitCropMode = () => view.update({ cropMode: null });

  return {
    setBalance,
    addBalancedCrop,
    setCropRegion,
    setCanvasCropRegion,
    exitCropMode,

    /** Opens a crop mode. Without a target, opens the one that was used last. */
    enterCropMode(target?: CropTarget) {
      exitCropMode();
      lastTarget = target ?? (canCropCanvas(store.getDocument()) ? lastTarget : 'screenshot');
      store.selectLayers([]);
      view.update({ cropMode: lastTarget, isColorPanelOpen: false });
    },

    /** Moves or resizes the open crop by pixels of the cropped screenshot or canvas. */
    nudgeCrop(stepPx: Point, isResize: boolean) {
      const { cropMode, metrics } = view.getState();
      const { cropRegion, canvasCropRegion, pngDimensions } = store.getDocument();
      const isCanvas = cropMode === 'canvas';
      const area = isCanvas && metrics ? naturalSizeOf(metrics) : resolvePngSize(pngDimensions);
      const region = (isCanvas ? canvasCropRegion : cropRegion) ?? FULL_CROP_REGION;
      const nudged = nudgeCropRegion(region, toFractions(stepPx, area), isResize);
      if (!sameRect(nudged, region)) (isCanvas ? setCanvasCropRegion : setCropRegion)(nudged);
    },
  };
}
