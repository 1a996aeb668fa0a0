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
/** A save changes its bundle's two folders at least so often. */
const CHANGES_OF_A_SAVE = 7;

/** Each edit adds a title card, so their number tells how much of the work there is. */
async function edit(editor: RemoteWindow): Promise<number> {
  const count = (await countBlocks(editor, 'Title card')) + 1;
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await untilBlocks(editor, 'Title card', count);
  return count;
}

function readCheckpoint(machine: Machine): { state: { fillerBlocks: unknown[] } } {
  const root = path.join(machine.userData, 'editor-recovery', 'v1');
  const [session, ...others] = readdirSync(root);
  assert.deepEqual(others, []);
  const file = ['current.json', 'previous.json'].map((name) => path.join(root, session!, name)).find(existsSync);
  return JSON.parse(readFileSync(file!, 'utf8'));
}

/** Starts a save, and calls back when it has got a random way. */
async function interruptSave(editor: RemoteWindow, projectDir: string, interrupt: () => Promise<void>): Promise<void> {
  let changesLeft = Math.floor(Math.random() * CHANGES_OF_A_SAVE);
  let interrupting: Promise<void> | undefined;
  const watchers = [projectDir, path.join(projectDir, 'assets')].map((folder) =>
    watch(folder, () => {
      if (changesLeft-- === 0) interrupting = interrupt();
    }),
  );
  // The click may not be answered any more.
  await chooseFromMenu(editor, 'File', 'Save Project').catch((error) => assert.ok(interrupting, error));
  await until('the save to get under way', () => interrupting && true);
  for (const watcher of watchers) watcher.close();
  await interrupting;
}

async function surviveKills(machine: Machine, projectDir: string): Promise<[Lumarek, RemoteWindow]> {
  let lumarek = await machine.start();
  let editor = await openEditor(lumarek, await makeRecording(machine, 2));
  let bundle = await saveAs(lumarek, editor, projectDir);
  const assetsOf = ({ videoSourceFilenames, cursorDataFilename }: typeof bundle) => [
    videoSourceFilenames,
    cursorDataFilename,
  ];
  const assets = assetsOf(bundle);
  const outcomes = { old: 0, new: 0 };

  for (let round = 0; round < KILLS; round++) {
    const victim = round % 3 === 1 ? 'application' : 'page';
    const isSaving = round % 5 < 3;
    const prompt = victim === 'page' ? lumarek.desktop.expectDialog(60_000) : null;
    const kill = () => (victim === 'page' ? editor.crash() : lumarek.kill());

    const secured = await edit(editor);
    let made = secured;
    if (isSaving) {
      await interruptSave(editor, projectDir, kill);
    } else {
      await until('a checkpoint', () => readCheckpoint(machine).state.fillerBlocks.length === secured || undefined);
      made = await edit(editor);
      // Most often around the moment at which the next checkpoint is written.
      await wait(Math.random() < 0.5 ? Math.random() * 300 : 2200 + Math.random() * 200);
      await kill();
    }

    if (prompt) {
      editor = await expectEditor(lumarek, async () => (await prompt).choose('Continue Editing'));
    } else {
      lumarek = await machine.start();
      const dock = await lumarek.window('/dock');
      await dock.waitUntilShown();
      editor = await expectEditor(lumarek, () => dock.click({ role: 'button', name: 'Continue Editing' }));
    }

    const what = `Kill ${round + 1}, of the ${victim}`;
    const checkpointed = readCheckpoint(machine).state.fillerBlocks.length;
    assert.ok(checkpointed === secured || checkpointed === made, `${what}: ${checkpointed} of ${made} edits are kept.`);
    await untilBlocks(editor, 'Title card', checkpointed);
    assert.equal(await editor.count({ css: '[role=alertdialog], [role=dialog]' }), 0, what);

    const before = bundle;
    bundle = readBundle(projectDir);
    assert.deepEqual(assetsOf(bundle), assets, what);
    const isNew = isSaving && bundle.fillerBlocks.length === made;
    if (!isNew) assert.deepEqual(bundle, before, what);
    if (isSaving) outcomes[isNew ? 'new' : 'old']++;
  }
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
