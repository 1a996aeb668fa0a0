/*
 * Shares one short recording repeatedly while the application is killed, connections are cut and
 * sessions expire, and checks that the jobs end as one whole link, a clear error or a finished
 * cancellation. The editor serves only to obtain a manifest; later jobs are requests to the dock
 * window with a copy of it. Kills and faults come from handlers passed to
 * `shareService.intercept`, which see a call before the service answers it. The phases depend on
 * their order, since they share the service's records and settings.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isTerminalShareJobStage, type StartShareJobRequest } from '../../src/contracts/sharing/share-job';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { makeRecording } from '../support/editor-projects';
import { openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { downloadShare, SHARE_BUTTON, SHARE_FORM_BUTTON, SHARE_LIMIT_MS } from '../support/shares';

/**
 * Covers the kill during the export and the 19 entries of `moments`: one at creation, 20 - 3 = 17
 * at random calls and one at completion.
 */
const KILL_COUNT = 20;
/** Enough parts for all killed uploads together, so that the last upload can be completed. */
const PART_COUNT = 10 * KILL_COUNT;

await scenario('share-survives-faults', async (machine) => {
  const { shareService } = machine.cloud;
  const exportsFolder = path.join(machine.unsavedWork, 'lumarek-share-exports');
  let lumarek = await machine.start();

  // Lets the editor prepare one share that never reaches the service. All others are copies of it.
  const manifestsFolder = path.join(machine.temporaryFolder, 'lumarek-export-manifests');
  let manifestJson = '';
  const editor = await openEditor(lumarek, await makeRecording(machine, 1));
  await editor.click(SHARE_BUTTON);
  // The manifest must be read during this call, because its folder is empty again after the
  // failure. The read is synchronous, so it is over before `cut` ends the call.
  shareService.intercept((name) => {
    if (name.endsWith('/authorizations'))
      manifestJson = readFileSync(path.join(manifestsFolder, readdirSync(manifestsFolder)[0]!), 'utf8');
    return 'cut';
  });
  await editor.click(SHARE_FORM_BUTTON);
  await editor.waitFor({ text: 'Something went wrong.' });
  machine.keep('offline.png', await lumarek.picture());
  assert.deepEqual(readdirSync(manifestsFolder), []);
  shareService.intercept(null);

  const dock = () => lumarek.window('/dock');
  async function startShare(title: string): Promise<string> {
    const manifestPath = path.join(manifestsFolder, `${title}.json`);
    mkdirSync(manifestsFolder, { recursive: true });
    writeFileSync(manifestPath, manifestJson);
    const request: StartShareJobRequest = {
      ...{ sourceProjectId: 'project', intent: 'create', targetShareId: null, title, expiryDays: 30 },
      ...{ commentsMode: 'enabled', visibility: 'public', allowedEmails: [], exportFingerprint: title, manifestPath },
      assetManifest: { schemaVersion: 1, entries: [] },
      qualityPlan: JSON.parse(manifestJson).qualityPlan,
      output: { durationMs: 1000, width: 1280, height: 720 },
      croppedSize: null,
    };
    return (await (await dock()).request('shareStart', request)).jobId;
  }
  const readJob = async (jobId: string) => (await (await dock()).request('shareGet', jobId))!;
  const endOf = (jobId: string) =>
    until(
      'the job to end',
      async () => [await readJob(jobId)].find(({ stage }) => isTerminalShareJobStage(stage)),
      SHARE_LIMIT_MS,
    );
  // Finds repeated work as well as lost work: a resumed job that created its share or its version
  // twice would leave more than one record. The checksum compares the downloaded bytes with the
  // service's record, so missing or misplaced parts fail too.
  async function assertWholeLink(jobId: string): Promise<void> {
    const { stage, error, publicUrl, title } = await endOf(jobId);
    assert.deepEqual({ stage, error }, { stage: 'ready', error: null });
    const [share, ...others] = shareService.records.shares.filter((each) => each.title === title);
    assert.deepEqual([share?.versions.length, others.length], [1, 0]);
    const checksum = createHash('sha256')
      .update(await downloadShare(publicUrl!))
      .digest('hex');
    assert.equal(checksum, share!.versions[0]!.output.checksumSha256);
  }

  /** Parts that were uploaded again although the storage already had them. */
  const resentParts: string[] = [];
  const noteResentPart = (name: string) => {
    // `PUT /storage/a/b/7` gives the key `a/b` and part 7, which counts as resent if its session
    // already holds an etag for it. For other calls the empty array leaves both names undefined.
    const [, storageKey, partNumber] = /^PUT \/storage\/(.+)\/(\d+)$/.exec(name) ?? [];
    const session = shareService.records.sessions.find((each) => each.storageKey === storageKey);
    if (session?.etags[Number(partNumber)]) resentParts.push(name);
  };

  /**
   * Kills the application during a call to the service that `isMoment` accepts. The service still completes the call.
   */
  function killDuring(isMoment: (name: string) => boolean): Promise<void> {
    // The promise resolves with the kill itself, so whoever awaits it knows that the kill is done.
    // The random wait of up to 4 ms varies how far the application gets before it dies.
    return new Promise((resolve) =>
      shareService.intercept(async (name) => {
        noteResentPart(name);
        if (!isMoment(name)) return;
        shareService.intercept(null);
        resolve(sleep(Math.random() * 4).then(() => lumarek.kill()));
      }),
    );
  }

  // Kills the application during the export, which must give a clear error and no share.
  let jobId = await startShare('interrupted');
  await until('the export', async () => (await readJob(jobId)).stage === 'exporting' || undefined);
  await lumarek.kill();
  lumarek = await machine.start();
  assert.equal((await endOf(jobId)).error?.message, 'Export was interrupted by quitting and needs to be restarted.');
  assert.match((await lumarek.desktop.notification('Sharing failed')).body, /^interrupted: Export was interrupted/);
  assert.deepEqual(shareService.records.shares, []);

  // Kills the application when the share is created, several times during the upload, and at its completion.
  const afterRandomCalls = () => {
    // Gives 1 to 4. With 3, the calls POST, GET, PUT, PUT lead to a kill at the second PUT,
    // because GET calls leave the counter alone. The 17 random moments count at most 17 * 4 = 68
    // calls, well below 200 parts.
    let callsLeft = 1 + Math.floor(Math.random() * 4);
    return (name: string) => !name.startsWith('GET') && --callsLeft === 0;
  };
  const atCreation = (name: string) => {
    if (name !== 'POST /api/v1/shares') return false;
    // The size is set before the service handles the creation. Rounding up keeps the upload within
    // 200 parts: 1,000,050 bytes give 5001 bytes per part and exactly 200 parts.
    const { size } = statSync(path.join(exportsFolder, jobId, 'export.mp4'));
    shareService.settings.partSizeBytes = Math.ceil(size / PART_COUNT);
    return true;
  };
  const moments = [
    atCreation,
    ...Array.from({ length: KILL_COUNT - 3 }, afterRandomCalls),
    (name: string) => name.endsWith('/complete'),
  ];
  let killed = killDuring(moments.shift()!);
  jobId = await startShare('killed');
  for (const moment of moments) {
    await killed;
    // Waits for the application's processes to end, because they may still write files after the kill.
    await until('the last process to end', () => machine.processes().length === 0 || undefined);
    machine.restart();
    // Must be set before the start, because the restarted application continues the job without a
    // new request.
    killed = killDuring(moment);
    // The kill may strike before the start has finished. The failed start is then ignored, and the
    // next round starts again.
    lumarek = await machine.start().catch(() => lumarek);
  }
  await killed;
  lumarek = await machine.start();
  await assertWholeLink(jobId);
  assert.deepEqual(resentParts, []);

  // Faults during one upload: the access token and the upload session expire, and connections are cut.
  const expireUploadSession = () => void Object.assign(shareService.records.sessions.at(-1)!, { state: 'expired' });
  // A queue of which only the first entry is tried. `false` means that the call is not the awaited
  // one; any other result removes the entry. Expiring the session gives `undefined`, so that entry
  // is used up while its call goes through. The part size from `atCreation` still applies and
  // gives this upload enough parts to reach number 20.
  const faults = [
    (name: string) => name.endsWith('/part-urls') && expireUploadSession(),
    (name: string) => name.endsWith('/3') && ('cut' as const),
    (name: string) => name.endsWith('/9') && { status: 200 },
    (name: string) => name.endsWith('/20') && ('cut answer' as const),
    (name: string) =>
      name.endsWith('/complete') && { status: 401, body: { error: { code: 'AUTH_REQUIRED', message: 'Expired.' } } },
  ];
  shareService.intercept((name) => {
    const fault = faults[0]?.(name) ?? undefined;
    if (fault !== false) faults.shift();
    return fault || undefined;
  });
  await assertWholeLink(await startShare('troubled'));
  assert.equal(faults.length, 0);

  // Cancels an upload without a network. The next start must finish the cancellation and not the upload.
  const isUploading = new Promise<void>((resolve) =>
    shareService.intercept((name) => {
      if (!name.endsWith('/5')) return undefined;
      // Cuts the calls that follow as well, so the cancellation stays open and has to survive the
      // kill.
      shareService.faults.set('*', 'cut');
      resolve();
      return 'cut';
    }),
  );
  jobId = await startShare('cancelled');
  await isUploading;
  await (await dock()).request('shareCancel', jobId);
  assert.equal((await readJob(jobId)).isCancelling, true);
  await lumarek.kill();
  shareService.faults.clear();
  shareService.intercept(null);
  lumarek = await machine.start();
  assert.equal((await endOf(jobId)).stage, 'cancelled');
  assert.deepEqual(
    shareService.records.shares.map(({ title }) => title),
    ['troubled', 'killed'],
  );
  await until('the exported files to go', () => readdirSync(exportsFolder).length === 0 || undefined);
});
