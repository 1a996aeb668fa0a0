import type { Pictures } from '#ui-kit/gallery/picture';
import { AreaOverlay, type AreaOverlayState } from './area-overlay-store';
import { AreaSelectOverlay } from './area-select-overlay';
import type { DragMode } from './drag-mode';

const size = { width: 1280, height: 800 };
const display = { width: 1024, height: 640 };
const selection = { x: 420, y: 230, width: 500, height: 312.5 };
const bottomRight = { x: 920, y: 542.5 };

const presets = [
  { id: 'a', name: 'Article picture', x: 420, y: 230, width: 500, height: 313 },
  { id: 'b', name: 'Slide, without the toolbar and the notes below it', x: 100, y: 100, width: 1000, height: 562 },
  { id: 'c', name: 'Square', x: 400, y: 200, width: 400, height: 400 },
];

/** Stands for the screen under the overlay: light and dark, with edges to aim at. */
function drawDesktop(): string {
  const canvas = document.createElement('canvas');
  canvas.width = display.width * 2;
  canvas.height = display.height * 2;
  const context = canvas.getContext('2d')!;
  context.scale(2, 2);
  const sky = context.createLinearGradient(0, 0, display.width, display.height);
  sky.addColorStop(0, '#3b6ea8');
  sky.addColorStop(0.6, '#a0668f');
  sky.addColorStop(1, '#e2a07a');
  context.fillStyle = sky;
  context.fillRect(0, 0, display.width, display.height);
  const drawWindow = (x: number, y: number, width: number, height: number, ground: string, ink: string) => {
    context.fillStyle = ground;
    context.beginPath();
    context.roundRect(x, y, width, height, 10);
    context.fill();
    context.fillStyle = ink;
    context.font = '13px Inter';
    for (let line = 1; line * 22 + 34 < height; line++) {
      context.fillText('The quick brown fox jumps over the lazy dog.', x + 20, y + 34 + line * 22, width - 40);
    }
    ['#ff5f57', '#febc2e', '#28c840'].forEach((color, index) => {
      context.fillStyle = color;
      context.beginPath();
      context.arc(x + 18 + index * 18, y + 18, 5.5, 0, 2 * Math.PI);
      context.fill();
    });
  };
  drawWindow(60, 90, 420, 380, '#f7f7f5', '#222');
  drawWindow(440, 200, 480, 330, '#1e1f24', '#d6d6d6');
  return canvas.toDataURL();
}

interface Scene extends Partial<AreaOverlayState> {
  stored?: typeof presets;
}

const show =
  ({ stored = [], ...state }: Scene) =>
  () => {
    localStorage.setItem('area-presets', JSON.stringify(stored));
    const assetUrl = drawDesktop();
    const loupeScreenshot = { generation: 1, assetUrl, logicalWidth: display.width, logicalHeight: display.height };
    const overlay = new AreaOverlay({ display, loupeScreenshot, hasInstructions: true, ...state });
    return (
      <div style={{ position: 'fixed', inset: 0, background: `url(${assetUrl}) 0 0 / 100% 100%` }}>
        <AreaSelectOverlay overlay={overlay} />
      </div>
    );
  };

const dragged = (mode: DragMode, pointer = bottomRight): Scene => ({
  selection,
  pointer,
  drag: { mode, anchor: pointer, selection },
});

const presetButton = '[aria-expanded][aria-label*="preset"]';

export default {
  idle: { ...size, show: show({}) },
  'idle-with-tips': { ...size, show: show({ hasShortcutHelp: true }) },
  'tips-expanded': { ...size, show: show({ hasShortcutHelp: true, isShortcutHelpExpanded: true, selection }) },
  selected: { ...size, show: show({ selection, hasInstructions: false }) },
  'selected-edge': { ...size, show: show({ selection, pointer: { x: 922, y: 400 } }) },
  'selected-corner-without-grid': { ...size, show: show({ selection, pointer: bottomRight, hasGrid: false }) },
  'field-focus': { ...size, show: show({ selection }), focus: 'input' },
  drawing: { ...size, show: show(dragged('draw')) },
  'drawing-with-loupe': { ...size, show: show({ ...dragged('draw'), hasLoupe: true }) },
  'drawing-with-loupe-before-picture': {
    ...size,
    show: show({ ...dragged('draw'), hasLoupe: true, loupeScreenshot: null }),
  },
  'resizing-with-loupe': {
    ...size,
    show: show({ ...dragged('resize-w', { x: 420, y: 420 }), hasLoupe: true }),
  },
  locked: { ...size, show: show({ selection, isLocked: true }) },
  'first-preset': { ...size, show: show({ selection }), press: presetButton },
  presets: {
    ...size,
    show: show({ selection, stored: presets, presetSlot: 0 }),
    press: presetButton,
    hover: 'text="Square"',
  },
  'presets-full': {
    ...size,
    show: show({
      selection,
      stored: [...presets, ...presets, ...presets].map((preset, id) => ({ ...preset, id: `${id}` })),
    }),
    press: presetButton,
  },
} satisfies Pictures;
