/*
 * Runs the area selection's overlay in a browser, with a fake page bridge in place of the main
 * process. `openOverlay` starts the store, renders the overlay and returns helpers: `drag` and the
 * keyboard act as the user, `say` sends messages as the main process, and `results` lists the
 * reported selections. Pointer positions are in CSS pixels and reported areas in points, so 100
 * pixels in a drag appear as 80 in a result. Each test opens its own overlay, which is stopped
 * afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import type { Rectangle } from '#contracts/base/geometry';
import type { AreaOverlayMessage } from '#contracts/capture/area-selection';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { twoFrames } from '#page-services/window/animation-frames';
import { composeText } from '#ui-kit/testing/compose-text.ts';
import { createPointer } from '#ui-kit/testing/pointer.ts';
import { AreaOverlay } from './area-overlay-store';
import { AreaSelectOverlay } from './area-select-overlay';
import { startAreaOverlay } from './start-area-overlay';

/**
 * Equals the display's size below times 1.25, so that the page fills the display exactly.
 */
const viewport = { width: 1000, height: 600 };
/** Position and size in points. One point is 1.25 CSS pixels. */
const display = { x: 1600, y: 0, width: 800, height: 480 };

let stop = () => {};
// Calls through a function because `stop` is replaced by each `openOverlay`. Passing `stop` itself
// would register the empty function.
afterEach(() => stop());
beforeEach(() => page.viewport(viewport.width, viewport.height));

async function openOverlay(presets: unknown[] = []) {
  // Plays the stored presets. `replacePresetCache` replaces it as a whole and raises the revision
  // by one, and `storedPresets` reads whatever is current.
  let cache: PresetCacheSnapshot = {
    kind: 'area',
    revision: 1,
    records: presets,
    localUpdatedAtMs: 1,
    startupPresetId: 'default',
  };
  const main = installFakePageBridge({
    getAreaGrid: () => true,
    getLoupeScreenshot: () => null,
    // Shortcut tips start dismissed, so they appear only in the test that brings them back.
    getAppPreferences: () => ({ ...createDefaultAppPreferences(false), areaSelectionShortcutsDismissed: true }),
    updateAppPreferences: (patch) => ({ ...createDefaultAppPreferences(false), ...patch }),
    getPresetCache: () => cache,
    replacePresetCache: (_kind, revision, records, localUpdatedAtMs) => {
      cache = { ...cache, revision: revision + 1, records, localUpdatedAtMs };
      return { ok: true, snapshot: cache };
    },
  });
  const overlay = new AreaOverlay({ hasInstructions: true });
  // Has to come before the push of the bounds, so that the store hears of them. Otherwise it would
  // keep the size of the real screen from its initial state.
  stop = startAreaOverlay(overlay);
  main.push('overlay-bounds', display);
  const screen = await render(<AreaSelectOverlay overlay={overlay} />);
  const pointer = createPointer();
  // Four steps for each move, which is why a drawn area gives four previews.
  const quick = { durationMs: 0, steps: 4 };
  return {
    main,
    screen,
    overlay,
    pointer,
    say: (message: AreaOverlayMessage) => main.push('area-message', message),
    async drag(from: [number, number], to: [number, number]) {
      await pointer.moveTo({ x: from[0], y: from[1] }, quick);
      await pointer.press();
      await pointer.moveTo({ x: to[0], y: to[1] }, quick);
      await pointer.release();
    },
    // Keeps null for a cleared selection. Other areas are rounded, as the conversion to points can
    // leave tiny fractions.
    results: () => main.callsOf('sendAreaSelection').map(([area]) => area && roundedOf(area)),
    storedPresets: () => cache.records,
  };
}

const roundedOf = ({ x, y, width, height }: Rectangle) => [x, y, width, height].map(Math.round);

test('a drawn area is previewed at each move and reported once, in points of its display', async () => {
  const { main, screen, drag } = await openOverlay();
  const prompt = screen.getByText('Draw a rectangle to select the capture area');
  await expect.element(prompt).toBeVisible();

  // Drawn up and to the left, so the start is the bottom right corner. The area still gets a
  // positive size: x 100 to 500 and y 200 to 400 become 80, 160, 320 and 160 in points.
  await drag([500, 400], [100, 200]);

  // The order matters here: drawing is reported as ended before the final selection is sent.
  const sent = main.calls.map(({ member }) => member).filter((member) => /Selection|Drawing/.test(member));
  expect(sent).toEqual([
    'sendAreaDrawingActive',
    ...Array(4).fill('sendAreaSelectionPreview'),
    'sendAreaDrawingActive',
    'sendAreaSelection',
  ]);
  expect(main.callsOf('sendAreaDrawingActive')).toEqual([[true], [false]]);
  expect(main.callsOf('sendAreaSelection')).toEqual([[{ x: 80, y: 160, width: 320, height: 160 }]]);
  await expect.element(prompt).not.toBeInTheDocument();
});

test('an area that is too small is none, like a click beside one, and does not get in the way of the next', async () => {
  const { main, screen, drag, results } = await openOverlay();
  // Only 40 pixels wide, below the minimum of 50, although it is 200 high. It is reported as null,
  // and the prompt comes back.
  await drag([500, 300], [540, 500]);
  await expect.element(screen.getByText('Draw a rectangle to select the capture area')).toBeVisible();
  // Without a selection there is nothing to confirm or to move.
  await userEvent.keyboard('{Enter}{ArrowLeft}');
  expect(main.calls.some(({ member }) => /Preview|confirm/.test(member))).toBe(false);

  // Starts inside the rejected area. Had that one been kept, this drag would move it instead of
  // drawing 100 × 100 pixels, which are 80 × 80 points.
  await drag([505, 305], [605, 405]);
  await drag([200, 200], [200, 200]);
  expect(results()).toEqual([null, [404, 244, 80, 80], null]);
});

test('the selection is moved and resized by the pointer, which never counts as drawing', async () => {
  const { main, drag, results } = await openOverlay();
  await drag([200, 200], [400, 300]);
  // Starts inside the area and moves it by 50 pixels, so x goes from 160 to 200 points.
  await drag([300, 250], [350, 250]);
  // Grabs the right edge, which the move has brought to 450. The width grows from 200 to 250
  // pixels, or 200 points.
  await drag([450, 250], [500, 250]);
  expect(results()).toEqual([
    [160, 160, 160, 80],
    [200, 160, 160, 80],
    [200, 160, 200, 80],
  ]);
  // Both calls come from the first drag.
  expect(main.callsOf('sendAreaDrawingActive')).toEqual([[true], [false]]);
});

test('the keyboard moves, trims, confirms and cancels', async () => {
  const { main, drag, say, results } = await openOverlay();
  await drag([200, 200], [400, 300]);
  // Shift makes an arrow key count for 10 points: x goes from 160 to 170. With Command as well,
  // the height changes instead, from 80 to 90.
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}{Meta>}{Shift>}{ArrowDown}{/Shift}{/Meta}{Enter}');
  expect(results().slice(1)).toEqual([
    [170, 160, 160, 80],
    [170, 160, 160, 90],
  ]);
  expect(main.callsOf('confirmAreaSelection')).toHaveLength(1);

  say({ type: 'lock' });
  // While the area is locked, none of these keys has an effect, so the three results from before
  // remain the only ones.
  await userEvent.keyboard('{Enter}{Escape}{ArrowLeft}');
  expect(main.callsOf('cancelAreaSelection')).toHaveLength(0);
  expect(results()).toHaveLength(3);

  say({ type: 'unlock' });
  await userEvent.keyboard('{Escape}');
  expect(main.callsOf('cancelAreaSelection')).toHaveLength(1);
});

test('a drag ends when the recording of the area begins', async () => {
  const { main, screen, drag, pointer, say, results } = await openOverlay();
  await drag([200, 200], [400, 300]);
  await pointer.moveTo({ x: 300, y: 250 });
  await pointer.press();
  await pointer.moveTo({ x: 350, y: 250 });
  // The last preview before the lock is the area being recorded. No later preview may differ from
  // it.
  const [recorded] = main.callsOf('sendAreaSelectionPreview').at(-1)!;
  say({ type: 'lock' });
  // The size label is rendered only during a drag, so its absence shows that the drag has ended
  // while the button is still down.
  await expect.element(screen.getByText('160 × 80')).not.toBeInTheDocument();
  say({ type: 'unlock' });
  await pointer.moveTo({ x: 500, y: 250 });
  await pointer.release();
  expect(main.callsOf('sendAreaSelectionPreview').at(-1)).toEqual([recorded]);
  // The one result is the first drawing. The interrupted move is not reported when the button is
  // released.
  expect(results()).toHaveLength(1);
});

test('only the newest reset is answered, once the empty overlay is painted', async () => {
  const { main, screen, drag, pointer, say } = await openOverlay();
  await drag([200, 200], [400, 300]);
  // Pressed on the corner where the drawing ended, so that the resets arrive in the middle of a
  // drag.
  await pointer.press();
  say({ type: 'reset', token: 7, showInstructions: true });
  say({ type: 'reset', token: 8, showInstructions: false });
  // Nothing is answered yet, because the old selection could still be on the screen.
  expect(main.callsOf('areaResetApplied')).toEqual([]);
  await twoFrames();
  await twoFrames();
  expect(main.callsOf('areaResetApplied')).toEqual([[8]]);
  await expect.element(screen.getByLabelText('W in display coordinates')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Press ESC to cancel')).not.toBeInTheDocument();
  await pointer.release();
  // Releasing the button after the reset must not bring the old selection back.
  expect(main.callsOf('sendAreaSelection')).toHaveLength(1);
});

test('the way out is told where neither the toolbar nor a dock covers it', async () => {
  const { screen, drag } = await openOverlay();
  await drag([500, 400], [100, 200]);
  const width = screen.getByLabelText('W in display coordinates');
  await expect.element(width).toBeVisible();
  const hint = screen.getByText('Press ESC to cancel').element().getBoundingClientRect();
  // The hint has to lie below the toolbar, yet in the upper half of the page, away from a dock at
  // the bottom.
  expect(hint.top).toBeGreaterThan(width.element().getBoundingClientRect().bottom);
  expect(hint.bottom).toBeLessThan(viewport.height / 2);
});

test('an area that the main process has selected is shown, and not reported back, also after a click on it', async () => {
  const { main, screen, pointer, say, results } = await openOverlay();
  const width = screen.getByLabelText('W in display coordinates');
  // Becomes 125, 125, 500 and 250 in pixels. The field shows points again, hence 400.
  say({ type: 'preset', rect: { x: 100, y: 100, width: 400, height: 200 }, presetIndex: -1, token: 3 });
  await expect.element(width).toHaveValue(400);
  await expect.poll(() => main.callsOf('areaPresetApplied')).toEqual([[3]]);
  // A press and release inside the area without a move between them changes nothing, so there is
  // nothing to report.
  await pointer.moveTo({ x: 300, y: 300 });
  await pointer.press();
  await pointer.release();
  expect(results()).toEqual([]);
});

test('an area is right also when the window takes the size of its display later', async () => {
  const { main, screen, say } = await openOverlay();
  // The new bounds arrive while the page still measures 1000 × 600. Pixels are derived from the
  // display's size and not from the page's, so the later resize to 1250 × 625 leaves the area
  // right.
  main.push('overlay-bounds', { x: 0, y: 0, width: 1000, height: 500 });
  say({ type: 'preset', rect: { x: 100, y: 100, width: 400, height: 200 }, presetIndex: -1 });
  await page.viewport(1250, 625);
  await expect.element(screen.getByLabelText('W in display coordinates')).toHaveValue(400);
});

test('an area is exact on a display whose height is no whole number of page pixels', async () => {
  const { main, overlay, say } = await openOverlay();
  // 482 points are 602.5 pixels, which a window can only have rounded.
  await page.viewport(1000, 602);
  main.push('overlay-bounds', { ...display, height: 482 });
  say({ type: 'preset', rect: { x: 100, y: 81, width: 400, height: 400 }, presetIndex: -1 });
  expect(overlay.state.selection).toEqual({ x: 125, y: 101.25, width: 500, height: 500 });
  // Asks for 10 points, but only one is left: 482 − 400 = 82. Measured by the window's 602 pixels,
  // the limit would be 81.6.
  await userEvent.keyboard('{Shift>}{ArrowDown}{/Shift}');
  expect(main.callsOf('sendAreaSelection')).toEqual([[{ x: 100, y: 82, width: 400, height: 400 }]]);
});

test('typed numbers change the area at once, within the display', async () => {
  const { screen, say, results, main } = await openOverlay();
  say({ type: 'preset', rect: { x: 100, y: 100, width: 400, height: 200 }, presetIndex: -1 });
  const width = screen.getByLabelText('W in display coordinates');
  // Selects the old number first, so that the text replaces it.
  const type = async (text: string) => {
    await width.click();
    await userEvent.keyboard(`{ControlOrMeta>}a{/ControlOrMeta}${text}`);
  };
  // The area starts at 100 on a display 800 wide, which leaves 700.
  await type('900{Enter}');
  await expect.element(width).toHaveValue(700);
  // The minimum of 50 pixels is 40 points.
  await type('10{Enter}');
  await expect.element(width).toHaveValue(40);
  // A lone minus is no number, so leaving the field restores the last valid width.
  await type('{Backspace}-');
  await width.element().blur();
  await expect.element(width).toHaveValue(40);
  expect(results().at(-1)).toEqual([100, 100, 40, 200]);

  // Focuses a field, in which keys must not affect the selection.
  await width.click();
  // Escape doesn't cancel the selection here, and the arrow adds one to the width instead of
  // moving the area, whose y stays 100.
  await userEvent.keyboard('{Escape}{ArrowUp}');
  expect(main.callsOf('cancelAreaSelection')).toEqual([]);
  expect(results().at(-1)).toEqual([100, 100, 41, 200]);
  expect(main.callsOf('confirmAreaSelection')).toEqual([]);
});

test('an area is stored under a name, applied again and deleted', async () => {
  const { screen, drag, results, storedPresets } = await openOverlay();
  await drag([200, 200], [400, 300]);
  await screen.getByRole('button', { name: 'Save as preset' }).click();
  // A blank name stores nothing and leaves the field open for the next keys.
  await userEvent.keyboard('  {Enter}');
  expect(storedPresets()).toEqual([]);
  await userEvent.keyboard('Chart{Enter}');
  // Presets are stored in CSS pixels, while the list names the same area in points, as 160 × 80.
  await expect.poll(storedPresets).toMatchObject([{ name: 'Chart', x: 200, y: 200, width: 200, height: 100 }]);

  await drag([600, 300], [800, 500]);
  await screen.getByRole('button', { name: 'Area presets' }).click();
  await screen.getByRole('button', { name: 'Chart W 160 H 80' }).click();
  expect(results().at(-1)).toEqual([160, 160, 160, 80]);

  await screen.getByRole('button', { name: 'Area presets' }).click();
  await expect
    .element(screen.getByRole('button', { name: 'Chart W 160 H 80' }))
    .toHaveAttribute('aria-current', 'true');
  await screen.getByRole('button', { name: 'Delete Chart' }).click();
  await expect.poll(storedPresets).toEqual([]);
  // Two drawings and one applied preset. Deleting the preset reports nothing and leaves the
  // selection as it is.
  expect(results()).toHaveLength(3);
});

test('Escape that a global shortcut has taken leaves the list, then a field, then the selection', async () => {
  const { main, screen, drag, say } = await openOverlay([
    { id: '1', name: 'Chart', x: 0, y: 0, width: 100, height: 100 },
  ]);
  await drag([200, 200], [400, 300]);
  await screen.getByRole('button', { name: 'Area presets' }).click();
  await expect.element(screen.getByText('Chart')).toBeVisible();
  // Each message closes just one thing, and the selection is cancelled only when neither the list
  // nor the field is open.
  say({ type: 'escape' });
  await expect.element(screen.getByText('Chart')).not.toBeInTheDocument();

  await screen.getByRole('button', { name: 'Area presets' }).click();
  await screen.getByText('Save New Preset').click();
  const name = screen.getByLabelText('Name of the preset');
  await expect.element(name).toHaveFocus();
  say({ type: 'escape' });
  await expect.element(name).not.toBeInTheDocument();
  expect(main.callsOf('cancelAreaSelection')).toEqual([]);
  say({ type: 'escape' });
  expect(main.callsOf('cancelAreaSelection')).toHaveLength(1);
});

test('Escape while an input method composes the name of an area leaves the name open', async () => {
  const { screen, drag, say, storedPresets } = await openOverlay();
  await drag([200, 200], [400, 300]);
  await screen.getByRole('button', { name: 'Save as preset' }).click();
  const name = screen.getByLabelText('Name of the preset');
  await userEvent.keyboard('A');
  await composeText('z', 'ず');
  // The same key press reaches the page twice, as a key event during composition and as a message.
  // Neither may close the field.
  const pressed = new KeyboardEvent('keydown', { key: 'Escape', isComposing: true, bubbles: true });
  name.element().dispatchEvent(pressed);
  // Simulates the global shortcut, which receives the Escape key, too.
  say({ type: 'escape' });
  await expect.element(name).toHaveFocus();
  // Text typed before, during and after the composition must all be in the name.
  await userEvent.keyboard('B{Enter}');
  await expect.poll(storedPresets).toMatchObject([{ name: 'AずB' }]);
});

test('eight areas are as many as there are shortcuts; a press beside the list closes it', async () => {
  const presets = Array.from({ length: 9 }, (_, id) => ({
    id: `${id}`,
    name: `No. ${id}`,
    x: 0,
    y: 0,
    width: 100,
    height: 100,
  }));
  const { screen, drag, pointer } = await openOverlay(presets);
  await drag([600, 300], [800, 500]);
  await screen.getByRole('button', { name: 'Area presets' }).click();
  await expect.element(screen.getByText('No. 7')).toBeVisible();
  // The ninth preset is left out, and with the list full no further one can be saved.
  await expect.element(screen.getByText('No. 8')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Save New Preset')).not.toBeInTheDocument();

  await screen.getByText('No. 3').click();
  await screen.getByRole('button', { name: 'Area presets' }).click();
  // Moves No. 3 from index 3 to 2. The mark has to follow the preset and not the index.
  await screen.getByRole('button', { name: 'Delete No. 0' }).click();
  await expect.element(screen.getByRole('button', { name: /^No. 3/ })).toHaveAttribute('aria-current', 'true');

  await pointer.moveTo({ x: 700, y: 480 });
  await pointer.press();
  await pointer.release();
  await expect.element(screen.getByText('No. 7')).not.toBeInTheDocument();
});

test('the loupe shows while Command is held during a drag, and never an outdated picture', async () => {
  const { main, screen, pointer } = await openOverlay();
  const picture = (generation: number) => ({
    generation,
    assetUrl: `data:image/png;base64,${generation}`,
    logicalWidth: display.width,
    logicalHeight: display.height,
  });
  // Hidden pictures stay in the document so that they load early, so presence alone proves nothing
  // and visibility is checked.
  const shown = () =>
    [...screen.container.querySelectorAll('img')].filter((image) => image.checkVisibility()).map(({ src }) => src);
  await pointer.moveTo({ x: 200, y: 200 });
  pointer.hold('Meta');
  await pointer.press();
  await pointer.moveTo({ x: 400, y: 300 });
  // Announces generation 4, which makes the picture of generation 3 outdated although it arrives
  // later.
  main.push('loupe-screenshot-cleared', 4);
  main.push('loupe-screenshot', picture(3));
  await twoFrames();
  expect(shown()).toEqual([]);
  main.push('loupe-screenshot', picture(4));
  await expect.poll(shown).toEqual([picture(4).assetUrl]);
  pointer.hold();
  await pointer.moveTo({ x: 410, y: 300 });
  await expect.poll(shown).toEqual([]);
  await pointer.release();
});

test('hidden tips stay hidden until the settings bring them back', async () => {
  const { main, screen } = await openOverlay();
  const tips = screen.getByRole('region', { name: 'Area selection shortcuts' });
  await expect.element(tips).not.toBeInTheDocument();
  // Stands for the settings bringing the tips back. The button then has to store the dismissal,
  // and a second push has to undo it again.
  main.push('app-preferences:updated', createDefaultAppPreferences(false));
  await tips.getByRole('button', { name: 'Hide shortcuts' }).click();
  await expect.element(tips).not.toBeInTheDocument();
  expect(main.callsOf('updateAppPreferences')).toEqual([[{ areaSelectionShortcutsDismissed: true }]]);
  main.push('app-preferences:updated', createDefaultAppPreferences(false));
  await expect.element(tips).toBeVisible();
});
