/*
 * Performs random sequences of editor actions and compares the app with a model of what it should
 * show. Each step drives the real windows and then updates the `World`, which holds the files, the
 * open editor and the offers to restore lost work. Where the outcome depends on timing, the model
 * keeps a list of allowed states, which shrinks to one when an editor is opened and its content is
 * recognised. `check` compares the files, the editor and the tray's menu with that model. Steps
 * rely on their `isPossible` condition, since many use `world.open` without testing it.
 */
import assert from 'node:assert/strict';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { stretchedForLoad, until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek, Machine } from '../support/machine';
import { type Random, type Step, walkAtRandom } from '../support/random-walk';
import { ScreenshotEditor, takeScreenshot } from '../support/screenshot-editor';
import {
  burnIn,
  describe,
  type Edits,
  expectOneOf,
  FRAME_PX,
  NOTHING,
  pixelsOf,
  placesWith,
  pointOf,
  put,
  shows,
} from '../support/screenshot-edits';
import { openLibrary } from '../support/shares';
import { drawWordGrid, GRID_SIZE } from '../support/word-grid';

/** A screenshot file, or a project in its folder. */
interface Item {
  kind: 'screenshot' | 'project';
  /**
   * For a project this is the folder. Renaming changes it in place, because the open editor and
   * the offers refer to the same object and items are compared by identity.
   */
  path: string;
  /** Everything that the editor may show after opening the item. */
  contents: Edits[];
}

/**
 * The expected state of the editor that is open now. `meetEditor` creates it, the steps change it,
 * and `closeModel` or `kill` drops it.
 */
interface OpenEditor {
  editor: ScreenshotEditor;
  item: Item;
  /** The project that "Save Project" writes to without asking. */
  project: Item | null;
  /** What is opened after a crash: the item, or the project that it was last saved as. */
  base: Item;
  /**
   * What the editor shows now. Replace it through `show` or `edit`, so that the earlier state
   * stays listed as recoverable; only `replacePicture` resets both together.
   */
  edits: Edits;
  /**
   * States for "Undo", the latest last. `past` and `future` together mirror the editor's own
   * history.
   */
  past: Edits[];
  future: Edits[];
  /** Edits that were last saved, copied or exported; closing asks about later ones. Null for a new screenshot. */
  safe: Edits | null;
  /**
   * What the editor showed when it was opened. Discarding falls back to this if nothing was saved,
   * copied or exported since.
   */
  first: Edits;
  /**
   * The edits at the last copy. If they still look the same on closing, the screenshot's file is
   * expected to contain them as pixels.
   */
  copied: Edits | null;
  /** Earlier edits with the time at which they were replaced. */
  earlier: { edits: Edits; endMs: number }[];
}

/** Unsaved work that was lost with its editor and is offered again. */
interface Offer extends Pick<OpenEditor, 'item' | 'base'> {
  /**
   * Any one of these states may come back; which one depends on what was stored before the app was
   * killed.
   */
  contents: Edits[];
}

/**
 * The whole expected state, passed to each step and changed in place. `lumarek` is replaced when
 * the app restarts, so take it from here instead of keeping an older reference.
 */
interface World {
  machine: Machine;
  lumarek: Lumarek;
  items: Item[];
  open: OpenEditor | null;
  /** Offers to restore lost work, the latest last. */
  offers: Offer[];
  /**
   * Mirrors the app's preference `askBeforeClosingUnsavedCaptures`; `toggleQuestion` changes both.
   */
  asksBeforeClosing: boolean;
  /** Counter that gives each new file its own name. */
  count: number;
}

const button = (name: string) => ({ role: 'button', name });
/**
 * Keys that choose a tool. "n" and "i" need extra handling in `draw`: one places its mark with a
 * click, the other opens a file dialog.
 */
const DRAWING_TOOLS = ['r', 'o', 'l', 'Shift+L', 'd', 'n', 'i'];
/** Longest time until continuous edits are stored. */
const LONGEST_UNSAVED_MS = 12_000;

/**
 * The name without its extension, which is how the library labels an item.
 */
const nameOf = (item: Item) => path.parse(item.path).name;
const pictureOf = ({ kind, path: file }: Item) => (kind === 'project' ? path.join(file, 'screenshot.png') : file);

/**
 * Changes what is shown without touching the history, as undo and redo need. The old state is
 * stored with the current time, from which `listRecoverable` tells whether it may still come back.
 */
function show(open: OpenEditor, edits: Edits): void {
  open.earlier.push({ edits: open.edits, endMs: Date.now() });
  open.edits = edits;
}

/**
 * For new changes: the old state becomes undoable, and whatever could be redone is dropped.
 */
function edit(open: OpenEditor, edits: Edits): void {
  open.past.push(open.edits);
  open.future = [];
  show(open, edits);
}

/** Returns all edits that may come back if the editor is killed now. */
function listRecoverable({ edits, earlier }: OpenEditor): Edits[] {
  // A state counts while it was replaced within the limit. With 12 seconds unstretched, one
  // replaced 5 seconds ago may come back, but one replaced 20 seconds ago may not, since something
  // later must have been stored by then.
  const sinceMs = Date.now() - stretchedForLoad(LONGEST_UNSAVED_MS);
  return [edits, ...earlier.filter(({ endMs }) => endMs >= sinceMs).map((each) => each.edits)];
}

async function begin(machine: Machine): Promise<World> {
  const world: World = {
    machine,
    lumarek: await machine.start(),
    items: [],
    open: null,
    offers: [],
    asksBeforeClosing: false,
    count: 0,
  };
  // Marks the prompt about saving projects as seen before the first step, since no step answers
  // it.
  await findDock(world).then((dock) => dock.request('updateAppPreferences', { autoSaveProjectPromptSeen: true }));
  return world;
}

/**
 * Enough for sending requests. The window can exist before its page has set `pageBridge`, hence
 * the second wait.
 */
async function findDock({ lumarek }: World): Promise<RemoteWindow> {
  const dock = await lumarek.window('/dock');
  await until('the dock to load', async () => (await dock.evaluate('"pageBridge" in window')) || undefined);
  return dock;
}

/**
 * Also opens the dock through the status menu, for steps that click in it.
 */
async function openDock(world: World): Promise<RemoteWindow> {
  const dock = await findDock(world);
  await world.lumarek.desktop.statusMenu('Open dock');
  return dock;
}

/**
 * Whether two states look the same. The editor may or may not treat them as equal: it does after a mark was drawn and
 * deleted, but not after one was deleted and drawn again.
 */
const lookAlike = (one: Edits | null, other: Edits | null) =>
  one !== null && other !== null && describe([one]) === describe([other]);

/** Updates the expected state after an editor was closed normally. */
function closeModel(world: World): void {
  const { item, project, edits, copied, safe, first } = world.open!;
  // Compares by identity, unlike `isAsked`: states that merely look alike may or may not count as
  // unsaved, so both outcomes must stay allowed.
  const mayBeDiscarded = world.asksBeforeClosing && edits !== safe;
  // Example: a new screenshot with one mark and no save has `safe` null, so discarding goes back
  // to `first`. After a copy or save, it goes back to that state instead.
  const kept = mayBeDiscarded ? (safe ?? first) : edits;
  // A copied picture replaces its screenshot, unless there were edits after the copy.
  const replaced = item.kind === 'screenshot' && lookAlike(copied, kept) ? [burnIn(kept)] : [];
  // The project that a screenshot was saved as also gets the edits made since then, unless they are discarded, and those
  // that the copied picture shows.
  if (project && project !== item) {
    // Without a question, the project has the latest edits, or possibly its previous content if
    // the editor saw a difference that the model cannot see. After a discard it keeps its content,
    // unless the copied picture brings `kept` along.
    if (!isAsked(world)) project.contents = mayBeDiscarded ? [...project.contents, edits] : [edits];
    else if (replaced.length > 0) project.contents = [...project.contents, kept];
  }
  // If exactly the copied state was kept, the file must contain it as pixels. If the two only look
  // alike, the editor may have kept the layers instead, so both are allowed.
  item.contents = replaced.length > 0 && copied === kept ? replaced : [...replaced, kept];
  world.open = null;
}

/** Whether closing the editor must ask about unsaved edits. */
const isAsked = ({ open, asksBeforeClosing }: World) =>
  open !== null && asksBeforeClosing && !lookAlike(open.edits, open.safe);

/** Closes the editor with `act`, and discards its edits if it asks. */
async function leaveEditor(world: World, act: () => Promise<unknown>): Promise<void> {
  // Remembers the editor before acting, because `act` may already open another window. Without an
  // open editor, `act` still runs and nothing else is expected.
  const { open } = world;
  await act();
  if (!open) return;
  const { window } = open.editor;
  const discard = () => window.click(button('Discard'));
  if (isAsked(world)) await discard();
  // Allows a question or none. A screenshot without stored edits counts as new, so closing may ask although nothing was
  // changed.
  const mayBeAsked = lookAlike(open.edits, open.first) || lookAlike(open.edits, open.safe);
  // The question may appear late or not at all, so this looks for it on each attempt and stops
  // once the window is gone.
  await until('the editor to close', async () => {
    if (window.isOpen && mayBeAsked && (await window.count(button('Discard'))) > 0) await discard();
    return !window.isOpen || undefined;
  });
  // Comes last, because it clears `world.open`, which `isAsked` needs above.
  closeModel(world);
}

/**
 * Finds the new editor and settles which allowed state it shows. That state becomes the start for
 * undo, discard and later comparisons. `isNew` leaves `safe` null, so that closing an unsaved new
 * screenshot counts as unsaved.
 */
async function meetEditor(world: World, { item, base, contents }: Offer, isNew = false): Promise<void> {
  const editor = await ScreenshotEditor.find(world.lumarek);
  const edits = await expectOneOf(editor, contents, true);
  world.open = {
    editor,
    item,
    base,
    project: base.kind === 'project' ? base : null,
    edits,
    past: [],
    future: [],
    safe: isNew ? null : edits,
    first: edits,
    copied: null,
    earlier: [],
  };
}

/**
 * Compares object identity, not paths. An item belongs to the work if it was opened or if it is
 * the project that the work was saved as.
 */
const isOf = (item: Item, work: Pick<OpenEditor, 'item' | 'base'> | null) => work?.item === item || work?.base === item;

/**
 * Opens the item's context menu in the library and chooses `action`. The library stays open and is
 * returned, so the caller must close it.
 */
async function chooseInLibrary(world: World, item: Item, action: string): Promise<RemoteWindow> {
  const library = await openLibrary(world.lumarek);
  const isProject = item.kind === 'project';
  await library.click(button(isProject ? 'Projects' : 'Recent'));
  const entry = isProject ? button(nameOf(item)) : { css: `[data-scroll-area] [aria-label="${nameOf(item)}"]` };
  await library.click(entry, { button: 'right' });
  await library.click({ role: 'menuitem', name: action });
  return library;
}

async function closeLibrary(library: RemoteWindow): Promise<void> {
  await library.close();
  await library.waitUntilClosed();
}

async function take(world: World): Promise<void> {
  const { card, file } = await takeScreenshot(world.lumarek, { x: 0, y: 0, ...GRID_SIZE });
  // Replaces the taken picture before the editor reads it, so that the content is known and places
  // can be recognised by their words.
  writeFileSync(file, await drawWordGrid());
  const item: Item = { kind: 'screenshot', path: file, contents: [NOTHING] };
  world.items.push(item);
  // Editing the new screenshot closes the editor that is open, which may ask about its edits
  // first.
  await leaveEditor(world, () => card.click(button('Edit')));
  await meetEditor(world, { item, base: item, contents: item.contents }, true);
}

/** Continues lost work. A screenshot that was saved as a project keeps its own stored edits. */
async function resume(world: World, offer: Offer, opened: Item): Promise<void> {
  // If the project is opened instead of its screenshot, the screenshot may still have any of the
  // lost states stored, so they join what it may show.
  if (offer.item !== opened) offer.item.contents = [...offer.item.contents, ...offer.contents];
  world.offers = world.offers.filter((each) => each !== offer);
  // Keeps the offer's `base`: a screenshot that had been saved as a project continues to save into
  // that project.
  await meetEditor(world, { ...offer, item: opened });
}

async function openItem(world: World, random: Random): Promise<void> {
  const item = random.pick(world.items);
  const openIt = () => chooseInLibrary(world, item, item.kind === 'project' ? 'Open' : 'Edit');
  // The item is already being edited, so choosing it must leave the editor and its edits as they
  // are. The next `check` would notice a change.
  if (isOf(item, world.open)) return closeLibrary(await openIt());
  let library!: RemoteWindow;
  await leaveEditor(world, async () => {
    library = await openIt();
  });
  // Opening an item with lost work brings that work back. If several offers concern the item, the
  // latest one counts.
  const offer = world.offers.findLast((each) => isOf(item, each));
  if (offer) await resume(world, offer, item);
  else await meetEditor(world, { item, base: item, contents: item.contents });
  await closeLibrary(library);
}

async function rename(world: World, random: Random): Promise<void> {
  const item = random.pick(world.items);
  // Determined before the dialog opens: an item is in use if the editor or an offer refers to it
  // as its item, base or project. The app must then refuse the new name.
  const isInUse = item === world.open?.project || [world.open, ...world.offers].some((work) => isOf(item, work));
  const name = `Renamed ${++world.count}`;
  const library = await chooseInLibrary(world, item, 'Rename');
  // The line break at the end submits the dialog.
  await library.fill({ role: 'textbox', name: 'Name' }, `${name}\n`);
  if (isInUse) {
    await library.waitFor({ css: '[role=dialog] [role=alert]' });
  } else {
    await library.waitUntilGone({ role: 'dialog' });
    // Keeps folder and extension: "Project 2.lumarek" becomes "Renamed 3.lumarek" if the counter
    // was at 2.
    item.path = path.join(path.dirname(item.path), name + path.extname(item.path));
  }
  await closeLibrary(library);
}

async function draw(world: World, random: Random): Promise<void> {
  const { editor } = world.open!;
  const place = random.pick(placesWith(world.open!.edits, / /));
  const tool = random.pick(DRAWING_TOOLS);
  // Spans 15% to 85% of the place's width and 20% to 80% of its height, which keeps the mark off
  // the neighbouring places.
  const [start, end] = [pointOf(world.open!.edits, place, 0.15, 0.2), pointOf(world.open!.edits, place, 0.85, 0.8)];
  if (tool === 'n') {
    await editor.window.press(tool);
    await editor.click(pointOf(world.open!.edits, place));
  } else if (tool === 'i') {
    const red = path.join(world.machine.home, 'red.png');
    const background = 'red';
    await sharp({ create: { width: 96, height: 72, channels: 3, background } }).toFile(red);
    // Expects the dialog before drawing, since the drag itself opens it.
    const chooser = world.lumarek.desktop.expectDialog();
    await editor.draw(tool, start, end);
    await (await chooser).choosePaths(red);
  } else {
    await editor.draw(tool, start, end);
  }
  // Records "m" for all drawing tools, so the model does not tell their marks apart.
  edit(world.open!, put(world.open!.edits, place, 'm'));
}

async function blur({ open }: World, random: Random): Promise<void> {
  const place = random.pick(placesWith(open!.edits, / /));
  // Covers more of the place than a mark does: 10% to 90% of its width.
  await open!.editor.draw('b', pointOf(open!.edits, place, 0.1, 0.2), pointOf(open!.edits, place, 0.9, 0.8));
  edit(open!, put(open!.edits, place, 'b'));
}

async function move({ open }: World, random: Random): Promise<void> {
  const { editor, edits } = open!;
  const from = random.pick(placesWith(open!.edits, /[a-z]/));
  const to = random.pick(placesWith(open!.edits, / /));
  await editor.window.press('Escape');
  await editor.drag(pointOf(open!.edits, from), pointOf(open!.edits, to));
  // Empties the old place, then puts its letter at the new one. With "b" at `from` and a space at
  // `to`, the two are swapped. The letter is read from `edits`, which still has it.
  edit(open!, put(put(edits, from, ' '), to, edits.places[from]!));
}

async function deleteLayer({ open }: World, random: Random): Promise<void> {
  const place = random.pick(placesWith(open!.edits, /[a-z]/));
  await open!.editor.window.press('Escape');
  await open!.editor.click(pointOf(open!.edits, place));
  await open!.editor.window.press('Backspace');
  edit(open!, put(open!.edits, place, ' '));
}

async function frame({ open }: World): Promise<void> {
  const { editor, edits } = open!;
  const isFramed = !edits.isFramed;
  // The field exists once the picture has had a frame, and then 0 removes the frame. Without the
  // field, opening the wallpapers adds the frame.
  if (await editor.window.count({ role: 'spinbutton', name: 'Padding' })) {
    await editor.setNumber('Padding', isFramed ? FRAME_PX : 0);
  } else {
    await editor.window.click(button('Wallpapers'));
    await editor.window.waitFor({ css: '[aria-label="Desktop wallpaper"][aria-pressed="true"]' });
  }
  edit(open!, { ...edits, isFramed });
}

/** Chooses the command by its key, in the editor's menu or in the system's. */
async function choose({ lumarek, open }: World, random: Random, entry: 'Undo' | 'Redo'): Promise<void> {
  const { editor } = open!;
  // Picks one of three functions and calls just that one. All three must have the same effect, as
  // the model does not record the way.
  await random.pick([
    () => editor.window.press(entry === 'Undo' ? 'Meta+z' : 'Meta+Shift+z'),
    () => editor.menu('Edit', entry),
    () => lumarek.desktop.menu('Edit', entry),
  ])();
}

async function undo(world: World, random: Random): Promise<void> {
  await choose(world, random, 'Undo');
  const open = world.open!;
  // Example: with A in `past` and B shown, A is shown afterwards and B can be redone. This uses
  // `show`, because `edit` would clear `future`.
  open.future.push(open.edits);
  show(open, open.past.pop()!);
}

async function redo(world: World, random: Random): Promise<void> {
  await choose(world, random, 'Redo');
  const open = world.open!;
  open.past.push(open.edits);
  show(open, open.future.pop()!);
}

async function copy({ lumarek, open }: World): Promise<void> {
  const { desktop } = lumarek;
  // Removes an earlier picture first, which would otherwise be taken for the new copy.
  await desktop.setClipboard({ text: 'nothing' });
  await desktop.until('an empty clipboard', () => !desktop.state.clipboard.image);
  await open!.editor.window.click(button('Copy screenshot to clipboard'));
  const picture = await desktop.until('the copy', () => desktop.state.clipboard.image);
  assert.ok(await shows(Buffer.from(picture, 'base64'), open!.edits), 'The copy shows what the editor does.');
  // A copy has two effects in the model: closing no longer asks about these edits, and the
  // screenshot's file will get the copied picture when the editor closes.
  open!.copied = open!.edits;
  open!.safe = open!.edits;
}

/**
 * Runs `act`, which replaces the screenshot with the finished picture, and updates the expected state. The new picture
 * belongs to no project.
 */
async function replacePicture(open: OpenEditor, act: () => Promise<void>): Promise<void> {
  const readSource = () => open.editor.window.evaluate(`document.querySelector('img[alt="Screenshot"]').src`);
  // Read before `act`, so that the wait below can notice the change.
  const source = await readSource();
  await act();
  // Compares the picture's URL, because a screenshot without layers looks the same before and after it is replaced.
  await until('the new picture', async () => (await readSource()) !== source || undefined);
  // The project that the screenshot was saved as gets the layers that the picture contains now.
  if (open.project) open.project.contents = [open.edits];
  const burned = burnIn(open.edits);
  await expectOneOf(open.editor, [burned]);
  // The layers are pixels now, so there is nothing to undo, nothing unsaved and no earlier state
  // that could come back after a crash.
  Object.assign(open, { edits: burned, past: [], future: [], safe: burned, copied: null, earlier: [] });
  open.item.contents = [burned];
  // Later crashes offer the screenshot itself again, and the next "Save Project" asks for a new
  // place.
  open.base = open.item;
  open.project = null;
}

async function save(world: World): Promise<void> {
  const open = world.open!;
  // For an opened project, "Save" writes the project and keeps the layers. For a screenshot it
  // replaces the file with the finished picture.
  if (open.item.kind === 'project') return saveProject(world, 'Save');
  await replacePicture(open, () => open.editor.menu('File', 'Save'));
}

/** Exports the screenshot over its own file, and saves the project of that export. */
async function replaceByExport(world: World): Promise<void> {
  // `edits` is taken here, before `replacePicture` swaps it for the burned-in state, because the
  // exported project must still have the layers.
  const { editor, edits, item } = world.open!;
  const folder = path.join(world.machine.home, 'Lumarek');
  const listProjects = () => (existsSync(folder) ? readdirSync(folder) : []);
  // The app names the new project itself, so it is found afterwards as the one entry that was not
  // in the folder before.
  const known = listProjects();
  await replacePicture(world.open!, async () => {
    const chooser = world.lumarek.desktop.expectDialog();
    await editor.menu('File', 'Export PNG');
    await (await chooser).choosePaths(item.path);
    await editor.window.click(button('Save project'));
    await editor.window.waitFor(button('Saved'));
    await editor.window.press('Escape');
    await editor.window.waitUntilGone(button('Open in Finder'));
  });
  const [name] = listProjects().filter((each) => !known.includes(each));
  world.items.push({ kind: 'project', path: path.join(folder, name!), contents: [edits] });
}

async function exportPicture(world: World): Promise<void> {
  const { editor, edits } = world.open!;
  const file = path.join(world.machine.home, `Export ${++world.count}.png`);
  const chooser = world.lumarek.desktop.expectDialog();
  await editor.menu('File', 'Export PNG');
  await (await chooser).choosePaths(file);
  await editor.window.waitFor(button('Open in Finder'));
  await editor.window.press('Escape');
  await editor.window.waitUntilGone(button('Open in Finder'));
  // Exporting to a new file leaves the layers and history alone. It only marks the edits as safe,
  // so closing will not ask about them.
  assert.ok(await shows(readFileSync(file), edits), 'The exported file shows what the editor does.');
  world.open!.safe = edits;
}

async function saveProject(world: World, entry = 'Save Project'): Promise<void> {
  const open = world.open!;
  // A known project is written without a dialog, so a later modification time of its manifest is
  // the sign to wait for. The first save asks for a place instead.
  if (open.project) {
    const manifest = path.join(open.project.path, 'manifest.json');
    const { mtimeMs } = statSync(manifest);
    await open.editor.menu('File', entry);
    await until('the project to be saved', () => statSync(manifest).mtimeMs > mtimeMs || undefined);
  } else {
    const bundle = path.join(world.machine.home, `Project ${++world.count}.lumarek`);
    const chooser = world.lumarek.desktop.expectDialog();
    await open.editor.menu('File', 'Save Project');
    await (await chooser).choosePaths(bundle);
    await until('the project', () => existsSync(path.join(bundle, 'manifest.json')) || undefined);
    // `contents` is filled below, together with the case of an existing project.
    open.project = { kind: 'project', path: bundle, contents: [] };
    world.items.push(open.project);
  }
  open.project.contents = [open.edits];
  // From here on, work lost in a crash is offered as this project, even if a screenshot was
  // opened.
  open.base = open.project;
  open.safe = open.edits;
}

async function close(world: World): Promise<void> {
  await leaveEditor(world, () => world.open!.editor.window.close());
}

/**
 * Possible only while closing asks. The model stays unchanged, so the next `check` proves that
 * nothing was lost.
 */
async function keepEditing({ open }: World): Promise<void> {
  await open!.editor.window.close();
  await open!.editor.window.click(button('Keep Editing'));
  await open!.editor.window.waitUntilGone(button('Keep Editing'));
}

async function quit(world: World): Promise<void> {
  // Does not wait for the call, which may fail when the app ends before answering. `leaveEditor`
  // can then deal with a question about unsaved edits.
  await leaveEditor(world, async () => void world.lumarek.desktop.call('quit').catch(() => {}));
  // The old app must have ended before another one starts on the same machine.
  await world.lumarek.ended;
  world.lumarek = await world.machine.start();
}

async function kill(world: World): Promise<void> {
  await world.lumarek.kill();
  const { open } = world;
  // No normal closing happens here, so the item's contents stay as they were and the lost states
  // go into an offer. If no editor was open, the app just restarts and earlier offers must
  // survive.
  if (open) world.offers.push({ item: open.item, base: open.base, contents: listRecoverable(open) });
  world.open = null;
  world.lumarek = await world.machine.start();
}

async function continueEditing(world: World): Promise<void> {
  await (await openDock(world)).click(button('Continue Editing'));
  // The dock offers the latest lost work and opens it as its base: the project if it was saved as
  // one, otherwise the item.
  const offer = world.offers.at(-1)!;
  await resume(world, offer, offer.base);
}

async function discardRecovery(world: World): Promise<void> {
  await (await openDock(world)).click(button('Discard Recovery'));
  // Drops the latest offer only. If earlier ones remain, `check` expects the tray to offer those
  // next.
  world.offers.pop();
}

async function toggleQuestion(world: World): Promise<void> {
  world.asksBeforeClosing = !world.asksBeforeClosing;
  const dock = await findDock(world);
  await dock.request('updateAppPreferences', { askBeforeClosingUnsavedCaptures: world.asksBeforeClosing });
}

/** Checks that the files, the editor's content and the dock's offer are as expected. */
async function check(world: World): Promise<void> {
  const { open, items, offers } = world;
  for (const item of items) {
    const picture = readFileSync(pictureOf(item));
    // Compares with the pixels alone, since layers are stored beside the picture and not in it.
    // One match among the allowed states is enough.
    const isShown = await Promise.all(item.contents.map((edits) => shows(picture, pixelsOf(edits))));
    assert.ok(isShown.includes(true), `"${item.path}" shows something else than ${describe(item.contents)}.`);
  }
  if (open) await expectOneOf(open.editor, [open.edits]);
  const { desktop } = world.lumarek;
  const isOffered = () =>
    desktop.state.trays.some(({ menu }) => menu.some(({ label }) => label === 'Continue Editing'));
  const expected = offers.length > 0;
  // Waits in both directions, because the tray's menu may follow a restart or a discard with some
  // delay.
  await desktop.until(`${expected ? 'an' : 'no'} offer to continue`, () => isOffered() === expected);
}

const isOpen = ({ open }: World) => open !== null;
const hasWork = ({ open, offers }: World) => open !== null || offers.length > 0;
const hasRoom = ({ open }: World) => open !== null && placesWith(open.edits, / /).length > 0;
/**
 * A lower-case letter stands for a layer that can still be moved or deleted, and a space for a
 * free place.
 */
const hasLayer = ({ open }: World) => open !== null && placesWith(open.edits, /[a-z]/).length > 0;
const isScreenshot = ({ open }: World) => open?.item.kind === 'screenshot';
/**
 * Requires that no editor is open, although offers can remain while one is.
 */
const isOffered = ({ open, offers }: World) => open === null && offers.length > 0;

/**
 * The conditions protect the steps: drawing needs a free place, moving needs a layer and a free
 * place, and undo needs an entry in `past`. A step added here needs a condition for whatever it
 * takes from `world.open`.
 */
const steps: Record<string, Step<World>> = {
  take: { weight: 1, take },
  draw: { weight: 12, isPossible: hasRoom, take: draw },
  blur: { weight: 8, isPossible: hasRoom, take: blur },
  move: { weight: 5, isPossible: (world) => hasLayer(world) && hasRoom(world), take: move },
  delete: { weight: 4, isPossible: hasLayer, take: deleteLayer },
  frame: { weight: 3, isPossible: isOpen, take: frame },
  undo: { weight: 5, isPossible: ({ open }) => Boolean(open?.past.length), take: undo },
  redo: { weight: 5, isPossible: ({ open }) => Boolean(open?.future.length), take: redo },
  copy: { weight: 4, isPossible: isOpen, take: copy },
  save: { weight: 2, isPossible: isOpen, take: save },
  export: { weight: 2, isPossible: isOpen, take: exportPicture },
  replace: { weight: 1, isPossible: isScreenshot, take: replaceByExport },
  'save-project': { weight: 3, isPossible: isOpen, take: (world) => saveProject(world) },
  close: { weight: 5, isPossible: isOpen, take: close },
  'keep-editing': { weight: 3, isPossible: isAsked, take: keepEditing },
  open: { weight: 4, isPossible: ({ items }) => items.length > 0, take: openItem },
  rename: { weight: 1, isPossible: ({ items }) => items.length > 0, take: rename },
  kill: { weight: 4, isPossible: hasWork, take: kill },
  continue: { weight: 10, isPossible: isOffered, take: continueEditing },
  discard: { weight: 4, isPossible: isOffered, take: discardRecovery },
  quit: { weight: 1, isPossible: hasWork, take: quit },
  ask: { weight: 1, isPossible: isOpen, take: toggleQuestion },
};

// The words in the sequences below are keys of `steps`, so renaming a step means changing them
// too. The last entry adds a walk given by seed and count instead of a fixed sequence.
await walkAtRandom({
  name: 'screenshot-walk',
  displays: ['1280x800'],
  begin,
  steps,
  check,
  usual: [
    // Sequences of actions that have each found a fault before.
    'take draw copy draw close open draw kill open draw draw close open draw kill discard open close',
    'take save-project save rename:700 blur:1 blur:2 blur:3 blur:4 blur:5 blur:6 blur:7 blur:8 blur:9 kill continue close',
    'take draw save-project blur close open:1 draw save undo close open:0 draw replace draw save-project close open:2',
    { seed: 1, count: 40 },
  ],
});
