/*
 * Drives the whole capture editor in a real browser, mostly through its visible controls, and
 * checks the outcome in the document store, the undo history and the recorded calls to the main
 * process. Each test opens a fresh sample session, sets the answers of a fake bridge and then
 * clicks, types or drags. Answers must be set before the action that asks for them. Where work
 * goes on after the action, the tests poll for its outcome; other checks read the store directly.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { centreOf, createPointer } from '#ui-kit/testing/pointer.ts';
import { CaptureEditor } from './capture-editor';
import { buildInitialDocument } from './document/initial-document';
import { listLayers, refOf } from './document/layers';
import { addBlurOverlay, addImageOverlay, addShapeOverlay, addTextOverlay } from './document/new-layers';
import { composeCaptureExport } from './output/compose-capture-export';
import { openSample } from './testing/open-sample';
import { sampleLaunch } from './testing/sample-launch';
import { SAMPLE_SIZE, widthOfPng } from './testing/sample-screenshot';

// Keeps the real implementation and only records its calls, so that a test can count how often the
// image was drawn.
vi.mock('./output/compose-capture-export', { spy: true });

/**
 * Place of added layers, in fractions of the frame.
 */
const box = { x: 0.1, y: 0.1, width: 0.2, height: 0.2 };
/**
 * Exact names matter, because a plain string otherwise matches parts of a name, too: "Delete"
 * would also find "Delete preset".
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

/**
 * Opens a sample session and returns the bridge, the output callbacks and the editor's members
 * side by side. Tests call the editor's functions detached from their object, so these must not
 * depend on `this`.
 */
async function openEditor(launch?: Partial<CaptureEditorLaunchData>) {
  // A fixed window size keeps the layout the same for tests that drag by pixel offsets.
  await page.viewport(1300, 900);
  // The spy is shared by all tests of the module, so earlier calls would otherwise add to the
  // count.
  vi.mocked(composeCaptureExport).mockClear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { bridge, session } = await openSample(launch);
  const events = {
    onProjectSafe: vi.fn(),
    onCopied: vi.fn(),
    onOutputStarted: vi.fn(),
    beforeReplacing: vi.fn(async () => {}),
    onImageSaved: vi.fn(),
  };
  await render(<CaptureEditor editor={session.editor} output={events} onKeepDrawingToolActiveChange={() => {}} />);
  return { bridge, events, ...session.editor };
}

async function chooseFromFileMenu(name: string): Promise<void> {
  await button(/menu$/).click();
  await page.getByRole('menuitem', { name: 'File' }).click();
  await page.getByRole('menuitem', { name, exact: true }).click();
}

test('Copy gives a PNG at the export scale, drawn once for each version of the document', async () => {
  const { bridge, events, changeExportSettings } = await openEditor();
  // Answers are functions called for each request, so a test can replace one between two clicks.
  bridge.answers.captureEditorCopyToClipboard = () => ({ ok: true });
  // Waits for the total number of finished copies. This keeps a click from overlapping with the
  // copy before it.
  const copy = async (count: number) => {
    await button('Copy screenshot to clipboard').click();
    await expect.poll(() => events.onCopied).toHaveBeenCalledTimes(count);
  };
  await copy(1);
  await copy(2);
  // Choosing JPG affects only exports: the clipboard data is still read as a PNG below, now twice
  // as wide.
  changeExportSettings({ format: 'jpg', scale: 2 });
  await copy(3);
  const widths = bridge
    .callsOf('captureEditorCopyToClipboard')
    .map(([{ pngData }]) => widthOfPng(pngData) / SAMPLE_SIZE.width);
  expect(widths).toEqual([1, 1, 2]);
  // Three copies need two drawings. The second copy reuses the first one's image, and the changed
  // scale asks for a new one.
  expect(composeCaptureExport).toHaveBeenCalledTimes(2);

  bridge.answers.captureEditorCopyToClipboard = () => ({ ok: false, error: 'No clipboard.' });
  await button('Copy screenshot to clipboard').click();
  await expect.element(page.getByText("Couldn't copy the screenshot.")).toBeInTheDocument();
  // Still three, so the refused copy wasn't reported as done.
  expect(events.onCopied).toHaveBeenCalledTimes(3);
});

test('a refused Save keeps the layers; one that succeeds writes scale 1 and flattens', async () => {
  const { bridge, events, store, changeExportSettings } = await openEditor();
  store.edit(addShapeOverlay('circle', box));
  // Neither setting may reach the saved file, which stays a PNG in the screenshot's own size.
  changeExportSettings({ format: 'jpg', scale: 3 });
  bridge.answers.saveCaptureImage = () => ({ ok: false, error: 'ENOSPC' });
  await chooseFromFileMenu('Save');
  await expect.element(page.getByText("The screenshot couldn't be updated.")).toBeVisible();
  // Closes the error message, so that the menu can be used again.
  await button('Dismiss').click();
  expect(store.getDocument().shapeOverlays).toHaveLength(1);

  bridge.answers.saveCaptureImage = () => ({ ok: true });
  await chooseFromFileMenu('Save');
  await expect.poll(() => events.onImageSaved).toHaveBeenCalledOnce();
  // Index 1 is the second request, as the refused one was recorded, too.
  expect(widthOfPng(bridge.callsOf('saveCaptureImage')[1]![0].pngData)).toBe(SAMPLE_SIZE.width);
  // The callback before replacing gets the very bytes that are written.
  expect(events.beforeReplacing).toHaveBeenLastCalledWith(bridge.callsOf('saveCaptureImage')[1]![0].pngData);
  // The layers are now part of the pixels, so they leave the document. The revision rises because
  // the file's content is new even if its path isn't, while the chosen export scale survives.
  expect(store.getDocument()).toMatchObject({ shapeOverlays: [], sourceRevision: 1, exportSettings: { scale: 3 } });
});

test('an export that is cancelled, refused or written, and the project after it', async () => {
  const { bridge, events, store } = await openEditor();
  // Uses the screenshot itself as the added picture, because that path is known to load.
  store.edit(addImageOverlay(store.getDocument().pngPath, box));
  const answers = [
    { ok: false, cancelled: true },
    { ok: false, error: 'EACCES' },
    { ok: true, path: '/out/a.png' },
  ] as const;
  // The call being answered is already recorded, so the first one has length 1 and takes answer 0.
  bridge.answers.captureEditorExport = () => answers[bridge.callsOf('captureEditorExport').length - 1]!;
  bridge.answers.saveCaptureProject = () => ({ ok: false, error: 'ENOSPC' });

  await button('Export 1x PNG').click();
  // A cancelled export shows no message to wait for, so the test waits for the request itself.
  await expect.poll(() => bridge.callsOf('captureEditorExport')).toHaveLength(1);
  await button('Export 1x PNG').click();
  await expect.element(page.getByText("The image couldn't be written to the selected location.")).toBeVisible();
  await button('Dismiss').click();
  // Neither a cancelled nor a refused export may report the project as stored.
  expect(events.onProjectSafe).not.toHaveBeenCalled();

  await button('Export 1x PNG').click();
  // Agrees to store a project along with the export. That fails here, and the message has to say
  // that the image was written nevertheless.
  await button('Always save').click();
  await expect.element(page.getByText(/^The export finished, but/)).toBeVisible();
  await button('Dismiss').click();
  const { pngPath } = store.getDocument();
  bridge.answers.saveCaptureProject = () => ({ ok: true, projectDir: '/out/a.lumarek', pngPath });
  await button('Save project').click();
  await expect.element(button('Saved')).toBeVisible();
  const { manifestJson, ...place } = bridge.callsOf('saveCaptureProject')[1]![0];
  // The later save still knows which file the export wrote, although it was started by another
  // button.
  expect(place).toEqual({ autoSave: true, exportedFilePath: '/out/a.png' });
  // The picture was added by its path, but the project contains its data and so doesn't depend on
  // that file.
  expect((JSON.parse(manifestJson) as CaptureManifest).imageOverlays[0]?.src).toMatch(/^data:image\/png/);
});

test('an export over the screenshot flattens it, goes on at 1x, and gives its project the layers', async () => {
  const { bridge, events, store, changeExportSettings } = await openEditor();
  store.edit(addShapeOverlay('circle', box));
  changeExportSettings({ scale: 2 });
  const { pngPath } = store.getDocument();
  // Answering with the screenshot's own path means that the export has overwritten the file being
  // edited.
  bridge.answers.captureEditorExport = () => ({ ok: true, path: pngPath });
  bridge.answers.saveCaptureProject = () => ({ ok: true, projectDir: '/out/shot.lumarek', pngPath });
  await button('Export 2x PNG').click();
  await expect.poll(() => events.onImageSaved).toHaveBeenCalledOnce();
  // The file now has the doubled size. Keeping scale 2 would double it once more at the next
  // export.
  expect(store.getDocument()).toMatchObject({ shapeOverlays: [], exportSettings: { scale: 1 } });

  await button('Always save').click();
  await expect.element(page.getByText('Export • 2x • PNG')).toBeVisible();
  const [{ manifestJson }] = bridge.callsOf('saveCaptureProject')[0]!;
  // The project gets the state before flattening: the circle as a layer, and the size the
  // screenshot had then.
  expect(JSON.parse(manifestJson)).toMatchObject({ shapeOverlays: [{ kind: 'circle' }], pngDimensions: SAMPLE_SIZE });
});

test('Save in a project saves that, with its layers', async () => {
  const { bridge, store } = await openEditor();
  const pngPath = '/Users/ada/Shot.lumarek/screenshot.png';
  // A path within a project folder is what makes Save write the project instead of the image.
  store.movePicture(pngPath);
  store.edit(addShapeOverlay('circle', box));
  bridge.answers.saveCaptureProject = () => ({ ok: true, projectDir: '/Users/ada/Shot.lumarek', pngPath });
  await chooseFromFileMenu('Save');
  await expect.poll(() => bridge.callsOf('saveCaptureProject')).toMatchObject([[{ saveAs: false }]]);
  // One history entry, that of the circle, shows that saving neither flattened the layers nor
  // cleared the undo steps.
  expect(store.getState()).toMatchObject({ data: { shapeOverlays: [{ kind: 'circle' }] }, historyPast: [{}] });
});

test('an export that no canvas can hold asks for a smaller scale', async () => {
  const { store, changeSettings, changeExportSettings } = await openEditor();
  // The setting replaces the whole `video` object, so the other values are copied into it.
  changeSettings({ video: { ...store.getDocument().settings.video, padding: 2200 } });
  changeExportSettings({ scale: 3 });
  await button('Export 3x PNG').click();
  await expect.element(page.getByText('The image is too large at this scale.')).toBeVisible();
});

test('an edit made while the project is written still counts as unsaved', async () => {
  const { bridge, events, store } = await openEditor();
  bridge.answers.saveCaptureProject = () => {
    // The edit happens while the first request is being answered, after its manifest was handed
    // over. The second request finds the document unchanged.
    if (bridge.callsOf('saveCaptureProject').length === 1) store.edit(addShapeOverlay('circle', box));
    return { ok: true, projectDir: '/a.lumarek', pngPath: '/a.lumarek/screenshot.png' };
  };
  await chooseFromFileMenu('Save Project');
  await chooseFromFileMenu('Save Project As…');
  await expect.poll(() => bridge.callsOf('saveCaptureProject').map(([{ saveAs }]) => saveAs)).toEqual([false, true]);
  // Compares by identity: an edit creates a new document object, so the first save reports an
  // outdated one and the second the current one.
  const isCurrent = ([saved]: unknown[]) => saved === store.getDocument();
  await expect.poll(() => events.onProjectSafe.mock.calls.map(isCurrent)).toEqual([false, true]);
});

test('shapes of one kind share a panel and an undo step; mixed ones show the list', async () => {
  const { store } = await openEditor();
  for (const kind of ['rectangle', 'rectangle', 'numbered'] as const) store.edit(addShapeOverlay(kind, box));
  // All three layers are selected at first, which is a mixed selection and brings up the list.
  const refs = listLayers(store.getDocument()).map(refOf);
  const strokes = () =>
    store
      .getDocument()
      .shapeOverlays.slice(0, 2)
      .map(({ color, strokeWidth }) => `${color} ${strokeWidth}`);
  store.selectLayers(refs);
  await page
    .getByRole('region', { name: 'Layers' })
    .getByRole('button', { name: 'Marker 1' })
    .click({ modifiers: ['Shift'] });
  // Shift-clicking the marker took it out of the selection, leaving the two rectangles. Their
  // stroke width now becomes 0.
  await button('Remove stroke').click();
  await button('Stroke color: Select...').click();
  await page.getByRole('textbox', { name: 'Hex color' }).fill('00AAFF');
  // Choosing a colour brings a removed stroke back at width 3, and the hex value works without its
  // "#".
  expect(strokes()).toEqual(['#00AAFF 3', '#00AAFF 3']);
  await userEvent.keyboard('{Escape}');
  store.undo();
  // One undo reverts the colour and the width of both shapes, but not the removal of the stroke
  // before it.
  expect(strokes()).toEqual(['#FF0000 0', '#FF0000 0']);
});

test('a text takes a typed width within bounds, and loses it by "Fit"', async () => {
  const { store, updateSelectedLayers } = await openEditor();
  store.edit(addTextOverlay);
  updateSelectedLayers('text', { width: 200, positionX: 0.3 });
  const text = () => store.getDocument().textOverlays[0]!;
  // Each row starts from the width the previous one left. 0 is ignored and keeps 200, 9000 is cut
  // to 7680, the comma is skipped, 12.5 loses its fraction, and letters leave the 12 alone.
  for (const [typed, width] of [
    ['0', 200],
    ['9000', 7680],
    ['1,920', 1920],
    ['12.5', 12],
    ['abc', 12],
  ] as const) {
    await page.getByRole('textbox', { name: 'Width' }).fill(typed);
    expect(text().width).toBe(width);
  }
  await page.getByRole('combobox', { name: 'Width mode' }).selectOptions('Fit');
  await button('Align right').click();
  expect(text().horizontalAlignment).toBe('right');
  // Fitting gives up the fixed width and the position together, and aligning afterwards must not
  // bring either back.
  expect([text().width, text().positionX]).toEqual([undefined, undefined]);
});

test('the panel shows a size while it is dragged', async () => {
  const { store } = await openEditor();
  store.edit(addTextOverlay);
  const findHandle = () => document.querySelector('[data-overlay-handle="e"]');
  // The handle appears a moment after the layer is added, so it has to be awaited before
  // measuring.
  await expect.poll(findHandle).not.toBeNull();
  const { x, y } = centreOf(findHandle()!);
  const pointer = createPointer();
  await pointer.moveTo({ x, y });
  await pointer.press();
  await pointer.moveTo({ x: x + 60, y });
  await expect.element(page.getByRole('textbox', { name: 'Width' })).toBeVisible();
  // The pointer is still down. The panel shows a width while the document has none, so the value
  // comes from the running drag.
  expect(store.getDocument().textOverlays[0]).not.toHaveProperty('width');
  await pointer.release();
});

test('a new text takes what is typed, and undo takes back the run', async () => {
  const { store } = await openEditor();
  // The history before the text exists, to compare with after everything was undone.
  const { historyPast } = store.getState();
  const text = () => store.getDocument().textOverlays[0]?.text;
  // The "t" adds the text, and the remaining letters replace its placeholder without a click into
  // any field.
  await userEvent.keyboard('tHello');
  expect(text()).toBe('Hello');
  // Ends the undo step in the middle of typing. Undo must still revert the whole typed text.
  store.endStep();
  await userEvent.keyboard(' you{Meta>}z{/Meta}');
  // Back at the placeholder: the undo covered "Hello" and " you", although a step ended between
  // them.
  expect(text()).toBe('Type your text');
  await userEvent.keyboard('{Meta>}{Shift>}z{/Shift}{/Meta}');
  expect(text()).toBe('Hello you');
  await userEvent.keyboard('{Meta>}z{/Meta}{Escape}{Meta>}z{/Meta}');
  // The first undo reverts the typing and the second removes the text itself, which leaves the
  // history as it was at the start.
  expect(store.getState()).toMatchObject({ data: { textOverlays: [] }, historyPast });
  // Two redos mirror this: one brings the text back, the other its typed content.
  store.redo();
  store.redo();
  expect(text()).toBe('Hello you');
});

test('a text that is typed into on the canvas follows an undo of what was typed before', async () => {
  const { store } = await openEditor();
  await userEvent.keyboard('tHello{Escape}');
  await button('Text layer').dblClick();
  // The undo reaches the typing that preceded this editing. If the field kept its old content, the
  // result would be "Hello!".
  await userEvent.keyboard('{Meta>}z{/Meta}!');
  expect(store.getDocument().textOverlays[0]!.text).toBe('Type your text!');
});

test('Escape puts a dragged slider back, and leaves no undo step', async () => {
  const { store } = await openEditor();
  store.edit(addBlurOverlay(box));
  // Remembers the document object itself, because the last check compares by identity.
  const { data, historyPast, selectedLayers } = store.getState();
  const pointer = createPointer();
  const slider = page.getByRole('group', { name: 'Pixel Size' });
  await expect.element(slider).toBeVisible();
  const { x, y } = centreOf(slider.element());
  await pointer.moveTo({ x: x + 40, y: y + 14 }, { durationMs: 0 });
  await pointer.press();
  await pointer.moveTo({ x: x + 90, y: y + 14 }, { durationMs: 0 });
  expect(store.getDocument().blurOverlays[0]?.pixelSize).toBeGreaterThan(30);
  await userEvent.keyboard('{Escape}');
  // The button is still held after Escape, so this movement checks that the rest of the drag no
  // longer changes the value.
  await pointer.moveTo({ x: x + 60, y: y + 14 }, { durationMs: 0 });
  await pointer.release();
  expect(store.getState()).toMatchObject({ historyPast, selectedLayers });
  expect(store.getDocument()).toBe(data);
});

test('undo works right after a slider was dragged', async () => {
  const { store } = await openEditor();
  store.edit(addBlurOverlay(box));
  const before = store.getDocument();
  const slider = page.getByRole('group', { name: 'Pixel Size' });
  await slider.click({ position: { x: 240, y: 40 } });
  expect(store.getDocument().blurOverlays[0]?.pixelSize).toBeGreaterThan(30);
  // No step is ended by hand here, so releasing the slider has to do it and leave the keyboard
  // shortcut working.
  await userEvent.keyboard('{Meta>}z{/Meta}');
  // The same object as before, blur layer included: only the slider's change was undone.
  expect(store.getDocument()).toBe(before);
});

test('Escape closes an open list, then the panel, and a choice can be undone at once', async () => {
  const { store } = await openEditor();
  store.edit(addTextOverlay);
  const text = () => store.getDocument().textOverlays[0]!;
  const weight = text().fontWeight;
  const list = page.getByRole('combobox', { name: 'Font weight' });
  await list.click();
  await page.getByRole('option', { name: 'Thin' }).click();
  expect(text().fontWeight).toBe(100);
  await userEvent.keyboard('{Meta>}z{/Meta}');
  expect(text().fontWeight).toBe(weight);

  await list.click();
  // With the list open, "r" belongs to the list and must not choose a tool. The first Escape
  // closes only the list, so the text stays selected until the second.
  await userEvent.keyboard('r{Escape}');
  expect(store.getState()).toMatchObject({ activeTool: 'pointer', selectedLayers: [{ id: text().id }] });
  await userEvent.keyboard('{Escape}');
  expect(store.getState().selectedLayers).toEqual([]);
});

test('undo works in a sheet beside the panel, where the keys of tools and Delete do nothing', async () => {
  const { store } = await openEditor();
  store.edit(addBlurOverlay(box));
  await button('Wallpapers').click();
  await button('Add Effects').click();
  await button('Pixelate').click();
  // Separates Pixelate from Noise, so that the undo below takes back Noise alone.
  store.endStep();
  const before = store.getDocument();
  await page.getByRole('button', { name: 'Noise' }).click();
  // Had Delete removed the selected blur layer, the undo would restore that layer and leave Noise
  // on. Getting the earlier document back rules this out.
  await userEvent.keyboard('r{Delete}{Meta>}z{/Meta}');
  expect(store.getDocument()).toBe(before);
  expect(store.getState().activeTool).toBe('pointer');
});

test('the eyedropper gives its colour in capitals, and nothing when it is left by Escape', async () => {
  const open = vi.fn().mockRejectedValueOnce(new DOMException('', 'AbortError'));
  vi.stubGlobal(
    'EyeDropper',
    class {
      /**
       * The single rejection queued above is used up first, and later calls get the colour. The
       * name on the right is the outer mock, which all instances share.
       */
      open = open.mockResolvedValue({ sRGBHex: '#a1b2c3' });
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const { store } = await openEditor();
  await button('Global color').click();
  await button('Pick color from screen').click();
  // The default colour, so the aborted choice changed nothing.
  expect(store.getDocument().globalColor).toBe('#FF0000');
  await button('Pick color from screen').click();
  await expect.poll(() => store.getDocument().globalColor).toBe('#A1B2C3');
});

test('a preset is edited as a copy, applied while it is active, renamed and deleted', async () => {
  const { store, changeSettings } = await openEditor();
  const openSettings = async () => {
    await button('Preset settings').click();
    await button('Global Color').click();
    await button('Use color #0090FF').click();
  };
  await button('Presets').click();
  // The button of the active preset is disabled, which the test uses again after the deletion.
  await expect.element(button('Default')).toBeDisabled();
  await button('Register Current Preset').click();
  await openSettings();
  await button('Close preset settings').click();
  // Closing the dialog without saving discards the colour chosen there.
  expect(store.getDocument().globalColor).toBe('#FF0000');

  // Changes the padding by hand. Saving a preset must then apply only the parts that were edited in its dialog.
  changeSettings({ video: { ...store.getDocument().settings.video, padding: 33 } });
  await openSettings();
  // A name of blanks isn't taken: the preset is still found as "Custom Preset #1" further below.
  await page.getByRole('textbox', { name: 'Preset Name' }).fill('  ');
  await button('Save Preset').click();
  expect(store.getDocument()).toMatchObject({ globalColor: '#0090FF', settings: { video: { padding: 33 } } });
  const steps = store.getState().historyPast.length;
  await button('Preset settings').click();
  await button('Save Preset').click();
  // Saving a preset without a change must not add an empty undo step.
  expect(store.getState().historyPast.length).toBe(steps);
  await button('Default').click();
  expect(store.getDocument().globalColor).toBe('#FF0000');

  await button('Custom Preset #1').dblClick();
  // The typed name replaces the old one. It loses its leading space and is cut, so that 15
  // characters remain in the question below.
  await userEvent.keyboard(' Blue like the sky{Enter}');
  await button('Preset settings').click();
  await button('Delete preset').click();
  await expect
    .element(page.getByText('This will permanently delete “Blue like the s”. This action cannot be undone.'))
    .toBeVisible();
  await button('Delete').click();
  // Deleting the active preset makes the default one active again.
  await expect.element(button('Default')).toBeDisabled();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test("a preset with the desktop's wallpaper brings the one of today, but not when only its colour is edited", async () => {
  const { bridge, store, changeSettings } = await openEditor();
  // The test decides when the wallpaper arrives, so it can look at the state before that.
  const wallpaper = Promise.withResolvers<{ ok: true; path: string; assetUrl: string }>();
  bridge.answers.importCurrentDesktopWallpaper = () => wallpaper.promise;
  const { background } = store.getDocument().settings;
  changeSettings({
    background: { ...background, wallpaperUploadUrl: 'lumarek-file:///old.png', wallpaperUploadSource: 'desktop' },
  });
  await button('Presets').click();
  await button('Register Current Preset').click();
  await button('Preset settings').click();
  await button('Global Color').click();
  await button('Use color #0090FF').click();
  await button('Save Preset').click();
  const readLook = () => {
    const { globalColor, settings } = store.getDocument();
    return [globalColor, settings.background.wallpaperUploadUrl];
  };
  // Only the colour was edited, so saving applies that and leaves the old picture in place.
  expect(readLook()).toEqual(['#0090FF', 'lumarek-file:///old.png']);
  // Choosing the preset as a whole asks for the current desktop picture, which replaces the stored
  // address once it arrives.
  await button('Custom Preset #1').click();
  wallpaper.resolve({ ok: true, path: '', assetUrl: 'lumarek-file:///new.png' });
  await expect.poll(readLook).toEqual(['#0090FF', 'lumarek-file:///new.png']);
});

test('a new screenshot opens with the start-up preset, which is nothing to undo', async () => {
  const { settings } = buildInitialDocument(sampleLaunch());
  const wide = { ...settings, video: { ...settings.video, padding: 77 } };
  const preset = { id: 'wide', name: 'Wide', isDefault: false, settings: wide, globalColor: '#0090FF' };
  // The preset has to be stored before the editor opens, as it shapes the initial document.
  localStorage.setItem('orvelle.capturePresets', JSON.stringify([preset]));
  localStorage.setItem('orvelle.captureStartupPresetId', 'wide');
  onTestFinished(() => localStorage.clear());
  // Overrides this one field of the sample launch data, so that the screenshot counts as new.
  const { store } = await openEditor({ defaultSource: undefined as never });
  expect(store.getState()).toMatchObject({
    data: { settings: { video: { padding: 77 } }, globalColor: '#0090FF' },
    historyPast: [],
  });
});

test("switching the wallpapers on is one undo step, also when the desktop's picture comes later", async () => {
  const { bridge, store } = await openEditor();
  const wallpaper = Promise.withResolvers<{ ok: true; path: string; assetUrl: string }>();
  bridge.answers.importCurrentDesktopWallpaper = () => wallpaper.promise;
  const { settings } = store.getDocument();
  await button('Wallpapers').click();
  // Ends the step before the picture is there. The late change still has to join it instead of
  // forming a second one.
  store.endStep();
  wallpaper.resolve({ ok: true, path: '', assetUrl: 'lumarek-file:///desktop.png' });
  await expect
    .poll(() => store.getDocument().settings.background.wallpaperUploadUrl)
    .toBe('lumarek-file:///desktop.png');
  store.undo();
  // The same settings object after a single undo proves that nothing of the switch is left.
  expect(store.getDocument().settings).toBe(settings);
});

test('an inset can be undone, although its colour is found a moment after it', async () => {
  const { store } = await openEditor();
  const inset = () => store.getDocument().settings.video.inset;
  await button('Inset').click();
  store.endStep();
  // The colour comes from an analysis that finishes after the click, and after the step was ended.
  await expect.poll(() => inset()?.color).toBeDefined();
  store.undo();
  expect(inset()?.enabled).toBe(false);
});

test('a typed crop width pulls the crop back inside the screenshot', async () => {
  const { store, setCropRegion } = await openEditor();
  setCropRegion({ x: 0.6, y: 0, width: 0.25, height: 1 });
  await button(/Crop Image$/).click();
  await page.getByRole('spinbutton', { name: 'W', exact: true }).fill(String(SAMPLE_SIZE.width / 2));
  await button('Apply').click();
  // Half the width is 0.5. Starting at 0.6 it would end at 1.1, so the left edge moves to 0.5 and
  // the typed width is kept.
  expect(store.getDocument().cropRegion).toEqual({ x: 0.5, y: 0, width: 0.5, height: 1 });
});

test('a width typed for several pictures leaves each its own shape', async () => {
  const { store, addPicture } = await openEditor();
  // Both pictures start in the same square box, so the different heights below come from their own
  // proportions.
  const box = { x: 0, y: 0, width: 0.5, height: 0.5 };
  addPicture({ src: 'data:,', width: 400, height: 100 }, box);
  addPicture({ src: 'data:,', width: 100, height: 100 }, box);
  store.selectLayers(store.getDocument().imageOverlays.map(({ id }) => ({ kind: 'image', id })));
  await page.getByRole('spinbutton', { name: 'W', exact: true }).fill('160');
  await userEvent.keyboard('{Enter}');
  // The frame is 1600 by 1000 here, so 160 is 0.1 of its width. The 4:1 picture becomes 40 high,
  // or 0.04, and the square one 160, or 0.16.
  expect(store.getDocument().imageOverlays.map(({ width, height }) => [width, height])).toEqual([
    [0.1, expect.closeTo(0.04)],
    [0.1, expect.closeTo(0.16)],
  ]);
});
