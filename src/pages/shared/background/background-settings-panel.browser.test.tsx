/*
 * Drives the background settings panel in a browser, with its settings in a store so that each
 * change flows back into it. `showPanel` keeps the import of the desktop wallpaper pending until
 * the test calls `answerImport`, so the user's actions can come before or after the answer. The
 * result is read from `background()`. The spy `onSettingsChange` tells the user's edits from
 * changes that the panel makes by itself, which go through `onAutomaticChange`.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { createStore, type Store, useStore } from '#page-services/store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { nextFrame } from '#page-services/testing/next-frame';
import { reportWallpaperError } from '#render-model/wallpaper/wallpaper-errors';
import { CUSTOM_WALLPAPERS } from '#render-model/wallpaper/wallpapers';
import { centreOf, createPointer } from '#ui-kit/testing/pointer.ts';
import { sampleSettings } from '../testing/sample-settings';
import { BackgroundSettingsPanel, type BackgroundSettingsPanelProps } from './background-settings-panel';
import type { PictureHolder } from './picture-holder';
import { WALLPAPER_PAN_PREVIEW_EVENT } from './wallpaper-pan-signal';

const DESKTOP = { ok: true, path: '/desktop-wallpaper.png', assetUrl: '/desktop-wallpaper.png' } as const;
/**
 * Without `exact`, the string "Custom" would also match the button "Custom background".
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const openPicker = () => button(/^Custom background/).click();

/**
 * Draws a real PNG in one colour, so the panel can decode it and the test knows its size and
 * colour.
 */
async function makePicture(width: number, height: number, color: string): Promise<File> {
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, width, height);
  return new File([await context.canvas.convertToBlob()], 'picture.png', { type: 'image/png' });
}

const upload = (file: File) => userEvent.upload(document.querySelector('input[type="file"]')!, file);

/**
 * Both handlers write to the store. The other props are spread last, so a test can put its own
 * handler in place of either.
 */
function Host({ store, ...props }: { store: Store<ProjectSettings> } & Partial<BackgroundSettingsPanelProps>) {
  const settings = useStore(store, (state) => state);
  return (
    <div style={{ width: 260 }}>
      <BackgroundSettingsPanel
        settings={settings}
        onSettingsChange={store.update}
        onAutomaticChange={store.update}
        {...props}
      />
    </div>
  );
}

async function showPanel(initial: ProjectSettings, props: Partial<BackgroundSettingsPanelProps> = {}) {
  await page.viewport(1000, 900);
  // The promise runs its executor at once, so `answerImport` is set before anything can call it.
  // Every import shares this promise, and one made after the answer gets the same result.
  let answerImport!: (answer: typeof DESKTOP | { ok: false; error: string }) => void;
  const imported = new Promise<Parameters<typeof answerImport>[0]>((resolve) => (answerImport = resolve));
  const bridge = installFakePageBridge({ importCurrentDesktopWallpaper: () => imported });
  const store = createStore(initial);
  // Records the user's edits and still applies them. Automatic changes go straight to the store
  // and are not recorded here.
  const onSettingsChange = vi.fn(store.update);
  await render(<Host store={store} onSettingsChange={onSettingsChange} {...props} />);
  return { store, bridge, answerImport, onSettingsChange, background: () => store.getState().background };
}

test("the desktop's wallpaper replaces a placeholder, which is no edit of the user's", async () => {
  const { answerImport, background, onSettingsChange, bridge } = await showPanel(sampleSettings());
  answerImport(DESKTOP);
  await expect.element(button('Desktop wallpaper')).toHaveAttribute('aria-pressed', 'true');
  expect(background()).toMatchObject({ wallpaperUploadUrl: DESKTOP.assetUrl, wallpaperUploadSource: 'desktop' });
  // The wallpaper has reached the store, so it must have come through `onAutomaticChange`.
  expect(onSettingsChange).not.toHaveBeenCalled();
  expect(bridge.callsOf('importCurrentDesktopWallpaper')).toHaveLength(1);
});

test('a wallpaper picked during the import stays, even after a click on the waiting tile', async () => {
  const { answerImport, background } = await showPanel(sampleSettings());
  // A click on the waiting tile asks for the wallpaper before it is there. The later pick has to
  // cancel that wish.
  await button('Desktop wallpaper').click();
  await button('Wallpaper 2').click();
  answerImport(DESKTOP);
  await expect.element(button('Desktop wallpaper')).toHaveAttribute('aria-busy', 'false');
  // The tile is no longer busy, and one more frame lets a late change show itself before the
  // background is compared.
  await nextFrame();
  expect(background()).toEqual(sampleSettings({ wallpaperId: CUSTOM_WALLPAPERS[1]!.id }).background);
  await button('Desktop wallpaper').click();
  expect(background()).not.toHaveProperty('wallpaperId');
});

test('a background that comes at the same moment as the import stays', async () => {
  const { store, answerImport, background } = await showPanel(sampleSettings());
  const chosen = sampleSettings({ wallpaperId: CUSTOM_WALLPAPERS[1]!.id }).background;
  // Fires at the first change of the page after the answer, so the chosen background arrives while
  // the panel is taking in the import. It disconnects first, because the update changes the page
  // again.
  const observer = new MutationObserver(() => {
    observer.disconnect();
    store.update({ background: chosen });
  });
  observer.observe(document.body, { subtree: true, attributes: true, childList: true });
  answerImport(DESKTOP);
  await expect.element(button('Desktop wallpaper')).toHaveAttribute('aria-busy', 'false');
  await nextFrame();
  expect(background()).toEqual(chosen);
});

// Both rows end with the colour #222222, which is also that of the placeholder. The colour alone
// therefore can't tell whether the user has chosen it, and a wallpaper must not replace it the
// next time.
test.each([
  [
    'in the picker',
    { color: '#101010' },
    async () => {
      // This row starts from #101010, so typing the placeholder's colour is a real change.
      await openPicker();
      await page.getByRole('textbox', { name: 'Hex color' }).fill('222222');
    },
  ],
  [
    'by the tab',
    {},
    async () => {
      // Waits until the wallpaper has replaced the placeholder, so that the tab has a colour to
      // bring back.
      await expect.element(button('Desktop wallpaper')).toHaveAttribute('aria-pressed', 'true');
      await button('Custom').click();
    },
  ],
])(
  "the placeholder's own colour stays when it is chosen %s and the panel is shown again",
  async (_, before, choose) => {
    const { store, answerImport, background } = await showPanel(sampleSettings(before));
    answerImport(DESKTOP);
    await choose();
    // Mounts a fresh panel on the same store. An import that it asks for is answered at once, as
    // the promise is already resolved.
    await render(<Host store={store} />);
    await nextFrame();
    await nextFrame();
    expect(background()).toMatchObject({ type: 'solid', color: '#222222' });
    expect(background()).not.toHaveProperty('wallpaperUploadUrl');
  },
);

test('the Custom tab brings back the gradient that a wallpaper has replaced', async () => {
  const gradient = { type: 'gradient', gradientAngle: 90, secondaryColor: '#ffffff' } as const;
  const { answerImport, background } = await showPanel(sampleSettings(gradient));
  answerImport(DESKTOP);
  await button('Library').click();
  await button('Desktop wallpaper').click();
  await expect.poll(() => background().wallpaperUploadUrl).toBe(DESKTOP.assetUrl);
  await button('Custom').click();
  // Compares the whole background, so a leftover field of the wallpaper would fail the test too.
  expect(background()).toEqual(sampleSettings(gradient).background);
});

test.each([
  [
    'desktop',
    () =>
      button('Library')
        .click()
        .then(() => button('Desktop wallpaper').click()),
  ],
  ['custom', () => button('Custom').click()],
] as const)(
  'a %s picture that gave way to a wallpaper comes back from where a save has moved it',
  async (source, showAgain) => {
    // The panel registers holders here for pictures that it remembers outside the settings. They
    // list the addresses in use and accept new ones.
    const pictureHolders = new Set<PictureHolder>();
    const pictured = { wallpaperUploadUrl: DESKTOP.assetUrl, wallpaperUploadSource: source };
    const { background, answerImport } = await showPanel(sampleSettings(pictured), { pictureHolders });
    // With the import refused, the desktop picture can come back only from the panel's memory.
    answerImport({ ok: false, error: 'No access.' });
    await button('Mac').click();
    await button('Wallpaper 1').click();
    // The settings now name a library wallpaper, so the address of the old picture is left to a
    // holder.
    expect([...pictureHolders].flatMap((holder) => holder.listUrls())).toContain(DESKTOP.assetUrl);
    // Plays the part of a save that moves files: "/desktop-wallpaper.png" becomes
    // "/moved/desktop-wallpaper.png".
    for (const holder of pictureHolders) holder.replaceUrls((url) => `/moved${url}`);
    await showAgain();
    await expect.poll(() => background().wallpaperUploadUrl).toBe(`/moved${DESKTOP.assetUrl}`);
  },
);

test('a failed import takes the tile away and is not tried again', async () => {
  const { answerImport, bridge } = await showPanel(sampleSettings());
  answerImport({ ok: false, error: 'No access.' });
  await expect.element(button('Desktop wallpaper')).not.toBeInTheDocument();
  // Leaving the Library tab and returning would give the panel a reason to ask again, but the
  // count must stay at one.
  await button('Mac').click();
  await button('Library').click();
  expect(bridge.callsOf('importCurrentDesktopWallpaper')).toHaveLength(1);
});

test('wallpapers go off and come back as they were, by the switch or by undo', async () => {
  const initial = sampleSettings({ type: 'gradient', wallpaperId: 'custom-1' });
  const { store } = await showPanel(initial);
  await button('Wallpapers').click();
  // Switching off also sets the padding and the corner radius to 0, so switching on has to restore
  // these as well as the wallpaper.
  expect(store.getState()).toEqual(sampleSettings({ type: 'gradient' }, { padding: 0, borderRadius: 0 }));
  await button('Wallpapers').click();
  expect(store.getState()).toEqual(initial);
  await button('Wallpapers').click();
  // Sets the old state from outside, as an undo would, without a call to the panel's handlers. The
  // panel has to follow the settings and not its own memory of the switch.
  store.setState(initial);
  await expect.element(button('Wallpaper 1')).toHaveAttribute('aria-pressed', 'true');
});

test("opening the picker on the document's gradient changes nothing; its stops are added, typed and removed", async () => {
  const { background, onSettingsChange } = await showPanel(sampleSettings({ type: 'gradient', gradientAngle: 10 }));
  await openPicker();
  // Two frames give the picker time to report a value on its own, which it must not do.
  await nextFrame();
  await nextFrame();
  expect(onSettingsChange).not.toHaveBeenCalled();

  await button('Add step').click();
  const hex = page.getByRole('textbox', { name: 'Hex color of step 2' });
  // Spaces around the value and a missing "#" are accepted, and the case of the letters is kept.
  // The Backspace that follows deletes the trailing space and must not remove the step.
  await hex.fill(' 12ab3F ');
  await userEvent.keyboard('{Backspace}');
  await expect.poll(() => background().gradientStops?.[1]).toEqual({ color: '#12ab3F', position: 50 });
  // The edit also turns the angle from 10 to 0, so a change reported on opening could have altered
  // the document's gradient.
  expect(background().gradientAngle).toBe(0);

  // The click moves the focus to the slider, where Backspace removes the step.
  await page.getByRole('slider', { name: 'Step #12AB3F' }).click();
  await userEvent.keyboard('{Backspace}');
  await expect.poll(() => background().gradientStops).toHaveLength(2);
  // With two stops left, none can be removed.
  await expect.element(button(/^Remove step/)).not.toBeInTheDocument();
});

test('an upload is panned, gives way to a colour, and comes back with its crop', async () => {
  const { background } = await showPanel(sampleSettings({ color: '#101010' }), { wallpaperPreviewAspectRatio: 2 });
  const signals: boolean[] = [];
  addEventListener(WALLPAPER_PAN_PREVIEW_EVENT, (event) => signals.push((event as CustomEvent).detail));
  await openPicker();
  await button('Image').click();
  await upload(await makePicture(100, 100, 'red'));
  await expect.element(page.getByAltText('Wallpaper crop preview')).toBeVisible();

  // Drags the uploaded picture, which has room to pan: the preview is 130 px high and the square picture 260 px.
  const pointer = createPointer();
  const middle = centreOf(button('Reposition image').element());
  await pointer.moveTo(middle, { steps: 1, durationMs: 0 });
  await pointer.press();
  // The picture is 260 px high in a preview of 130 px, which leaves 130 px to pan. Dragging down
  // by 39 px moves the focus by 39 / 130 = 0.3, from 0.5 to 0.2. There is no room sideways, so the
  // 20 px to the right leave `focalX` at 0.5.
  await pointer.moveTo({ x: middle.x + 20, y: middle.y + 39 }, { steps: 3, durationMs: 0 });
  await pointer.release();
  const cropped = background();
  expect(cropped.wallpaperTransform).toEqual({ scale: 1, focalX: 0.5, focalY: expect.closeTo(0.2, 1) });
  // One signal starts the drag and one ends it; the moves between them send none.
  expect(signals).toEqual([true, false]);

  await button('Color').click();
  await page.getByRole('textbox', { name: 'Hex color' }).fill('#fff');
  // The short form "#fff" is not taken. `toBe` checks for the same object, so not even an equal
  // copy may have been written.
  expect(background()).toBe(cropped);
  await page.getByRole('textbox', { name: 'Hex color' }).fill('00aaff');
  expect(background()).toEqual(sampleSettings({ color: '#00aaff' }).background);
  await button('Image').click();
  // The picture returns with its address and crop, while the colour chosen in between stays.
  expect(background()).toEqual({ ...cropped, color: '#00aaff' });
});

test('a refused file is told over the picker, which Escape still closes afterwards', async () => {
  const { onSettingsChange } = await showPanel(sampleSettings({ color: '#101010' }));
  await openPicker();
  await button('Image').click();
  await upload(new File([], 'empty.png', { type: 'image/png' }));
  await expect.element(page.getByText('The selected image file is empty.')).toBeVisible();
  await button('Dismiss').click();
  // The message that was just dismissed lay over the picker, and the key must reach the picker
  // again.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(onSettingsChange).not.toHaveBeenCalled();
});

test('noise keeps its grain when it is switched off and on, and a failure of the effects is shown', async () => {
  const { background } = await showPanel(sampleSettings({ color: '#101010' }));
  await button('Add Effects').click();
  await button('Noise').click();
  const seed = background().effects?.noise?.seed;
  expect(seed).toBeTypeOf('number');
  // Noise is already on, so its two clicks switch it off and on. The unchanged seed shows that the
  // grain was kept and not drawn anew.
  for (const name of ['Noise', 'Noise', 'Blur', 'Monochrome']) await button(name).click();
  expect(background().effects?.noise).toEqual({ enabled: true, amount: 50, seed });
  // Reported through the shared error module and not through the panel, so the alert proves that
  // the panel listens to it.
  reportWallpaperError('Out of memory.');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Out of memory.');
  await button('Close').click();
  // Three effects are on: the button names one and counts the others.
  await expect.element(button('Added Effect: Blur & 2 more')).toBeVisible();
});

test("the inset takes the colour of the screenshot's border, and the balance goes to its own handler", async () => {
  const onBalanceChange = vi.fn();
  // A picture in one colour has the same colour along its whole border, so the expected inset
  // colour is known.
  const captureSourcePath = URL.createObjectURL(await makePicture(40, 40, '#204080'));
  const { store } = await showPanel(sampleSettings({ color: '#101010' }), {
    showCaptureFrameControls: true,
    captureSourcePath,
    onBalanceChange,
  });
  await button('Inset').click();
  // Polled, because the picture has to be loaded before its colour can be read.
  await expect
    .poll(() => store.getState().video.inset)
    .toEqual({ enabled: true, width: 12, opacity: 100, color: '#204080' });
  await page.getByRole('switch', { name: 'Balance' }).click();
  expect(onBalanceChange.mock.calls).toEqual([[true]]);
  // The handler is a bare mock that stores nothing, so a value here would mean that the panel had
  // also written the setting itself.
  expect(store.getState().video.balance).toBeUndefined();
});
