/*
 * Exercises the recents service against real files in a temporary folder, with console errors
 * silenced and parts of the other services replaced. Before each test, a fresh folder is made and
 * the modules are loaded anew, so the service starts with nothing in memory. Tests put entries in
 * through the service or write the JSON list directly, then compare what the service returns with
 * what is stored on disk. Modules that share state with the service are imported inside the tests,
 * because a copy loaded before the restart would be a different instance.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { temporaryFolder } from '../testing/temporary-folder';

let folder: string;
/**
 * This is only a type, so it loads nothing. The module itself is first loaded in restart.
 */
let receipts: typeof import('./receipts').receipts;
/** Paths used by open editors and by lost work. */
let leasedPaths: Set<string>;

const at = (name: string) => path.join(folder, name);
/**
 * Reads the disk directly, so that a change that was made only in memory fails the test.
 */
const stored = () => JSON.parse(readFileSync(at('receipts.json'), 'utf8')) as DashboardReceipt[];

/** Simulates a restart, which reads the list again. */
async function restart(): Promise<void> {
  // Without this, the imports below would return the cached modules, whose list is still in
  // memory.
  vi.resetModules();
  (await import('../testing/electron-double')).app.setPath('userData', folder);
  const { providePartialServices } = await import('../testing/provide-partial-services');
  ({ receipts } = await import('./receipts'));
  // The function reads the variable at each call, so a test can assign a new set without another
  // restart.
  providePartialServices({ receipts, editorRecovery: { getLeasedPaths: () => leasedPaths } });
}

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  folder = temporaryFolder();
  leasedPaths = new Set();
  await restart();
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.restoreAllMocks();
});

/** Creates a recent file and its entry. */
function makeReceipt(name: string, changes: Partial<DashboardReceipt> = {}): DashboardReceipt {
  // Only the file is created here. The entry enters the list when the test adds it or writes it to
  // the JSON file.
  const filePath = at(name);
  writeFileSync(filePath, name);
  const receipt = { id: name, kind: 'capture', filePath, thumbnailPath: filePath, title: name } as const;
  // The date is the same by default, and the sort is stable, so such entries are listed in their
  // stored order. The changes come last to override any default.
  return { ...receipt, createdAtIso: '2026-07-29T15:17:53.000Z', ...changes };
}

test('recents outlive a restart, the newest first and without those whose file is gone', async () => {
  receipts.add(makeReceipt('new.png', { createdAtIso: '2026-07-30T00:00:00.000Z' }));
  receipts.add(makeReceipt('gone.png'));
  receipts.add(makeReceipt('old.png'));
  rmSync(at('gone.png'));
  await restart();
  expect((await receipts.list()).map(({ id }) => id)).toEqual(['new.png', 'old.png']);
  // Each added entry goes to the front of the file, whatever its date. Sorting by date happens
  // only when listing, so the two orders differ here.
  expect(stored().map(({ id }) => id)).toEqual(['old.png', 'new.png']);
  expect([receipts.ownsFile(at('old.png')), receipts.ownsFile(at('gone.png'))]).toEqual([true, false]);
});

test('a recent on a disk that is away comes back with it, and one whose file is gone takes its picture along', async () => {
  for (const folderName of ['disk', 'receipt-thumbnails']) mkdirSync(at(folderName));
  for (const name of ['disk/away.mp4', 'gone.mp4']) {
    const thumbnailPath = at(`receipt-thumbnails/${path.basename(name)}.jpg`);
    writeFileSync(thumbnailPath, name);
    receipts.add(makeReceipt(name, { thumbnailPath }));
  }
  // Takes away the whole parent folder, whereas the other file disappears from a folder that still
  // exists. Only the second counts as gone.
  renameSync(at('disk'), at('taken out'));
  rmSync(at('gone.mp4'));
  expect(await receipts.list()).toEqual([]);
  expect(receipts.listAll().map(({ id }) => id)).toEqual(['disk/away.mp4']);
  // The service doesn't wait for thumbnails to be deleted, so the test has to poll.
  await vi.waitFor(() => expect(readdirSync(at('receipt-thumbnails'))).toEqual(['away.mp4.jpg']));
  renameSync(at('taken out'), at('disk'));
  expect(await receipts.list()).toHaveLength(1);
});

test('a screenshot that is moved while it is edited comes back when it is put back', async () => {
  const { filePath } = makeReceipt('shot.png');
  receipts.add(makeReceipt('shot.png'));
  const { getSidecarPath } = await import('../editing/capture-manifests');
  // No edits are written to disk. The leased path alone makes the last edit count as infinitely
  // recent, which keeps the entry.
  leasedPaths = new Set([getSidecarPath(filePath)]);
  rmSync(filePath);
  expect(await receipts.list()).toEqual([]);
  writeFileSync(filePath, 'shot');
  expect(await receipts.list()).toHaveLength(1);
  // Without the lease, the missing edits count as last changed at time 0, far beyond the 30 days,
  // so the next check drops the entry.
  leasedPaths = new Set();
  rmSync(filePath);
  await receipts.list();
  expect(stored()).toEqual([]);
});

test('a screenshot that was renamed in the Finder comes back with its name, unless its edits are old', async () => {
  const { getSidecarPath } = await import('../editing/capture-manifests');
  // Edits of missing screenshots count for 30 days, so 31 days is just too old.
  const [monthAgo, now] = [new Date(Date.now() - 31 * 86_400_000), new Date()];
  // The empty path serves only to find the folder that holds the edits.
  mkdirSync(path.dirname(getSidecarPath('')), { recursive: true });
  for (const [name, editedAt] of [
    ['marked.png', now],
    ['old.png', monthAgo],
  ] as const) {
    receipts.add(makeReceipt(name));
    writeFileSync(getSidecarPath(at(name)), '{}');
    utimesSync(getSidecarPath(at(name)), editedAt, editedAt);
    renameSync(at(name), at(`Ticket ${name}`));
  }
  expect(await receipts.list()).toEqual([]);
  for (const name of ['marked.png', 'old.png']) renameSync(at(`Ticket ${name}`), at(name));
  // Both files are back, but the entry of the second was already dropped by the list call above.
  expect((await receipts.list()).map(({ id }) => id)).toEqual(['marked.png']);

  // Simulates another screenshot that takes the name of a missing one.
  rmSync(at('marked.png'));
  receipts.add(makeReceipt('other.png'));
  renameSync(at('other.png'), at('marked.png'));
  // The entry of the missing file has this same path. Renaming must drop it, or two entries would
  // lead to one file.
  receipts.rename('other.png', { title: 'marked', filePath: at('marked.png'), thumbnailPath: null });
  expect((await receipts.list()).map(({ id }) => id)).toEqual(['other.png']);
});

test('a long list loses its oldest items, but no export to screenshots, and none that is pinned or edited', async () => {
  const { getSidecarPath } = await import('../editing/capture-manifests');
  const { pinnedItems } = await import('./pinned-items');
  const inThumbnails = (name: string) => path.join(folder, 'receipt-thumbnails', name);
  for (const name of [inThumbnails(''), path.dirname(getSidecarPath(''))]) mkdirSync(name, { recursive: true });
  for (const name of ['made.jpg', 'kept.jpg']) writeFileSync(inThumbnails(name), name);
  const edit = ({ filePath }: DashboardReceipt, daysAgo: number) => {
    const editedAt = new Date(Date.now() - daysAgo * 86_400_000);
    writeFileSync(getSidecarPath(filePath), '{}');
    utimesSync(getSidecarPath(filePath), editedAt, editedAt);
  };
  const many = (count: number, name: string, kind: DashboardReceipt['kind']) =>
    Array.from({ length: count }, (_, index) => makeReceipt(`${name} ${index}`, { kind, thumbnailPath: null }));

  // These are gone but were edited a day ago, so they stay stored. They must not count towards the
  // 500 screenshots that exist.
  const missing = many(500, 'missing', 'capture');
  for (const receipt of missing) {
    edit(receipt, 1);
    rmSync(receipt.filePath);
  }
  const [pinned, edited] = [makeReceipt('pinned.png'), makeReceipt('edited.png')];
  pinnedItems.setPinned(pinned.id, true);
  // Edits of any age protect a screenshot that exists. The 30 days matter only for missing ones.
  edit(edited, 60);
  // This thumbnail lies outside the thumbnail folder, so it must survive although its entry is
  // dropped.
  const foreignThumbnail = makeReceipt('cover.jpg').filePath;
  const surplus = [
    makeReceipt('surplus.png'),
    makeReceipt('video.mp4', { kind: 'recording', thumbnailPath: inThumbnails('made.jpg') }),
    makeReceipt('foreign.mp4', { kind: 'recording', thumbnailPath: foreignThumbnail }),
  ];
  // Position decides who exceeds the limit. The pinned and the edited screenshot are numbers 501
  // and 502 of their kind and stay only because they are exempt, while the surplus after them
  // goes.
  const kept = [...many(500, 'shot', 'capture'), pinned, edited, ...many(500, 'video', 'recording')];
  writeFileSync(at('receipts.json'), JSON.stringify([...missing, ...kept, ...surplus]));

  expect((await receipts.list()).map(({ id }) => id)).toEqual(kept.map(({ id }) => id));
  expect(stored()).toHaveLength(missing.length + kept.length);
  await vi.waitFor(() => expect(readdirSync(inThumbnails(''))).toEqual(['kept.jpg']));
  expect([...surplus.map(({ filePath }) => filePath), foreignThumbnail].every(existsSync)).toBe(true);
});

test('the list of a user who never opens the library doesn’t grow for ever', async () => {
  const { filePath } = makeReceipt('shot.png');
  // With the entry added below, the list reaches 600. As a multiple of 100, that starts a check in
  // the background, which cuts it to 500.
  const older = Array.from({ length: 599 }, (_, index) => ({ ...makeReceipt('old.png'), id: String(index) }));
  writeFileSync(at('receipts.json'), JSON.stringify(older));
  receipts.add({ ...makeReceipt('shot.png'), filePath });
  await vi.waitFor(() => expect(stored()).toHaveLength(500));
  expect(stored()[0]?.id).toBe('shot.png');
});

test('an export that replaces an older one takes its place among the recents', async () => {
  const madeFor = (id: string) => {
    const thumbnailPath = path.join(folder, 'receipt-thumbnails', `${id}.jpg`);
    writeFileSync(thumbnailPath, id);
    return makeReceipt('video.mp4', { id, thumbnailPath });
  };
  mkdirSync(at('receipt-thumbnails'));
  // Made before the entries are added, so both thumbnails exist when the older one is replaced.
  const second = madeFor('second');
  // Another path to the same file, as save dialogs may return it.
  symlinkSync(folder, at('alias'));
  const filePath = at('alias/video.mp4');
  // The third entry resolves to the same file as the first. It moves to the front with its own
  // thumbnail but takes over the id "first", and the missing revision counts as 0 and becomes 1.
  for (const receipt of [madeFor('first'), makeReceipt('other.mp4'), { ...second, filePath }]) receipts.add(receipt);
  expect(stored()).toMatchObject([
    { id: 'first', thumbnailPath: at('receipt-thumbnails/second.jpg'), thumbnailRevision: 1 },
    { id: 'other.mp4' },
  ]);
  await vi.waitFor(() => expect(readdirSync(at('receipt-thumbnails'))).toEqual(['second.jpg']));
});

test('a recent gets a new name, and its picture a new revision', () => {
  receipts.add(makeReceipt('a.png'));
  const renamed = { title: 'b', filePath: makeReceipt('b.png').filePath, thumbnailPath: null };
  expect(receipts.rename('a.png', renamed)).toMatchObject(renamed);
  expect(receipts.rename('unknown', renamed)).toBeNull();
  receipts.touchThumbnail(at('b.png'));
  // The first touch set the revision to 1, as the entry had none.
  expect(receipts.touchThumbnail(at('b.png'))?.thumbnailRevision).toBe(2);
  expect(receipts.touchThumbnail(at('a.png'))).toBeNull();
  // The id stays the same when the file is renamed, so the old one still finds the entry.
  receipts.remove('a.png');
  expect(stored()).toEqual([]);
});

test('entries that are no recents are left out', async () => {
  const whole = makeReceipt('a.png', { thumbnailPath: null, durationMs: null });
  const { thumbnailPath: _, ...withoutThumbnail } = whole;
  // Each entry breaks one rule. A thumbnail may be null but not absent, whereas the whole entry
  // shows that a null duration is accepted.
  const broken = [
    null,
    withoutThumbnail,
    { ...whole, kind: 'video' },
    { ...whole, title: 7 },
    { ...whole, durationMs: '1' },
  ];
  writeFileSync(at('receipts.json'), JSON.stringify([...broken, whole]));
  expect(await receipts.list()).toEqual([whole]);
});

test('a damaged list is kept aside before it is written anew', async () => {
  writeFileSync(at('receipts.json'), '[{"id": "half');
  expect(await receipts.list()).toEqual([]);
  // Reading alone neither changes the damaged file nor makes a copy. That happens at the first
  // write.
  expect(readdirSync(folder)).toEqual(['receipts.json']);
  receipts.add(makeReceipt('a.png'));
  expect(stored()).toHaveLength(1);
  const aside = readdirSync(folder).find((name) => name.startsWith('receipts.json.corrupt-'));
  expect(readFileSync(at(aside!), 'utf8')).toBe('[{"id": "half');
});

test('a damaged list deletes no stored edits, neither at once nor after it is written anew', async () => {
  const filePath = at('a.png');
  const { getSidecarPath } = await import('../editing/capture-manifests');
  mkdirSync(path.dirname(getSidecarPath(filePath)));
  writeFileSync(getSidecarPath(filePath), '{}');
  // Numbers are seconds since 1970, so these edits are far older than any that would be kept for
  // their age.
  utimesSync(getSidecarPath(filePath), 1, 1);
  writeFileSync(at('receipts.json'), '[{"id": "half');
  // The first pass meets the damaged list, the second the one written anew with b.png. The edits
  // must survive both, since the lost entries may have included their screenshot.
  for (const name of ['b.png', 'c.png']) {
    await restart();
    const { forgetUnlistedEdits, sweepCaptureManifestStore } = await import('../editing/capture-manifests');
    await sweepCaptureManifestStore();
    await forgetUnlistedEdits(filePath);
    expect(existsSync(getSidecarPath(filePath))).toBe(true);
    receipts.add(makeReceipt(name));
  }
});

test('a list that can’t be written stays as it was', async () => {
  receipts.add(makeReceipt('a.png'));
  const second = makeReceipt('b.png');
  rmSync(at('receipts.json'));
  // A folder with content can't be replaced by a file, so every write of the list fails.
  mkdirSync(at('receipts.json/in the way'), { recursive: true });
  expect(() => receipts.add(second)).toThrow();
  // The failed write must not leave the new entry in memory either.
  expect((await receipts.list()).map(({ id }) => id)).toEqual(['a.png']);
});
