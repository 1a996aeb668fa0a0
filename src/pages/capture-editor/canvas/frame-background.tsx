/*
 * Stacks up to three layers behind the screenshot: a CSS fill, the picture on top of it, and a
 * canvas with the rendered effects on top of that. Each layer follows its own loading, so whatever
 * lies below shows through while a layer has nothing to draw or has failed. The picture layer
 * remembers the last decoded image together with its crop, and the canvas is painted by a function
 * that runs again whenever its image or raster arrives. The halo reuses the picture layer outside
 * the frame and is switched on and off by a window event.
 */
import { memo, useEffect, useRef, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { normalizeWallpaperCropTransform } from '#render-model/wallpaper/wallpaper-cover';
import { hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { getWallpaperImage } from '#render-model/wallpaper/wallpaper-images';
import {
  requestWallpaperBackgroundRaster,
  wallpaperBackgroundRasterKey,
} from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl, isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { WALLPAPER_PAN_PREVIEW_EVENT } from '#shared/background/wallpaper-pan-signal.ts';
import { resolveBackgroundFillStyle } from '../drawing/background-drawing';
import styles from './frame.module.css';

/**
 * A desktop wallpaper can carry an upload URL as well, so the URL alone doesn't decide. Only
 * pictures that pass this check get a crop of their own.
 */
const isUserPicture = (background: BackgroundSettings) =>
  Boolean(background.wallpaperUploadUrl) && !isDesktopWallpaperBackground(background);

/**
 * Keeps the URL with the settings it was shown with, so that an outgoing image holds its own crop
 * while the next one loads.
 */
interface Picture {
  url: string;
  background: BackgroundSettings;
}

/**
 * The focal point serves both as the object position and as the origin of the zoom, so zooming
 * grows the picture around that point instead of its centre. A focal point of 0.25 and 0.5 gives
 * "25% 50%".
 */
function placePicture(background: BackgroundSettings) {
  const { scale, focalX, focalY } = normalizeWallpaperCropTransform(
    isUserPicture(background) ? background.wallpaperTransform : null,
  );
  const focalPoint = `${focalX * 100}% ${focalY * 100}%`;
  return { objectPosition: focalPoint, transformOrigin: focalPoint, scale };
}

/**
 * Image that covers the frame. An uploaded one has its own zoom and focal point. The previous image stays until the
 * next one is decoded, so that the colour doesn't flash in between. If loading fails, the colour remains.
 */
function Wallpaper(picture: Picture) {
  const { url, background } = picture;
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const [decoded, setDecoded] = useState<Picture | null>(null);
  const isDecoded = decoded?.url === url;
  // Sets state during rendering, which makes React render again at once. The inequality ends the
  // loop. Without this step, a crop changed after decoding would jump back to the old one as soon
  // as another picture is chosen.
  if (isDecoded && decoded.background !== background) setDecoded({ url, background });
  // Compares URLs instead of keeping a flag, so choosing another picture tries again without a
  // reset.
  if (url === failedUrl) return null;

  async function show(image: HTMLImageElement): Promise<void> {
    // A rejected decode still leads to showing the image. Failed loading is handled by `onError`.
    await image.decode().catch(() => {});
    // Ignores the decoded image if the user has chosen another one in the meantime.
    if (image.isConnected) setDecoded({ url, background });
  }
  // With A decoded and B chosen, this renders A and a hidden B, then only B once it is decoded.
  // The key keeps B's element across that change, so it isn't loaded anew.
  return (decoded && !isDecoded ? [decoded, picture] : [picture]).map((each) => (
    <img
      key={each.url}
      className={styles.wallpaper}
      src={each.url}
      alt=""
      crossOrigin="anonymous"
      decoding="sync"
      style={{ ...placePicture(each.background), visibility: each === picture && !isDecoded ? 'hidden' : undefined }}
      aria-busy={each === picture && !isDecoded}
      onLoad={({ currentTarget }) => each === picture && void show(currentTarget)}
      onError={() => setFailedUrl(each.url)}
    />
  ));
}

/** Background with its effects, which a worker renders. The previous result stays until the next one is ready. */
function LiveWallpaperCanvas({ background, width, height }: Size & { background: BackgroundSettings }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isPending, setPending] = useState(true);
  useEffect(() => {
    let isCurrent = true;
    const stopWaiting = () => setPending(false);
    const url = getBackgroundPictureUrl(background);
    // Passes itself on as the callback for both the image and the raster. A first run may
    // therefore end without an image, a second without a raster, and a third one paints.
    function draw(): void {
      const wallpaper = url && isCurrent ? getWallpaperImage(url, draw, stopWaiting) : null;
      // A background without a picture goes on with a null wallpaper, since effects can apply to
      // the fill alone.
      if (!isCurrent || (url && !wallpaper)) return;
      const raster = requestWallpaperBackgroundRaster({
        slot: 'capture-preview',
        key: wallpaperBackgroundRasterKey(background, width, height, url),
        background,
        width,
        height,
        wallpaper,
        allowStaleFallback: false,
        onReady: draw,
        onError(message) {
          console.error('[wallpaper-effects]', message);
          stopWaiting();
        },
      });
      if (!raster || !canvas.current) return;
      // Setting the size clears a canvas. So it happens only when the raster is at hand, right
      // before drawing, and the old result stays visible until then.
      Object.assign(canvas.current, { width, height });
      canvas.current.getContext('2d')?.drawImage(raster, 0, 0, width, height);
      stopWaiting();
    }
    draw();
    return () => {
      isCurrent = false;
    };
  }, [background, width, height]);
  return <canvas ref={canvas} className={styles.wallpaper} aria-busy={isPending} />;
}

interface FrameBackgroundProps extends Size {
  background: BackgroundSettings;
  isShown: boolean;
}

/**
 * `memo` compares by identity, so an unchanged `background` object spares all layers a render.
 * Hiding by visibility keeps the layers mounted with what they have loaded.
 */
export const FrameBackground = memo(function FrameBackground({ isShown, ...props }: FrameBackgroundProps) {
  const { background } = props;
  const url = getBackgroundPictureUrl(background);
  return (
    <div
      className={styles.fill}
      style={{ background: resolveBackgroundFillStyle(background), visibility: isShown ? undefined : 'hidden' }}
    >
      {url && <Wallpaper url={url} background={background} />}
      {hasActiveWallpaperEffects(background.effects) && <LiveWallpaperCanvas {...props} />}
    </div>
  );
});

/** Dimmed view of the wallpaper outside the frame, shown while the user pans an uploaded wallpaper. */
export function WallpaperPanHalo({ background }: { background: BackgroundSettings }) {
  const [isPanning, setPanning] = useState(false);
  useEffect(() => {
    const follow = (event: Event) => setPanning(Boolean((event as CustomEvent<unknown>).detail));
    window.addEventListener(WALLPAPER_PAN_PREVIEW_EVENT, follow);
    return () => window.removeEventListener(WALLPAPER_PAN_PREVIEW_EVENT, follow);
  }, []);
  // `isUserPicture` guarantees the upload URL that is asserted below. The check has to come after
  // the hooks, which must run in every render.
  if (!isPanning || !isUserPicture(background) || hasActiveWallpaperEffects(background.effects)) return null;
  return (
    <div className={styles.halo}>
      <Wallpaper url={background.wallpaperUploadUrl!} background={background} />
    </div>
  );
}
