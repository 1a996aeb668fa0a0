/*
 * Runs `RemotePresetSync` between a simulated account and a plain editor object, and records each
 * stored list as its names joined by commas. The sync reads the editor through `currentPresets`
 * and changes it through `applyRemote` and `addPresets`, while `change` plays the person who
 * edits. What the sync remembers as common to both sides outlives an editor, so a test can stop
 * one and open another as the next session. It is forgotten between tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RemotePresetSync } from './remote-preset-sync';
import type { RemotePreset, StoredRemotePreset } from './remote-presets';

/** Simulates the account's presets and a connection that may fail. */
const backend = vi.hoisted(() => ({
  presets: [] as StoredRemotePreset[],
  pushes: [] as string[],
  refusal: null as 'unauthenticated' | 'error' | null,
  userId: 'ada',
}));

// Vitest moves this call above the imports, which is why `backend` has to come from `vi.hoisted`.
// The functions that aren't replaced here, such as the one that decides which side wins, are the
// real ones.
vi.mock('./remote-presets', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  getPresetOwnerId: () => backend.userId,
  listUserPresets: async () =>
    backend.refusal ? { ok: false, reason: backend.refusal } : { ok: true, value: backend.presets },
  replaceUserPresets: async (_kind: string, presets: RemotePreset[]) => {
    backend.pushes.push(presets.map(({ name }) => name).join());
    if (backend.refusal) return { ok: false, reason: backend.refusal };
    backend.presets = presets.map((preset, sortOrder) => ({ ...preset, sortOrder, updatedAt: '' }));
    return { ok: true };
  },
}));

const named = (names: string[]) => names.map((name) => ({ clientId: name, name, payload: {} }));
/**
 * Null gives an empty text as the time, which stands for an unknown one.
 */
const storedAt = (names: string[], ms: number | null) =>
  named(names).map((preset, sortOrder) => ({
    ...preset,
    sortOrder,
    updatedAt: ms === null ? '' : new Date(ms).toISOString(),
  }));

/**
 * Kept outside the tests so that `afterEach` can remove the window listeners of the last editor.
 * Otherwise a later focus event would reach it, too.
 */
let stop = () => {};
function openEditor(names: string[], updatedAtMs: number | null = 1000) {
  const editor = { presets: named(names) as RemotePreset[], applied: vi.fn() };
  const sync = new RemotePresetSync({
    kind: 'area',
    getLocalUpdatedAtMs: () => updatedAtMs,
    applyRemote(presets) {
      editor.presets = presets;
      editor.applied(presets.map(({ name }) => name));
    },
    addPresets(presets) {
      // Simulates a preset that the editor can't read: the account has it, but it never shows up
      // in the editor's list.
      editor.presets = [...editor.presets, ...presets.filter(({ name }) => name !== 'unreadable')];
    },
    currentPresets: () => editor.presets,
  });
  stop = sync.start();
  return {
    ...editor,
    // Reads the list anew on each call. The `presets` copied into this result are those from the
    // moment of opening.
    names: () => editor.presets.map(({ name }) => name),
    change(...next: string[]) {
      editor.presets = named(next);
      sync.push();
    },
  };
}

/** Waits for all answers of the backend. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  localStorage.clear();
  // Fakes only the clock that limits the rechecks. `settle` needs a real `setTimeout`.
  vi.useFakeTimers({ toFake: ['performance'] });
  Object.assign(backend, { presets: [], pushes: [], refusal: null, userId: 'ada' });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

// `applied` is null if the account's list must not replace the local one. With 1001 against 1000
// it does: B is applied, A is added again as unsent, and 'B,A' is sent. With equal times the local
// list is sent, and sending finds B in the account and appends it, which gives 'A,B'.
test.each([
  { what: 'a new machine takes the account’s', remoteMs: 500, local: [], localMs: null, applied: ['B'], pushes: [] },
  {
    what: 'newer ones of the account come first, and lose none that may never have been sent',
    remoteMs: 1001,
    local: ['A'],
    localMs: 1000,
    applied: ['B'],
    pushes: ['B,A'],
  },
  {
    what: 'as new ones join what is here',
    remoteMs: 1000,
    local: ['A'],
    localMs: 1000,
    applied: null,
    pushes: ['A,B'],
  },
  { what: 'so do ones of no known time', remoteMs: null, local: ['A'], localMs: 1, applied: null, pushes: ['A,B'] },
  { what: 'a list emptied here stays empty', remoteMs: 500, local: [], localMs: 1000, applied: null, pushes: [] },
])('$what', async ({ remoteMs, local, localMs, applied, pushes }) => {
  backend.presets = storedAt(['B'], remoteMs);
  const editor = openEditor(local, localMs);
  await settle();
  expect(editor.applied.mock.calls).toEqual(applied ? [[applied]] : []);
  expect(backend.pushes).toEqual(pushes);
});

test('presets that may have been deleted elsewhere come back only as far as there is room, the newest first', async () => {
  const remote = ['1', '2', '3', '4', '5', '6', '7'];
  backend.presets = storedAt(remote, 2000);
  // The seven presets of the account leave room for one more, which goes to the last in the local
  // list.
  const { names } = openEditor(['old', 'new'], 1000);
  await settle();
  expect(names()).toEqual([...remote, 'new']);
});

test('a machine that has only deleted what it had stored offline takes none away from the account', async () => {
  backend.presets = storedAt(['B'], 500);
  const { change, names } = openEditor([], 1000);
  await settle();
  // Nothing was applied or sent at the start, so no common presets are known. B therefore counts
  // as new and not as deleted here.
  change('A');
  await settle();
  expect([names(), backend.pushes]).toEqual([['A', 'B'], ['A,B']]);
});

test('changes go to the account one after the other, the newest last', async () => {
  const { change } = openEditor([]);
  change('A');
  await settle();
  change('A', 'B');
  // Arrives while 'A,B' is being sent. It just marks another push as due, and that push takes the
  // list as it is then.
  change('A', 'B', 'C');
  await settle();
  expect(backend.pushes).toEqual(['A', 'A,B', 'A,B,C']);
});

test('presets that another machine has stored since are kept there and added here, until they are deleted', async () => {
  backend.presets = storedAt(['A', 'B'], 500);
  const { change, names } = openEditor(['A', 'B']);
  await settle();
  backend.presets = storedAt(['A', 'B', 'unreadable', 'C'], 2000);
  change('A', 'D');
  await settle();
  expect(names()).toEqual(['A', 'D', 'C']);
  change('A', 'D');
  await settle();
  // B was common to both sides, so its absence means that it was deleted here. 'unreadable' and C
  // are new and are kept. C then becomes common, and leaving it out the second time deletes it.
  // 'unreadable' never becomes common, so it stays in the account.
  expect(backend.pushes).toEqual(['A,B', 'A,D,unreadable,C', 'A,D,unreadable']);
});

// The local time is 1000, so 500 makes the local list win and 2000 the account's. The order of the
// names differs between the two, hence the sorting.
test.each([500, 2000])(
  'what two machines have stored apart is kept on both, whoever was last (%i)',
  async (remoteMs) => {
    backend.presets = storedAt(['A', 'B'], 1000);
    openEditor(['A', 'B']);
    await settle();
    stop();
    // Simulates two machines that have each saved a preset which the other doesn't have.
    backend.presets = storedAt(['A', 'B', 'theirs'], remoteMs);
    const { names } = openEditor(['A', 'B', 'mine']);
    await settle();
    expect(names().sort()).toEqual(['A', 'B', 'mine', 'theirs']);
    expect(backend.pushes.at(-1)!.split(',').sort()).toEqual(names().sort());
  },
);

test('a preset that was deleted elsewhere stays deleted, also when another account has been signed in here', async () => {
  const openAs = async (userId: string, ownNames: string[], remoteNames: string[]) => {
    Object.assign(backend, { userId, presets: storedAt(remoteNames, 2000) });
    const { names } = openEditor(ownNames);
    await settle();
    stop();
    return names();
  };
  await openAs('ada', [], ['A', 'B']);
  await openAs('bob', [], ['C']);
  // B is missing from the account but was common to both sides, so it was deleted there and isn't
  // unsent. This holds only if bob's session has left ada's common presets alone.
  expect(await openAs('ada', ['A', 'B'], ['A'])).toEqual(['A']);
  expect(backend.pushes).toEqual([]);
});

test('what could not be compared or stored is tried again when the window is used, every half minute at most', async () => {
  const use = async (afterMs: number) => {
    vi.advanceTimersByTime(afterMs);
    window.dispatchEvent(new Event('focus'));
    await settle();
  };
  backend.refusal = 'unauthenticated';
  const { change } = openEditor(['A']);
  await settle();
  // The first use may check at once. It fails and starts the half minute, so 29,999 ms later
  // nothing happens, and one more millisecond lets the comparison run.
  await use(0);
  backend.refusal = null;
  await use(29_999);
  expect(backend.pushes).toEqual([]);
  await use(1);
  expect(backend.pushes).toEqual(['A']);

  backend.refusal = 'error';
  change('B');
  await settle();
  backend.refusal = null;
  await use(30_000);
  // The push is no longer due after the first use, so the second one must not send 'B' again.
  await use(30_000);
  expect(backend.pushes).toEqual(['A', 'B']);
});
