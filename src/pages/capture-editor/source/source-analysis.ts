/** Analyses of a screenshot's pixels. Each runs once for each revision of the file. */
import type { Rectangle } from '#contracts/base/geometry';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { getPageBridge } from '#page-services/page-bridge';
import { analyzeBalancedCropFromBitmap } from '#render-model/screenshot/balanced-crop';
import { type CaptureSource, captureUrlOf, loadCaptureBitmap } from './capture-bitmap';

const captureOcrCache = new Map<string, Promise<OcrTextRegion[]>>();
const balancedCropCache = new Map<string, Promise<Rectangle | null>>();

/** Runs an analysis once and shares its result. A failure gives the fallback, and a later call tries again. */
function analyzeOnce<Result>(
  cache: Map<string, Promise<Result>>,
  source: CaptureSource,
  fallback: Result,
  analyze: () => Promise<Result>,
): Promise<Result> {
  const key = captureUrlOf(source);
  const result =
    cache.get(key) ??
    analyze().catch(() => {
      cache.delete(key);
      return fallback;
    });
  cache.set(key, result);
  return result;
}

async function requestCaptureTextRegions(pngPath: string): Promise<OcrTextRegion[]> {
  const answer = await getPageBridge().captureRecognizeText(pngPath);
  if (!answer.ok) throw new Error(answer.error);
  return answer.regions;
}

/** Returns the words in the screenshot, or none if the recognition fails. */
export const recognizeCaptureText = (source: CaptureSource): Promise<OcrTextRegion[]> =>
  analyzeOnce(captureOcrCache, source, [], () =>
    measureEditorPerformanceAsync('capture-ocr', () => requestCaptureTextRegions(source.pngPath)),
  );

async function findBalancedCrop(source: CaptureSource, decoded?: ImageBitmap): Promise<Rectangle | null> {
  const recognition = recognizeCaptureText(source);
  const bitmap = decoded ?? (await loadCaptureBitmap(source));
  try {
    return analyzeBalancedCropFromBitmap(bitmap, { textRegions: await recognition });
  } finally {
    if (!decoded) bitmap.close();
  }
}

/** Returns the crop in pixels that leaves equal margins around the content, or null. Doesn't close `decoded`. */
export const computeBalancedCrop = (source: CaptureSource, decoded?: ImageBitmap): Promise<Rectangle | null> =>
  analyzeOnce(balancedCropCache, source, null, () =>
    measureEditorPerformanceAsync('capture-balance', () => findBalancedCrop(source, decoded)),
  );
