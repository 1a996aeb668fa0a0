/*
 * Provides pictures of the area selection overlay in fixed states. The entries of the default
 * export go through `picture`, which combines a scene's state with options such as focus or a
 * press, and leaves the setup to `show`. When called, `show` first fills the preset storage, then
 * creates a store from the scene and returns the overlay on a desk. `dragged` supplies the state
 * of a drag in progress.
 */
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { AreaOverlay, type AreaOverlayState } from './area-overlay-store';
import { AreaSelectOverlay } from './area-select-overlay';
import type { DragMode } from './drag-mode';

const viewport = { width: 1600, height: 900 };
/**
 * Each length is 0.8 of the viewport's: 1280 / 1600 = 720 / 900 = 0.8. Keep this ratio when
 * changing either size.
 */
const display = { width: 1280, height: 720 };
const selection = { x: 350, y: 430, width: 480, height: 300 };
/**
 * Bottom right corner of `selection`: 350 + 480 = 830 and 430 + 300 = 730.
 */
const bottomRight = { x: 830, y: 730 };

const presets = [
  { id: 'a', name: 'Article picture', ...selection },
  { id: 'b', name: 'Slide, without the toolbar and the notes below it', x: 100, y: 100, width: 1000, height: 562 },
  { id: 'c', name: 'Square', x: 400, y: 200, width: 400, height: 400 },
];

interface Scene extends Partial<AreaOverlayState> {
  stored?: typeof presets;
}

const picture = ({ stored = [], ...state }: Scene, picture: Partial<Picture> = {}): Picture => ({
  ...viewport,
  ...picture,
  show: async () => {
    // Writes an empty list if the scene has no presets, so that those of an earlier picture don't
    // remain in the storage.
    localStorage.setItem('area-presets', JSON.stringify(stored));
    const assetUrl = URL.createObjectURL(await (await drawSampleScreen()).convertToBlob());
    const loupeScreenshot = { generation: 1, assetUrl, logicalWidth: display.width, logicalHeight: display.height };
    // The scene's state comes last, so that it can replace the defaults, as with `loupeScreenshot:
    // null` or `hasInstructions: false`.
    const overlay = new AreaOverlay({ display, loupeScreenshot, hasInstructions: true, ...state });
    return onDesk(<AreaSelectOverlay overlay={overlay} />, [{ x: 0, y: 0, ...viewport }]);
  },
});

/**
 * Press and pointer are at the same point, so this is a drag that hasn't moved yet. Scenes can
 * spread the result and replace the visible selection.
 */
const dragged = (mode: DragMode, pointer = bottomRight): Scene => ({
  selection,
  pointer,
  drag: { mode, anchor: pointer, selection },
});

const presetButton = '[aria-expanded][aria-label*="preset"]';

export default {
  idle: picture({}),
  'idle-with-tips': picture({ hasShortcutHelp: true }),
  'tips-expanded': picture({ hasShortcutHelp: true, isShortcutHelpExpanded: true, selection }),
  'tips-focus': picture({ hasShortcutHelp: true }, { focus: '[aria-label="Area selection shortcuts"] li button' }),
  selected: picture({ selection, hasInstructions: false }),
  'selected-display': picture({ selection: { x: 0, y: 0, ...viewport }, hasGrid: false }),
  'selected-edge': picture({ selection, pointer: { x: 832, y: 500 } }),
  'selected-corner-without-grid': picture({ selection, pointer: bottomRight, hasGrid: false }),
  'field-focus': picture({ selection }, { focus: 'input' }),
  drawing: picture(dragged('draw')),
  'drawing-at-the-edge': picture({
    ...dragged('draw', { x: 1600, y: 900 }),
    selection: { x: 1540, y: 600, width: 60, height: 300 },
  }),
  'drawing-with-loupe': picture({ ...dragged('draw'), hasLoupe: true }),
  'drawing-with-loupe-before-picture': picture({ ...dragged('draw'), hasLoupe: true, loupeScreenshot: null }),
  'resizing-with-loupe': picture({ ...dragged('resize-w', { x: 350, y: 730 }), hasLoupe: true }),
  locked: picture({ selection, isLocked: true }),
  'first-preset': picture({ selection }, { press: presetButton }),
  presets: picture({ selection, stored: presets, presetSlot: 0 }, { press: presetButton, hover: 'text="Square"' }),
  'presets-full': picture(
    { selection, stored: Array.from({ length: 8 }, (_, slot) => ({ ...presets[slot % 3]!, id: `${slot}` })) },
    { press: presetButton },
  ),
} satisfies Pictures;
