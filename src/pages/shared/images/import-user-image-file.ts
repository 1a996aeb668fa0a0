import type { Size } from '#contracts/base/geometry';
import { createManagedObjectUrl, revokeManagedObjectUrl } from '#page-services/media/managed-object-urls';

/** Reason why a chosen file can't be used. The message is shown to the user. */
class UserFileValidationError extends Error {
  override name = 'UserFileValidationError';
}

export interface ImportedImage extends Size {
  src: string;
  /** Releases the memory of an image that isn't used after all. */
  revoke: () => void;
}

export interface ImageImportOptions {
  output: 'data-url' | 'object-url';
}

export const UNLOADABLE_IMAGE = "Couldn't load the selected image.";

const VECTOR_TYPE = 'image/svg+xml';
const RASTER_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/avif', 'image/bmp'];
const MAX_FILE_BYTES = 25 * 1024 * 1024;
const MAX_SIDE_PX = 8192;
const MAX_PIXELS = 40_000_000;
/** Minimum length of the longer side of a rasterised SVG, so that it is sharp in a 4K video. */
const SHARP_SIDE_PX = 3840;

function refuse(message: string): never {
  throw new UserFileValidationError(message);
}

async function loadImage(src: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.decoding = 'async';
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new UserFileValidationError(UNLOADABLE_IMAGE));
    image.src = src;
  });
  if (!(image.naturalWidth > 0 && image.naturalHeight > 0)) refuse("Couldn't read the image dimensions.");
  return image;
}

async function measureRaster(src: string): Promise<Size> {
  const { naturalWidth: width, naturalHeight: height } = await loadImage(src);
  if (Math.max(width, height) > MAX_SIDE_PX) {
    refuse('Image dimensions are too large. Please use an image up to 8192px on each side.');
  }
  if (width * height > MAX_PIXELS) refuse('Image resolution is too large. Please use a smaller image.');
  return { width, height };
}

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onloadend = () =>
      typeof reader.result === 'string'
        ? resolve(reader.result)
        : reject(new UserFileValidationError("Couldn't read the selected image."));
    reader.readAsDataURL(file);
  });
}

/** Copies a file into memory, because a blob can't be read any more once its file is changed, moved or deleted. */
async function readIntoMemory(file: Blob): Promise<Blob> {
  const content = await file.arrayBuffer().catch(() => refuse("Couldn't read the selected image."));
  return new Blob([content], { type: file.type });
}

const scaleSize = ({ width, height }: Size, scale: number): Size => ({
  width: Math.max(1, Math.round(width * scale)),
  height: Math.max(1, Math.round(height * scale)),
});

/** Draws an SVG as a PNG, which may have more pixels than the returned size for the layout. */
function drawAsPng(image: HTMLImageElement): Size & { src: string } {
  const { naturalWidth: width, naturalHeight: height } = image;
  const longerSide = Math.max(width, height);
  const largestScale = Math.min(MAX_SIDE_PX / longerSide, Math.sqrt(MAX_PIXELS / (width * height)));
  const pixels = scaleSize({ width, height }, Math.min(Math.max(1, SHARP_SIDE_PX / longerSide), largestScale));
  try {
    const canvas = Object.assign(document.createElement('canvas'), pixels);
    canvas.getContext('2d')!.drawImage(image, 0, 0, pixels.width, pixels.height);
    return { src: canvas.toDataURL('image/png'), ...scaleSize({ width, height }, Math.min(1, largestScale)) };
  } catch {
    refuse("Couldn't prepare the selected image.");
  }
}

/** Converts an SVG file to a PNG, because workers and the export can't decode SVG. */
async function rasterizeVector(file: Blob): Promise<ImportedImage> {
  const url = createManagedObjectUrl(file);
  try {
    return { ...drawAsPng(await loadImage(url)), revoke: () => {} };
  } finally {
    revokeManagedObjectUrl(url);
  }
}

/** Validates and loads an image that the user has chosen. Rejects with a `UserFileValidationError`. */
export async function importUserImageFile(file: Blob, { output }: ImageImportOptions): Promise<ImportedImage> {
  const type = file.type.trim().toLowerCase();
  if (type !== VECTOR_TYPE && !RASTER_TYPES.includes(type)) {
    refuse('Unsupported image format. Please use PNG, JPG, WebP, GIF, AVIF, BMP, or SVG.');
  }
  if (file.size === 0) refuse('The selected image file is empty.');
  if (file.size > MAX_FILE_BYTES) refuse('Image is too large. Please use an image smaller than 25MB.');
  if (type === VECTOR_TYPE) return rasterizeVector(file);

  const src = output === 'data-url' ? await readAsDataUrl(file) : createManagedObjectUrl(await readIntoMemory(file));
  const revoke = () => revokeManagedObjectUrl(src);
  try {
    return { src, ...(await measureRaster(src)), revoke };
  } catch (failure) {
    revoke();
    throw failure;
  }
}
