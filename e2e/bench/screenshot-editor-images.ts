/*
 * Measures what five large images cost in memory, storage and page work when a screenshot is
 * edited. The images are random noise, made once and used for all runs. Each run opens its own
 * machine, adds texts with the keyboard and waits until both the manifest and a recovery file
 * contain them. Most values are differences between a reading before the edits and one after them,
 * so the order of the steps matters. The ratios of the runs are combined by medianRows, while
 * writes and copies are kept in two module variables as maximums.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync, watch } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { type BenchRow, medianRows, report } from '../support/bench';
import { openLargeScreenshot } from '../support/large-screenshot';
import { Machine } from '../support/machine';
import { followPageWork } from '../support/page-work';

const RUNS = 3;
const IMAGES = 5;
/** Side length for which random noise gives a PNG of 5 MB. */
const SIDE = 1290;
const EDITS = 50;
const AUTOSAVE_DELAY_MS = 2000;
/**
 * The limit of 0.01 further down allows about 168 kB of these 16 MiB. One image is far larger, so
 * a checkpoint that contained image data would fail.
 */
const LARGEST_CHECKPOINT_BYTES = 16 * 2 ** 20;
const LONGEST_SAVE_MS = 60_000;

async function makeImageLayer(index: number) {
  // Three random bytes for each pixel make 4,992,300 bytes, and noise can hardly be compressed, so
  // the PNG has about the same size.
  const noise = sharp(randomBytes(3 * SIDE * SIDE), { raw: { width: SIDE, height: SIDE, channels: 3 } });
  const src = `data:image/png;base64,${(await noise.png().toBuffer()).toString('base64')}`;
  return { id: `image-${index}`, x: 0.05 + 0.18 * index, y: 0.1, width: 0.15, height: 0.25, src };
}

const imageOverlays = await Promise.all(Array.from({ length: IMAGES }, (_, index) => makeImageLayer(index)));
/**
 * This is the length of the data URL, not of the PNG. Base64 turns every 3 bytes into 4
 * characters, so 5 MB become about 6.7 million.
 */
const imageBytes = imageOverlays[0]!.src.length;

/** Maximum over all runs, since no run may exceed the limits. */
let [mostWrites, mostCopies] = [0, 0];

async function measure(): Promise<BenchRow[]> {
  const machine = await Machine.open('bench-screenshot-editor-images', { displays: ['1728x1080'] });
  const { lumarek, editor, manifestPath } = await openLargeScreenshot(machine, { imageOverlays });
  const { window } = editor;
  const workMs = await followPageWork(lumarek, window);

  const recovery = path.join(machine.userData, 'editor-recovery');
  const listRecovery = (ending: string) =>
    readdirSync(recovery, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith(ending))
      .map((name) => path.join(recovery, name));

  function untilSavedWith(textCount: number): Promise<unknown> {
    // Splitting gives one piece more than there are matches, so a file with 51 texts gives 52
    // pieces.
    const hasTexts = (file: string) => readFileSync(file, 'utf8').split('"id":"text-').length === textCount + 1;
    const isSaved = () => (listRecovery('current.json').some(hasTexts) && hasTexts(manifestPath)) || undefined;
    return until(`the autosave of ${textCount} texts`, isSaved, LONGEST_SAVE_MS);
  }

  async function readHeapBytes(): Promise<number> {
    const inspect = (command: string) => lumarek.desktop.call('inspectWindow', window.id, command);
    // Garbage is collected first, so that the reading contains only memory that is still
    // referenced.
    await inspect('HeapProfiler.collectGarbage');
    return ((await inspect('Runtime.getHeapUsage')) as { usedSize: number }).usedSize;
  }

  // Makes a first edit before the measurement, because the first autosave also copies the images into the recovery
  // session.
  await window.press('t');
  // This text stays in the document, which is why the later wait expects 1 + EDITS texts.
  await untilSavedWith(1);
  const heapBefore = await readHeapBytes();
  let writes = 0;
  // Watches the folder and filters by name, because a watch on the file itself can lose it when a
  // save replaces the file by renaming another one.
  const watcher = watch(path.dirname(manifestPath), (_, name) => {
    if (name === path.basename(manifestPath)) writes++;
  });
  // Presses the text tool's key repeatedly. Each press adds a text layer with its own undo step.
  await window.evaluate(
    `for (let edit = 0; edit < ${EDITS}; edit++) dispatchEvent(new KeyboardEvent('keydown', { key: 't' }))`,
  );
  // The key events have already been dispatched here, so their synchronous handling isn't counted
  // as work of the autosave.
  const workBeforeMs = await workMs();
  await untilSavedWith(1 + EDITS);
  const saveMs = (await workMs()) - workBeforeMs;
  const heapGrowth = (await readHeapBytes()) - heapBefore;
  watcher.close();

  // Measures the minimum cost of an autosave: converting the same document to text and sending it to the main process.
  await window.evaluate(`fetch(new URL('manifest.json', document.querySelector('img[alt="Screenshot"]').src))
    .then((response) => response.json())
    .then((manifest) => { globalThis.stored = manifest; })`);
  // Read after the manifest was fetched and parsed, so that only converting and sending it are
  // counted.
  const bareBeforeMs = await workMs();
  // The timer lets this evaluation return before the work begins. The variable stays undefined
  // until the timer has run, which the following wait relies on.
  await window.evaluate(
    'void setTimeout(() => { globalThis.sent = pageBridge.saveCaptureManifest({ manifestJson: JSON.stringify(stored) }); })',
  );
  await until('the manifest to be sent', () => window.evaluate('globalThis.sent'), LONGEST_SAVE_MS);
  const bareMs = (await workMs()) - bareBeforeMs;

  mostWrites = Math.max(mostWrites, writes);
  // Five PNG files for five images give 1, and a second copy of each would give 2.
  mostCopies = Math.max(mostCopies, listRecovery('.png').length / IMAGES);
  // The rows read file sizes from the disk, so they are made before the machine is closed. For the
  // second row, 800 ms of work against the pause of 2,000 ms give 0.4.
  const rows = [
    {
      name: `the memory of ${EDITS} undo steps with five images of 5 MB, in images`,
      ratio: heapGrowth / imageBytes,
      limit: 1,
    },
    {
      name: `the page's work for that autosave (${Math.round(saveMs)} ms), to the pause before it`,
      ratio: saveMs / AUTOSAVE_DELAY_MS,
      limit: 0.5,
    },
    { name: 'the same, to sending that manifest and nothing else', ratio: saveMs / bareMs, limit: 1.5 },
    {
      name: "the manifest's bytes, to those of its images",
      ratio: statSync(manifestPath).size / (IMAGES * imageBytes),
      limit: 1.01,
    },
    {
      name: "the checkpoint's bytes, to the most that are taken",
      ratio: statSync(listRecovery('current.json')[0]!).size / LARGEST_CHECKPOINT_BYTES,
      limit: 0.01,
    },
  ];
  await machine.close();
  return rows;
}

report([
  ...(await medianRows(RUNS, measure)),
  { name: 'manifests written for those edits', ratio: mostWrites, limit: 1 },
  { name: 'copies of each image in the recovery session', ratio: mostCopies, limit: 1 },
]);
