/*
 * Takes the editor through random and fixed sequences of recording, editing, saving, exporting,
 * crashing and restarting, and compares it with a model of what it should hold. The model is a
 * World: its session describes the open editor, its offer the work lost in a kill or crash, and
 * its projects the content last saved under each path. The steps act on real windows and update
 * the model to match, so a step that forgets the model makes a later comparison fail. Sessions
 * start in begin, whether from a recording, a project or recovered work. Work moves from session
 * to offer when the application or page dies, and back again through takeUp. The safe list of a
 * session holds the states that may be given up without a question, which leave relies on.
 */
import assert from 'node:assert/strict';
import { copyFileSync, existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { EDITOR_ROOT } from '../support/editor-handle';
import { chooseFromMenu, choosingPath, save, saveAs } from '../support/editor-projects';
import { workWithTimeline } from '../support/editor-timeline';
import type { Lumarek, Machine } from '../support/machine';
import { makeNumberedVideo, readFrameNumbers } from '../support/numbered-video';
import { expectEditor, openEditor, recordingPath } from '../support/open-editor';
import { type Random, type Step, walkAtRandom } from '../support/random-walk';
import { EDIT_STEPS, FOOTAGE } from '../support/recording-walk/edit-steps';
import {
  type Edits,
  frameAt,
  listClips,
  listLostMedia,
  listParts,
  NUMBERS_PICTURE,
  NUMBERS_PLACE,
  type Piece,
  parseEdits,
  readEdits,
} from '../support/recording-walk/edits';
import { edit, isSame, type Session, type Work } from '../support/recording-walk/session';
import { openLibrary } from '../support/shares';

const SECONDS = 12;
/**
 * Converts between seconds on the timeline and frame indexes of an exported file: frame 45 is at
 * 1.5 seconds.
 */
const FPS = 30;
const EXPORT_LIMIT_MS = 120_000;
const button = (name: string) => ({ role: 'button', name });

const countSources = (window: RemoteWindow) =>
  window.evaluate(`${EDITOR_ROOT}.editor.getDocument().videoSources.length`);

/**
 * What the application should contain at this point of the walk. Steps change it in place.
 */
interface World {
  machine: Machine;
  /**
   * Replaced after a kill or a quit, so a handle kept from an earlier step may belong to an ended
   * process.
   */
  lumarek: Lumarek;
  /**
   * Null while no editor is open for the walk. This decides which steps are possible.
   */
  session: Session | null;
  /** Lost work that the dock offers. */
  offer: Work | null;
  /** Expected content of each project, by its path. */
  projects: Map<string, Edits>;
  /**
   * Running number for the names of recordings, exports, copies and renamed projects. These raise
   * it on use, while the first save of a recording only reads it.
   */
  fileCount: number;
}

/**
 * An action that needs an open editor. It must leave the session and the world as the application
 * should then be.
 */
type Take = (session: Session, random: Random, world: World) => Promise<void>;

/** Starts a session in an editor that has just opened, and checks its content. */
async function begin(world: World, window: RemoteWindow, { now, project, safe }: Work): Promise<void> {
  // Fails before a session exists if the editor did not open with exactly the expected edits.
  assert.deepEqual(await readEdits(window), now);
  const { lumarek, machine } = world;
  const timeline = workWithTimeline(lumarek, window);
  // Both history lists start empty, even for recovered work. Project and safe states are carried
  // over, so recovered work that was unsaved still has to cause a question when it is left.
  world.session = {
    lumarek,
    imagePath: path.join(machine.home, 'image.png'),
    window,
    timeline,
    past: [],
    now,
    future: [],
    project,
    safe,
  };
}

/** Records with or without camera and sound. */
async function record(world: World, random: Random): Promise<void> {
  const { machine, lumarek } = world;
  // Gives each recording its own copy, because the application deletes temporary recordings and
  // numbers.mp4 is needed again by later ones.
  const take = (name: string) => {
    const file = recordingPath(machine, `${name}-${world.fileCount++}.mp4`);
    copyFileSync(path.join(machine.home, 'numbers.mp4'), file);
    return file;
  };
  const editor = await openEditor(lumarek, {
    videoPath: take('screen'),
    recordingResolution: '720p',
    hasMicAudio: random.below(2) < 1,
    ...(random.below(2) < 1 && { cameraPath: take('camera') }),
  });
  // The wallpaper's address is filled in some time after the editor opens. Edits read earlier
  // would lack it and no longer match once it arrives. The state read here becomes the starting
  // point of the model.
  const now = await until("the desktop's wallpaper", async () => {
    const edits = await readEdits(editor);
    return edits.settings.background.wallpaperUploadUrl === undefined ? undefined : edits;
  });
  // Nothing is safe yet, so closing a fresh recording must cause a question.
  await begin(world, editor, { now, project: null, safe: [] });
}

const exportFile: Take = async (session, _random, world) => {
  const { window, now } = session;
  const file = path.join(world.machine.home, `Export ${world.fileCount++}.mp4`);
  const trigger = { css: '[data-export-trigger] > button:first-child' };
  await choosingPath(world.lumarek, file, () => window.click(trigger));
  const success = { text: 'Exported successfully.' };
  // Exporting gets its own, longer limit of two minutes.
  await until('the export', async () => (await window.count(success)) > 0 || undefined, EXPORT_LIMIT_MS);
  await window.click(button('Close'));
  // A message left on screen would make the next export look finished before it is.
  await window.waitUntilGone(success);
  // An exported state may be left without a question, too. It is added to the safe states, whereas
  // a save replaces them.
  session.safe.push(now);
  const frames = await readFrameNumbers(file, NUMBERS_PLACE);
  const length = listParts(now).at(-1)!.end * FPS;
  // Allows two frames of difference in length: if the last part ends at 4 seconds, 118 to 122
  // frames are accepted.
  assert.ok(Math.abs(frames.length - length) <= 2, `${frames.length} frames instead of ${length}`);
  for (const [index, number] of frames.entries()) {
    const expected = frameAt(now, index / FPS);
    // The model makes no statement about this moment, so any picture is accepted. Null is
    // different: there, no number may be visible.
    if (expected === undefined) continue;
    // Where frame 100 is expected, 98 and 102 pass and 103 fails. An unreadable number fails as
    // well, because the expression is then null.
    const isRight = expected === null ? number === null : number && Math.abs(number.frame - expected) < 2.5;
    assert.ok(isRight, `Frame ${index} of the file shows ${number?.frame} instead of ${expected}.`);
  }
};

/**
 * The first save of a recording has to choose a path, and later ones reuse the session's project.
 * Afterwards only the saved state is safe, so going back to an earlier exported state counts as a
 * change.
 */
const saveProject: Take = async (session, _random, { machine, lumarek, projects, fileCount }) => {
  if (session.project) await save(session.window, session.project);
  else {
    session.project = path.join(machine.home, `Walk ${fileCount}.lumarek`);
    await saveAs(lumarek, session.window, session.project, 'Save Project');
  }
  projects.set(session.project, session.now);
  session.safe = [session.now];
};

/**
 * The session moves to the copy. The project it came from keeps its entry with the content of its
 * own last save, so both can be opened or imported later.
 */
const saveProjectAs: Take = async (session, _random, world) => {
  session.project = path.join(world.machine.home, `Copy ${world.fileCount++}.lumarek`);
  await saveAs(world.lumarek, session.window, session.project);
  world.projects.set(session.project, session.now);
  session.safe = [session.now];
};

/** Appends a saved project after the last clip. */
const importProject: Take = async (session, random, { lumarek, projects }) => {
  const { window, now } = session;
  const [project, added] = random.pick([...projects]);
  // Must be counted before the import, which adds sources. Clips refer to sources by index, so
  // with two sources present, source 0 of the added project becomes source 2.
  const source = (await countSources(window)) as number;
  const clips = listClips(added).map((clip) => ({ ...clip, source: clip.source + source }));
  const add = async () => {
    await window.click(button('Add new asset'));
    await choosingPath(lumarek, project, () => window.click(button('Video Clip')));
  };
  const pieces: Piece[] = [
    ...FOOTAGE,
    'hasRecordedAudio',
    'audioTrackEnabled',
    'hiddenCursorSegmentIds',
    'hiddenCameraSegmentIds',
  ];
  await edit(session, add, { pieces, clips: [...listClips(now), ...clips] });
};

/** Closes the open work and answers the question about unsaved changes. Returns false if the person stays. */
async function leave(session: Session, random: Random, ask: () => Promise<unknown>, hasLeft: () => unknown) {
  // Takes the safe states as they are before the attempt to leave.
  const { window, now, safe } = session;
  const discard = button('Discard');
  await ask();
  // Either outcome may come first, so both are polled. Counting can fail because the window is
  // just closing; that counts as no question, and the next round sees the end.
  const isAsked = await until('a question or an end', async () => {
    if (await hasLeft()) return 'no';
    return (await window.count(discard).catch(() => 0)) > 0 ? 'yes' : undefined;
  });
  if (isAsked === 'no') {
    // Silence is right only if the current edits equal a state that was saved, exported or opened.
    // Equality of content decides, so edits that were undone again do not need a question.
    assert.ok(
      safe.some((kept) => isSame(now, kept)),
      'Unsaved work was given up without a question.',
    );
    return true;
  }
  if (random.below(2) < 1) {
    await window.click(button('Keep Editing'));
    // The next step needs the editor without the dialog over it.
    await window.waitUntilGone({ role: 'alertdialog' });
    return false;
  }
  // The window may close before it confirms the click.
  await window.click(discard).catch(() => {});
  await until('the end', async () => (await hasLeft()) || undefined);
  return true;
}

const close: Take = async (session, random, world) => {
  const { window } = session;
  // A closed window is the proof of leaving. If the person stays, the session remains as it was.
  const hasLeft = () => !window.isOpen;
  if (await leave(session, random, () => window.close(), hasLeft)) world.session = null;
};

/** Waits until the work is stored for a recovery, in a checkpoint. This takes some seconds. */
async function untilKept({ now }: Session, { machine }: World): Promise<void> {
  const root = path.join(machine.userData, 'editor-recovery', 'v1');
  // The walk does not know which folder belongs to its editor, so any folder whose stored edits
  // equal the current ones will do.
  const isKept = (sessionId: string) => {
    const filePath = path.join(root, sessionId, 'current.json');
    if (!existsSync(filePath)) return false;
    // Joins the two parts of the stored edits: the display state of the captions is outside `state`.
    const { state, ...checkpoint } = JSON.parse(readFileSync(filePath, 'utf8'));
    return isSame(parseEdits(JSON.stringify({ ...checkpoint, ...state })), now);
  };
  await until('a checkpoint', () => readdirSync(root).some(isKept) || undefined, 20_000);
}

const killApplication: Take = async (session, _random, world) => {
  await untilKept(session, world);
  await world.lumarek.kill();
  // The session itself becomes the offer, with its edits, project and safe states. The dock of the
  // restarted application should then offer this work.
  Object.assign(world, { session: null, offer: session, lumarek: await world.machine.start() });
};

const crashPage: Take = async (session, random, world) => {
  await untilKept(session, world);
  // Starts listening before the crash, so that the dialog cannot appear unnoticed.
  const prompt = world.lumarek.desktop.expectDialog(60_000);
  await session.window.crash();
  const dialog = await prompt;
  // Has to come before the answer, because takeUp reads the offer. After Cancel the offer stays,
  // and can be taken up or discarded from the dock.
  Object.assign(world, { session: null, offer: session });
  if (random.below(2) < 1) await dialog.choose('Cancel');
  else await takeUp(world, () => dialog.choose('Continue Editing'));
};

/** Runs `ask`, which opens an editor, and checks that the lost work is back in it. */
async function takeUp(world: World, ask: () => Promise<unknown>): Promise<void> {
  const { offer, lumarek } = world;
  const editor = await expectEditor(lumarek, ask);
  // Work that is open again is no longer offered. The comparison in begin then shows whether all
  // of it came back.
  world.offer = null;
  await begin(world, editor, offer!);
}

async function continueEditing(world: World): Promise<void> {
  const dock = await world.lumarek.window('/dock');
  await dock.waitUntilShown();
  await takeUp(world, () => dock.click(button('Continue Editing')));
}

async function discardOffer(world: World): Promise<void> {
  const dock = await world.lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.click(button('Discard Recovery'));
  // Waits for the button to go, since the model drops the offer next. Saved projects are not
  // affected.
  await dock.waitUntilGone(button('Discard Recovery'));
  world.offer = null;
}

/** Chooses a project and finds it in the library. */
async function findProject({ lumarek, projects }: World, random: Random) {
  // Needs at least one project, which the conditions of the steps ensure.
  const [project, now] = random.pick([...projects]);
  const library = await openLibrary(lumarek);
  await library.click(button('Projects'));
  // Cards are labelled with the file name without its extension: Walk 3.lumarek is found as Walk
  // 3.
  const card = { css: `[data-scroll-area] [aria-label="${path.basename(project, '.lumarek')}"]` };
  // The library is still open here, and the caller has to close it.
  return { project, now, library, card };
}

async function openProject(world: World, random: Random): Promise<void> {
  const { project, now, library, card } = await findProject(world, random);
  const open = () => library.click(card);
  // Restores lost work on this project first. Otherwise, it could replace newer edits later.
  if (world.offer?.project === project) await takeUp(world, open);
  else await begin(world, await expectEditor(world.lumarek, open), { now, safe: [now], project });
  await library.close();
}

/** Opens another project in the same window, or in a new one if the open recording has no project. */
const openInstead: Take = async (session, random, world) => {
  const { window } = session;
  const [project, now] = random.pick([...world.projects]);
  // This number rises when the window loads other content. The window stays open here, so its
  // closing cannot serve as the sign of leaving.
  const countLoads = async () => Number(await window.evaluate(`${EDITOR_ROOT}.editor.getView().loadGeneration`));
  const loads = await countLoads();
  const ask = () => choosingPath(world.lumarek, project, () => chooseFromMenu(window, 'File', 'Open Project'));
  // The recording must stay open in its own window. The project opens beside it, is compared and
  // closed again, and the session goes on unchanged.
  if (session.project === null) {
    const beside = await expectEditor(world.lumarek, ask);
    assert.deepEqual(await readEdits(beside), now);
    await beside.close();
    await beside.waitUntilClosed();
    return;
  }
  const hasLeft = async () => (await countLoads()) > loads;
  if (await leave(session, random, ask, hasLeft)) await begin(world, window, { now, safe: [now], project });
};

async function renameProject(world: World, random: Random): Promise<void> {
  const { project, now, library, card } = await findProject(world, random);
  const name = `Renamed ${world.fileCount++}`;
  await library.click(card, { button: 'right' });
  await library.click({ role: 'menuitem', name: 'Rename' });
  // The line break at the end confirms the new name.
  await library.fill({ role: 'textbox', name: 'Name' }, `${name}\n`);
  await library.waitFor({ css: `[data-scroll-area] [aria-label="${name}"]` });
  await library.close();
  // Renaming changes the folder's path, which is the key of the entry. The content stays the same.
  world.projects.delete(project);
  world.projects.set(path.join(path.dirname(project), `${name}.lumarek`), now);
}

async function quit(world: World, random: Random): Promise<void> {
  const { lumarek, session } = world;
  // The answer is not awaited, because the application may end or ask a question instead of
  // replying. leave watches for both.
  const ask = async () => void lumarek.desktop.call('quit').catch(() => {});
  const hasEnded = () => lumarek.exitCode !== null;
  // Without an editor there is nothing to ask about. If the person keeps editing, the application
  // goes on running and must not be started a second time.
  if (!session) await lumarek.quit();
  else if (!(await leave(session, random, ask, hasEnded))) return;
  // An existing offer is left in place, so lost work is expected to outlast a normal restart as
  // well.
  Object.assign(world, { session: null, lumarek: await world.machine.start() });
  await (await world.lumarek.window('/dock')).waitUntilShown();
}

type Check<Subject> = (subject: Subject, world: World) => unknown;

/**
 * Turns an action on a session into a step of the walk. The null check comes first, so neither the
 * condition nor the action runs without a session.
 */
const inEditor = (weight: number, take: Take, isPossible: Check<Session> = () => true): Step<World> => ({
  weight,
  isPossible: (world) => world.session !== null && Boolean(isPossible(world.session, world)),
  take: (world, random) => take(world.session!, random, world),
});

const withoutEditor = (
  weight: number,
  take: Step<World>['take'],
  isPossible: (world: World) => unknown,
): Step<World> => ({
  weight,
  // Keeps these steps away from an open editor, whose session they would overwrite or leave out of
  // date.
  isPossible: (world) => world.session === null && Boolean(isPossible(world)),
  take,
});

/**
 * The world has room for one offer only. A second loss would replace the first in the model, so
 * kill and crash wait until it is gone.
 */
const isNothingOffered = (_: unknown, { offer }: World) => !offer;

await walkAtRandom<World>({
  name: 'recording-walk',
  async begin(machine) {
    // Its numbered frames let an export be checked picture by picture. The files have to exist
    // before the first step copies or adds them.
    await makeNumberedVideo(path.join(machine.home, 'numbers.mp4'), { seconds: SECONDS, ...NUMBERS_PICTURE });
    const green = { width: 200, height: 200, channels: 3, background: 'green' } as const;
    await sharp({ create: green }).toFile(path.join(machine.home, 'image.png'));
    const world: World = {
      machine,
      lumarek: await machine.start(),
      session: null,
      offer: null,
      projects: new Map(),
      fileCount: 0,
    };
    const dock = await world.lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.request('updateAppPreferences', { autoSaveProjectPromptSeen: true });
    return world;
  },
  // Compares the editor with the model, and waits because edits may take a moment to show. With no
  // editor open there is nothing to compare.
  async check({ session }) {
    if (!session) return;
    await until('the edits to be as expected', async () => {
      assert.deepEqual(await readEdits(session.window), session.now);
      return true;
    });
    assert.deepEqual(await listLostMedia(session.window), []);
  },
  usual: [
    // A fixed sequence of actions, in which lost work must come back with its project, however that is opened.
    'record:2 split:5 image:3 save blur:4 move:2 kill open card:1 look:3 save-as:1 import:1 remove-clip:2 undo export',
    { seed: 141, count: 14 },
  ],
  steps: {
    record: withoutEditor(5, record, () => true),
    ...Object.fromEntries(
      Object.entries(EDIT_STEPS).map(([name, { weight, isPossible, take }]) => [
        name,
        inEditor(weight, take, isPossible),
      ]),
    ),
    export: inEditor(2, exportFile),
    save: inEditor(3, saveProject),
    'save-as': inEditor(1, saveProjectAs),
    close: inEditor(3, close),
    kill: inEditor(1, killApplication, isNothingOffered),
    crash: inEditor(1, crashPage, isNothingOffered),
    import: inEditor(2, importProject, ({ now }, { projects }) => projects.size > 0 && now.videoSegments.length < 4),
    'open-instead': inEditor(1, openInstead, (_, { offer, projects }) => !offer && projects.size > 0),
    open: withoutEditor(5, openProject, ({ projects }) => projects.size > 0),
    rename: withoutEditor(1, renameProject, ({ offer, projects }) => !offer && projects.size > 0),
    continue: withoutEditor(4, continueEditing, ({ offer }) => offer),
    'discard-offer': withoutEditor(2, discardOffer, ({ offer }) => offer),
    quit: { weight: 1, take: quit },
  },
});
