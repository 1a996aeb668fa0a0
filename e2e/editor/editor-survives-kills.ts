import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readdirSync, readFileSync, watch } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import {
  assertNoLeftovers,
  chooseFromMenu,
  countBlocks,
  dismissMessage,
  makeRecording,
  readBundle,
  save,
  saveAs,
  untilBlocks,
} from '../support/editor-projects';
import type { Lumarek, Machine } from '../support/machine';
import { expectEditor, openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { fillDisk, onSmallDisk, takeOwnMounts } from '../support/small-disk';

const KILLS = 30;
/** Minimum number of file system changes that a save makes in the project's two folders. */
const CHANGES_OF_A_SAVE = 7;
/** Minimum number of file system changes that a checkpoint makes in its session's folder. */
const CHANGES_OF_A_CHECKPOINT = 5;
const LONGEST_PAUSE_MS = 300;

const CONTINUE_BUTTON = { role: 'button', name: 'Continue Editing' };

/** What is running at each kill. A checkpoint without a save starts only after some seconds. */
const MOMENTS = ['save', 'edit', 'save', 'edit', 'save', 'checkpoint'] as const;

/** Copies a title card. The number of cards then shows how many edits were kept. */
async function edit(editor: RemoteWindow): Promise<number> {
  await editor.waitUntilGone({ css: '[role=menu]' });
  const count = await countBlocks(editor, 'Title card');
  // Selects the last card, which lies on top of the others.
  if ((await editor.count({ css: '[aria-label^="Title card "][aria-pressed=true]' })) === 0) {
    await editor.click({ css: `[aria-label="Title card ${count}"]` });
  }
  await editor.press('Meta+d');
  await untilBlocks(editor, 'Title card', count + 1);
  return count + 1;
}

function findSession(machine: Machine): string {
  const root = path.join(machine.userData, 'editor-recovery', 'v1');
  const [session, ...others] = readdirSync(root);
  assert.deepEqual(others, []);
  return path.join(root, session!);
}

function countCheckpointed(machine: Machine): number {
  const file = ['current.json', 'previous.json'].map((name) => path.join(findSession(machine), name)).find(existsSync);
  return JSON.parse(readFileSync(file!, 'utf8')).state.fillerBlocks.length;
}

/** Calls back at a random point of a write that makes at least this many changes in these folders. */
async function interruptWrite(
  folders: string[],
  changeCount: number,
  interrupt: () => Promise<void>,
  start?: () => Promise<void>,
): Promise<void> {
  let changesLeft = Math.floor(Math.random() * changeCount);
  let interrupting: Promise<void> | undefined;
  const watchers = folders.map((folder) =>
    watch(folder, () => {
      if (changesLeft-- === 0) interrupting = interrupt();
    }),
  );
  // Ignores the error if the page was killed before it confirmed the click.
  await start?.().catch((error) => assert.ok(interrupting, error));
  await until('the write to get under way', () => interrupting && true);
  for (const watcher of watchers) watcher.close();
  await interrupting;
}

async function surviveKills(machine: Machine, projectDir: string): Promise<[Lumarek, RemoteWindow]> {
  let lumarek = await machine.start();
  let editor = await openEditor(lumarek, await makeRecording(machine, 2));
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await untilBlocks(editor, 'Title card', 1);
  let bundle = await saveAs(lumarek, editor, projectDir);
  const assetsOf = ({ videoSourceFilenames, cursorDataFilename }: typeof bundle) => [
    videoSourceFilenames,
    cursorDataFilename,
  ];
  const assets = assetsOf(bundle);
  const outcomes = { old: 0, new: 0 };
  let keptWithoutSave = 0;

  for (let round = 0; round < KILLS; round++) {
    // Every fifth kill ends the whole application instead of the page. The last round is one of them, because the
    // application's next launch deletes leftovers in the project.
    const victim = round % 5 === 4 ? 'application' : 'page';
    const moment = MOMENTS[round % MOMENTS.length]!;
    const prompt = victim === 'page' ? lumarek.desktop.expectDialog(60_000) : null;
    const kill = () => (victim === 'page' ? editor.crash() : lumarek.kill());

    let made = await edit(editor);
    // Number of edits that must survive the kill. A save secures all of them, because it writes a checkpoint before it
    // changes the project.
    const secured = moment === 'checkpoint' ? made - 1 : made;
    if (moment === 'save') {
      const folders = [projectDir, path.join(projectDir, 'assets')];
      await interruptWrite(folders, CHANGES_OF_A_SAVE, kill, () => chooseFromMenu(editor, 'File', 'Save Project'));
    } else if (moment === 'checkpoint') {
      await interruptWrite([findSession(machine)], CHANGES_OF_A_CHECKPOINT, kill);
    } else {
      await chooseFromMenu(editor, 'File', 'Save Project');
      // Waits only for the saved content, because temporary files of a killed save stay in the project until the next
      // launch.
      bundle = await until('the save', () => {
        const saved = readBundle(projectDir);
        return saved.fillerBlocks.length === secured ? saved : undefined;
      });
      made = await edit(editor);
      await wait(Math.random() * LONGEST_PAUSE_MS);
      await kill();
    }

    if (prompt) {
      editor = await expectEditor(lumarek, async () => (await prompt).choose('Continue Editing'));
    } else {
      lumarek = await machine.start();
      const dock = await lumarek.window('/dock');
      await dock.waitUntilShown();
      await dock.waitFor(CONTINUE_BUTTON);
      // Every second time, opens the project instead of clicking "Continue Editing". This must restore the lost work,
      // too.
      const opensProject = round % 10 === 4;
      editor = await expectEditor(lumarek, () =>
        opensProject ? dock.request('openEditorWindow', JSON.stringify({ projectDir })) : dock.click(CONTINUE_BUTTON),
      );
      assert.equal(await dock.request('getEditorRecoveryStatus'), null);
    }

    const what = `Kill ${round + 1}, of the ${victim}`;
    const checkpointed = countCheckpointed(machine);
    assert.ok(checkpointed === secured || checkpointed === made, `${what}: ${checkpointed} of ${made} edits are kept.`);
    await untilBlocks(editor, 'Title card', checkpointed);
    assert.equal(await editor.count({ css: '[role=alertdialog], [role=dialog]' }), 0, what);

    const before = bundle;
    bundle = readBundle(projectDir);
    assert.deepEqual(assetsOf(bundle), assets, what);
    const isNew = moment === 'save' && bundle.fillerBlocks.length === made;
    if (!isNew) assert.deepEqual(bundle, before, what);
    if (moment === 'save') outcomes[isNew ? 'new' : 'old']++;
    if (moment === 'checkpoint' && checkpointed === made) keptWithoutSave++;
  }
  assert.ok(keptWithoutSave > 0, 'No edit was kept without a save.');
  machine.keep('outcomes.json', JSON.stringify({ bundleAfterKilledSave: outcomes }));
  return [lumarek, editor];
}

await takeOwnMounts();
await scenario(
  'editor-survives-kills',
  async (machine) => {
    const disk = path.join(machine.home, 'disk');
    const projectDir = path.join(disk, 'Walk.lumarek');
    mkdirSync(disk);
    await onSmallDisk(disk, 16, async () => {
      const [, editor] = await surviveKills(machine, projectDir);
      const bundle = await save(editor, projectDir);

      const free = fillDisk(disk);
      const count = await edit(editor);
      await chooseFromMenu(editor, 'File', 'Save Project');
      await editor.waitFor({ text: "Couldn't save project" });
      machine.keep('full-disk.png', await editor.picture());
      await dismissMessage(editor, "Couldn't save project");
      assert.deepEqual(readBundle(projectDir), bundle);
      assertNoLeftovers(projectDir);
      free();
      assert.equal((await save(editor, projectDir)).fillerBlocks.length, count);
    });
  },
  { displays: ['1280x800'] },
);
