/*
 * Draws the preview page in its various states for a gallery of pictures. `card` turns a state
 * into a picture whose `show` installs a fake bridge, serves a drawn thumbnail unless the state
 * lacks one, and mounts the page. The payload is pushed from an effect after mounting, when the
 * page has subscribed. States that need input use the picture's own hover and press, or a pull
 * played with synthetic pointer events.
 */
import { useEffect } from 'react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { CapturePreview } from './capture-preview';
import { serveThumbnails } from './testing/serve-thumbnails';

interface CardState extends Pick<Picture, 'hover' | 'press'> {
  position?: CapturePreviewPayload['position'];
  /** Horizontal positions of the pointer while it drags the screenshot's card. */
  pull?: number[];
  isImageMissing?: boolean;
  isCopyRefused?: boolean;
  isDark?: boolean;
}

/** Pointer ID of the mouse. */
const MOUSE = 1;

/**
 * Presses at the first position, moves through the others and doesn't release, so the card stays
 * displaced. For 60, 80, 120 the distance is 60, which less the dead zone of 12 gives an offset of
 * 48.
 */
function pullCard(path: number[]): void {
  const card = document.querySelector('article')!;
  // `button` keeps its default of 0, which the card takes for the main button. The constant height
  // makes the pull purely horizontal, hence a swipe.
  const send = (type: string, clientX: number) =>
    card.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: MOUSE, clientX, clientY: 90 }));
  for (const [index, x] of path.entries()) send(index === 0 ? 'pointerdown' : 'pointermove', x);
}

/**
 * Must come after the page among its siblings: React runs their effects in order, so the page has
 * subscribed before `action` pushes to it.
 */
function AfterMount({ action }: { action: () => void }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is enough
  useEffect(action, []);
  return null;
}

async function drawThumbnail(isDark: boolean): Promise<string> {
  const screen = await drawSampleScreen();
  const canvas = new OffscreenCanvas(444, 304);
  const context = canvas.getContext('2d')!;
  // Inverting turns light into dark, and the half turn of the hue brings the colours roughly back.
  if (isDark) context.filter = 'invert(1) hue-rotate(180deg)';
  context.drawImage(screen, 0, 0, screen.width * 0.2815, screen.height * 0.2815);
  return URL.createObjectURL(await canvas.convertToBlob());
}

const card = ({ position = 'right', pull, hover, press, ...state }: CardState = {}): Picture => ({
  width: 277,
  height: 190,
  waitMs: 400,
  ...(hover !== undefined && { hover }),
  ...(press !== undefined && { press }),
  show: async () => {
    const main = installFakePageBridge({
      isWindowShown: () => true,
      capturePreviewExtend: () => {},
      capturePreviewRelease: () => {},
      capturePreviewCopy: () => (state.isCopyRefused ? { ok: false, error: 'The file is gone.' } : { ok: true }),
      capturePreviewClose: () => {},
    });
    // Comes before mounting, because the observer replaces addresses only when the document
    // changes.
    if (!state.isImageMissing) serveThumbnails(await drawThumbnail(state.isDark ?? false));
    const showNew = () => {
      main.push('capture-preview:show', { path: '/tmp/Screenshot.png', token: 1, timestamp: null, position });
      // Gives React time to render the card that `pullCard` looks up, and still falls within the
      // 400 ms of `waitMs`.
      if (pull) setTimeout(pullCard, 100, pull);
    };
    return onDesk(
      <>
        <CapturePreview />
        <AfterMount action={showNew} />
      </>,
    );
  },
});

const hovered = { hover: 'article' };

export default {
  right: card(),
  left: card({ position: 'left' }),
  'right-hovered': card(hovered),
  'left-hovered': card({ ...hovered, position: 'left' }),
  'dark-hovered': card({ ...hovered, isDark: true }),
  'button-hovered': card({ hover: 'text="Edit"' }),
  'keyboard-focus': { ...card(), focus: '[aria-label="Delete"]' },
  copied: card({ ...hovered, press: 'text="Copy"' }),
  'copy-refused': card({ ...hovered, press: 'text="Copy"', isCopyRefused: true }),
  'swept-outward': card({ pull: [60, 80, 120] }),
  'without-image': card({ isImageMissing: true }),
  'without-image-hovered': card({ ...hovered, isImageMissing: true }),
} satisfies Pictures;
