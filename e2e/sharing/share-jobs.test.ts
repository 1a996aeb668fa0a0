/** Tests the share pipeline with the local share service and an export that only writes a file. */
import { randomBytes, randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ExportJobSnapshot } from '../../src/contracts/export/export-job';
import type { ShareJobSnapshot, ShareJobStage, StartShareJobRequest } from '../../src/contracts/sharing/share-job';
import { AuthStore } from '../../src/main-process/account/auth-store';
import { protectedStorage } from '../../src/main-process/account/protected-storage';
import type { StoredSession } from '../../src/main-process/services';
import { ShareJobManager } from '../../src/main-process/sharing/jobs/share-job-manager';
import { ShareJobStore } from '../../src/main-process/sharing/jobs/share-job-store';
import { ShareApiClient } from '../../src/main-process/sharing/service/share-api-client';
import { temporaryFolder } from '../../src/main-process/testing/temporary-folder';
import { startHostedBackend } from '../../stand-ins/cloud/hosted-backend';
import type { Fault } from '../../stand-ins/cloud/http-service';
import { shareFailure } from '../../stand-ins/cloud/share-service/share-context';
import { stateOf } from '../../stand-ins/cloud/share-service/share-records';
import { startShareService } from '../../stand-ins/cloud/share-service/share-service';
import { openRequest } from '../../stand-ins/desktop/main/open-request';
import { downloadShare } from '../support/shares';

/**
 * Small parts keep the tests fast. The default video of 10.5 parts has 10,500 bytes and is
 * uploaded as 11 parts, the last one with 500 bytes.
 */
const PART_SIZE_BYTES = 1000;
const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * Creates the servers and a changeable `world` for one test. The replacements passed to the
 * manager read `world` when they are called, so a test can change the account, the video or the
 * end of the export while a job is running.
 */
async function setUp() {
  const folder = temporaryFolder();
  const backend = await startHostedBackend();
  const service = await startShareService(backend, { objectsFolder: path.join(folder, 'objects') });
  onTestFinished(async () => void (await Promise.all([backend.close(), service.close()])));
  service.settings.partSizeBytes = PART_SIZE_BYTES;
  const signIn = (email: string) => backend.accounts.signIn(backend.accounts.ensure(email).id);
  const authStore = new AuthStore(() => folder, protectedStorage);
  // A `session` of null means that nobody is signed in, and an `exportEnd` of null that the export
  // runs until it is cancelled. `mayDeleteRecording` stays null until the manager releases the
  // recording.
  const world = {
    authStore,
    service,
    signIn,
    session: signIn('ada@example.org') as ReturnType<typeof signIn> | null,
    video: randomBytes(10.5 * PART_SIZE_BYTES),
    exportEnd: { status: 'completed' } as Partial<ExportJobSnapshot> | null,
    updates: [] as ShareJobSnapshot[],
    mayDeleteRecording: null as boolean | Promise<boolean> | null,
    calls: [] as string[],
    trackUsage: vi.fn(),
    requestRefresh: vi.fn(async () => true),
    jobDirOf: (jobId: string) => path.join(folder, jobId),
    storePath: path.join(folder, 'share-jobs.bin'),
  };

  // Opens the same file anew on every call, so a test sees what has really been stored and not
  // what a running manager has in memory.
  const openStore = () =>
    new ShareJobStore(
      () => world.storePath,
      protectedStorage,
      () => authStore.canUnlockSession(),
    );

  /** Creates a new manager with the same store, like a restart of the application. */
  function launch() {
    let endExport = (_end: Partial<ExportJobSnapshot>) => {};
    const manager = new ShareJobManager({
      store: openStore(),
      apiClient: new ShareApiClient(service.origin),
      owner: {
        // Looks up the session on each call. A sign-out or a change of account therefore also
        // affects jobs that are already running.
        getOwnerId: () => world.session?.user.id ?? null,
        getAccessToken: () => world.session?.access_token ?? null,
        getRefreshToken: () => null,
        requestRefresh: () => world.requestRefresh(),
      },
      thumbnailCache: { putFile: async () => true },
      exports: {
        // Writes the video at once but reports through `setImmediate`, so that the caller has the
        // job's ID before the first update arrives. The callbacks run in the order in which they
        // were queued: first "running", then the end.
        startJob({ outputTarget }, onUpdate) {
          endExport = (end) => setImmediate(() => onUpdate(end as ExportJobSnapshot));
          writeFileSync(outputTarget.finalPath, world.video);
          // A job update without progress, as the export helper sends it between two stages.
          setImmediate(() => onUpdate({ status: 'running' } as ExportJobSnapshot));
          if (world.exportEnd) endExport(world.exportEnd);
          return { jobId: 'export' };
        },
        // The end arrives in a later turn, as with an export that needs a moment to stop.
        cancelJob: () => endExport({ status: 'cancelled' }),
        discardRequest: async () => {},
        // Returns the function that releases the recording, and remembers what the manager passes
        // to it, which may be a promise.
        holdMedia: () => (hasSucceeded) => {
          world.mayDeleteRecording = hasSucceeded;
        },
      },
      // Fails in all tests. A missing thumbnail must not keep a share from becoming ready.
      extractThumbnail: async () => ({ succeeded: false, errorMessage: 'No helper.' }),
      resolveExportPaths(jobId) {
        const jobDir = world.jobDirOf(jobId);
        return {
          jobDir,
          tempPath: '',
          finalPath: path.join(jobDir, 'export.mp4'),
          thumbnailPath: path.join(jobDir, 'thumbnail.jpg'),
        };
      },
      trackShareCreationUsage: world.trackUsage,
      openRequest,
      broadcastUpdate: (update) => world.updates.push(update),
    });
    // Updates the given link, or creates a new one without an ID. The random fingerprint makes
    // each export look different, so no job can pass for a repetition of another.
    const start = (targetShareId: string | null = null) =>
      manager.startJob({
        ...{ intent: targetShareId ? 'update' : 'create', targetShareId, sourceProjectId: 'project', title: 'Demo' },
        ...{
          expiryDays: 30,
          commentsMode: 'enabled',
          visibility: 'public',
          allowedEmails: [],
          exportFingerprint: randomUUID(),
        },
        output: { durationMs: 1000, width: 1280, height: 720 },
      } as unknown as StartShareJobRequest).jobId;
    // Polls the manager, so it suits stages in which a job stays. A stage that passes quickly
    // could be missed and has to be looked up in `world.updates`.
    const reach = async (jobId: string, stage: ShareJobStage) => {
      await vi.waitFor(() => expect(manager.getJob(jobId)).toMatchObject({ stage }), { interval: 5 });
      return manager.getJob(jobId)!;
    };
    // Picks up the jobs that an earlier launch has left in the store. The earlier manager isn't
    // stopped by this.
    manager.resumePendingJobsOnLaunch();
    return { manager, start, reach };
  }

  /** Records every call, and runs `act` for the first ones whose name has this ending. */
  function when(ending: string, act: () => unknown, times = 1) {
    let timesLeft = times;
    service.intercept((name) => {
      world.calls.push(name);
      // The counter goes down only for calls with the right ending, because `&&` stops before it
      // otherwise. If `act` returns nothing, the call goes through as usual. If it returns a
      // promise, the call waits for it.
      return name.endsWith(ending) && timesLeft-- > 0 ? (act() as Fault | undefined) : undefined;
    });
  }
  // Extends `world` itself instead of copying it. With a copy, the replacements above wouldn't
  // notice what a test changes.
  return Object.assign(world, { openStore, launch, when });
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Removes the waiting time between attempts.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  // Vitest runs the returned function after each test. It also brings back the real `fetch` and
  // the real date, which some tests replace.
  return () => {
    vi.restoreAllMocks();
    vi.useRealTimers();
  };
});

test('a share goes through its stages to a link, and shows pages no secret', async () => {
  const world = await setUp();
  const { start, reach } = world.launch();
  const job = await reach(start(), 'ready');
  expect(await downloadShare(job.publicUrl!)).toEqual(world.video);
  expect(await world.mayDeleteRecording).toBe(true);
  // Drops repeated stages that follow each other directly, since a stage can be sent several
  // times. The sequence preparing, preparing, exporting becomes preparing, exporting.
  const stages = world.updates.map(({ stage }) => stage).filter((stage, index, all) => stage !== all[index - 1]);
  expect(stages).toEqual(['preparing', 'exporting', 'preparing', 'uploading', 'validating', 'ready']);
  // The update without progress from the simulated export must not reach the pages as an undefined
  // value.
  expect(world.updates.map(({ exportProgress }) => exportProgress)).not.toContain(undefined);
  // The capability token gives access to the upload, so no update for the pages may contain it.
  expect(JSON.stringify(world.updates)).not.toContain(world.service.records.sessions[0]!.capabilityToken);
  await vi.waitFor(() => expect(existsSync(world.jobDirOf(job.jobId))).toBe(false));
  // A second launch finds the finished job in the store and must not count it again.
  world.launch();
  expect(world.trackUsage.mock.calls).toEqual([['public']]);
});

// Each row names the ending of the call, the fault, how often it occurs, and then the expected
// code, message and whether a retry is allowed. The number must be high enough to use up the
// manager's own attempts. Calls after that are answered normally, so a retry can succeed.
test.each([
  ['/authorizations', shareFailure('RATE_LIMITED'), 1, 'SHARE_PUBLISHING_NOT_AVAILABLE', 'RATE_LIMITED', false],
  [
    '/shares',
    { status: 200, body: { data: {} } },
    1,
    'INTERNAL_ERROR',
    'The share service returned an invalid response.',
    false,
  ],
  [
    '/part-urls',
    { status: 502, body: '<h1>Bad gateway' },
    6,
    'INTERNAL_ERROR',
    'Request failed with status 502.',
    true,
  ],
  [
    '/part-urls',
    { status: 200, body: { data: { parts: [] } } },
    1,
    'INTERNAL_ERROR',
    // Parts are uploaded in parallel, so any of the first three can fail first.
    expect.stringMatching(/^No signed URL returned for part [123]\.$/),
    true,
  ],
  ['/2', { status: 200 }, 5, 'INTERNAL_ERROR', 'R2 did not return an ETag for the uploaded part.', true],
  ['/part-urls', shareFailure('UPLOAD_EXPIRED'), 4, 'UPLOAD_EXPIRED', 'UPLOAD_EXPIRED', true],
  [
    '/part-urls',
    shareFailure('UPLOAD_SESSION_NOT_FOUND'),
    4,
    'UPLOAD_SESSION_NOT_FOUND',
    'UPLOAD_SESSION_NOT_FOUND',
    true,
  ],
  ['/complete', shareFailure('AUTH_REQUIRED'), 2, 'AUTH_REQUIRED', 'AUTH_REQUIRED', true],
  ['/complete', shareFailure('VALIDATION_FAILED'), 1, 'VALIDATION_FAILED', 'VALIDATION_FAILED', false],
  [
    '/complete',
    { status: 200, body: { data: {} } },
    1,
    'INTERNAL_ERROR',
    'The share service returned an invalid response.',
    true,
  ],
])('%s answered with %j, %i times, fails the job', async (ending, fault, times, code, message, retryable) => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  world.when(ending, () => fault, times);
  const jobId = start();
  expect(await reach(jobId, 'failed')).toMatchObject({ error: { code, message }, retryable });
  // The recording must be kept after every failure, whether or not the job can be retried.
  expect(await world.mayDeleteRecording).toBe(false);

  // Counts the parts that the service already has. Without an upload session, as when the
  // authorization fails, the result is 0.
  const storedParts = Object.keys(world.service.records.sessions.at(-1)?.etags ?? {}).length;
  world.calls.length = 0;
  manager.retryJob(jobId);
  // The second call must change nothing. If it started another upload, too many parts would be
  // counted below.
  manager.retryJob(jobId);
  if (!retryable) return expect(manager.getJob(jobId)?.stage).toBe('failed');
  expect(await downloadShare((await reach(jobId, 'ready')).publicUrl!)).toEqual(world.video);
  // Only missing parts may be sent again. If 3 of the 11 parts are stored, 8 uploads must follow.
  expect(world.calls.filter((name) => name.startsWith('PUT'))).toHaveLength(11 - storedParts);
});

test('a share outlasts an outage at any of its calls, and addresses that have expired meanwhile', async () => {
  // The entry "/4" stands for the upload of the fourth part. Each ending gets its own servers, so
  // the outages can run side by side.
  const endings = ['POST /api/v1/shares', '/part-urls', '/4', '/complete'];
  const shareDespiteOutage = async (ending: string) => {
    const world = await setUp();
    let outage: 'ahead' | 'now' | 'over' = 'ahead';
    let areAddressesExpired = false;
    world.service.intercept((name) => {
      if (outage === 'ahead') {
        if (!name.endsWith(ending)) return undefined;
        outage = 'now';
        areAddressesExpired = true;
        // The service carries out this call, but its answer is lost. The application can't know
        // that and has to ask or repeat without doing the work twice.
        return 'cut answer';
      }
      if (outage === 'now') {
        // The first attempt to get new capabilities is still cut off, and the service works again
        // from the next call on.
        if (name.endsWith('/capabilities')) outage = 'over';
        return 'cut';
      }
      // After the outage, uploads are refused with 403 until the application has asked for new
      // addresses.
      if (name.endsWith('/part-urls')) areAddressesExpired = false;
      return areAddressesExpired && name.startsWith('PUT') ? { status: 403 } : undefined;
    });
    const { start, reach } = world.launch();
    const { publicUrl } = await reach(start(), 'ready');
    expect(await downloadShare(publicUrl!)).toEqual(world.video);
    // Repeating a creation whose answer was lost must not leave a second share behind.
    expect(world.service.records.shares).toHaveLength(1);
  };
  await Promise.all(endings.map(shareDespiteOutage));
});

test('a token that can’t be refreshed at once, right after an outage, costs no share', async () => {
  const world = await setUp();
  world.when('POST /api/v1/shares', () => shareFailure('AUTH_REQUIRED'));
  // Only the first refresh fails. Later ones use the default of the mock and succeed, so the job
  // has to try again instead of giving up.
  world.requestRefresh.mockResolvedValueOnce(false);
  const { start, reach } = world.launch();
  await reach(start(), 'ready');
});

/**
 * Describes an upload session whose numbers agree: parts of one byte, and a total size equal to
 * their count. With 100,000,000 parts, nothing but the count itself is wrong.
 */
const sessionIn = (state: string, totalParts = 1) => ({
  status: 200,
  body: { data: { state, completedParts: [], partSizeBytes: 1, totalParts, expectedSizeBytes: totalParts } },
});

test('a video whose validation takes longer than an answer may is published', async () => {
  const world = await setUp();
  const states = ['validating', 'promoted'];
  let isValidating = false;
  world.service.intercept((name) => {
    // Each call after the cut answer takes the next state, so the application first learns that
    // the validation is still running and then that it is done.
    if (isValidating) return sessionIn(states.shift()!);
    if (!name.endsWith('/complete')) return undefined;
    isValidating = true;
    return 'cut';
  });
  const { start, reach } = world.launch();
  await reach(start(), 'ready');
  // An empty list proves that the application asked again after "validating" and didn't take it
  // for a failure.
  expect(states).toEqual([]);
});

test('an upload in more parts than a storage takes is refused before any is counted', async () => {
  const world = await setUp();
  world.service.intercept((name) =>
    name.startsWith('GET /api/v1/upload-sessions/') ? sessionIn('open', 100_000_000) : undefined,
  );
  const { start, reach } = world.launch();
  expect((await reach(start(), 'failed')).error?.message).toBe('The share service returned an invalid response.');
});

test('a failed export fails the job for good', async () => {
  const world = await setUp();
  // Must be set before the job starts, because the simulated export reads it then.
  world.exportEnd = { status: 'failed', errorMessage: 'The disk is full.' };
  const { start, reach } = world.launch();
  expect(await reach(start(), 'failed')).toMatchObject({ error: { message: 'The disk is full.' }, retryable: false });
});

test.each(['/authorizations', '/shares', '/part-urls', '/4', '/complete'])(
  'a new share cancelled during %s leaves nothing on the service',
  async (ending) => {
    const world = await setUp();
    const { manager, start, reach } = world.launch();
    // The function runs only when the call arrives, after `jobId` has been assigned. The call
    // itself still goes through, so the service may create something that the cancellation has to
    // remove.
    world.when(ending, () => manager.cancelJob(jobId));
    const jobId = start();
    await reach(jobId, 'cancelled');
    const { records } = world.service;
    // The service and the folder are checked repeatedly, because the clean-up may end later than
    // the job.
    await vi.waitFor(() => {
      expect(records.shares).toEqual([]);
      // There must be exactly one authorization, and it must not stay open, or it would remain
      // behind as an unused permission to share.
      expect(records.authorizations.map(({ state }) => state)).toEqual([expect.not.stringMatching('open')]);
      expect(existsSync(world.jobDirOf(jobId))).toBe(false);
    });
    expect(world.updates.map(({ stage }) => stage)).not.toContain('ready');
  },
);

test('a cancelled export ends the job once the export has stopped', async () => {
  const world = await setUp();
  world.exportEnd = null;
  const { manager, start, reach } = world.launch();
  const { jobId } = await reach(start(), 'exporting');
  manager.cancelJob(jobId);
  // The request alone doesn't end the job. It stays in this stage until the export reports that it
  // has stopped.
  expect(manager.getJob(jobId)?.stage).toBe('exporting');
  await reach(jobId, 'cancelled');
});

test('a cancelled update leaves the link as it was, unless the new version is live already', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  const { shareId, publicUrl } = await reach(start(), 'ready');
  const firstVideo = world.video;
  // Has 3,000 bytes and therefore 3 parts, so a cancellation at the second part hits the middle of
  // the upload.
  world.video = randomBytes(3000);
  world.when('/2', () => manager.cancelJob(jobId));
  let jobId = start(shareId);
  await reach(jobId, 'cancelled');
  expect(await downloadShare(publicUrl!)).toEqual(firstVideo);

  // Cancels when the service has completed the upload, but before the application gets the answer.
  const { fetch } = globalThis;
  // Calls the real function that was saved before. Calling `globalThis.fetch` here would lead back
  // into this replacement without end.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const response = await fetch(url, init);
    if (String(url).endsWith('/complete')) manager.cancelJob(jobId);
    return response;
  });
  jobId = start(shareId);
  // The cancellation came too late, since the link already shows the new video. The job must end
  // as ready and not claim to be cancelled.
  await reach(jobId, 'ready');
  expect(await downloadShare(publicUrl!)).toEqual(world.video);
});

test('another account sees, retries and resumes none of the jobs, and lends them no token', async () => {
  const world = await setUp();
  const { manager, start } = world.launch();
  const ownSession = world.session;
  // Changes the account in the middle of the upload and forgets the updates up to then, so that
  // all later ones were sent while the other person was signed in.
  world.when('/4', () => {
    world.session = world.signIn('grace@example.org');
    world.updates.length = 0;
  });
  const jobId = start();
  // Reads the file, because the manager hides the job from the account that is signed in now.
  await vi.waitFor(() => expect(world.openStore().getJob(jobId)).toMatchObject({ stage: 'failed', retryable: true }));
  manager.retryJob(jobId);
  expect([manager.listJobs(), manager.getJob(jobId), world.updates]).toEqual([[], null, []]);
  // Without this rule, the upload of the first account could be completed with the token of the
  // second.
  expect(world.calls.filter((name) => name.endsWith('/complete'))).toEqual([]);

  const otherSession = world.session;
  world.session = ownSession;
  // Launches twice, because the owner must see the failure exactly once, at the next sign-in.
  for (const _ of [1, 2]) manager.resumePendingJobsOnLaunch();
  // The list must have exactly one entry, although the jobs were resumed twice.
  expect(world.updates).toMatchObject([{ jobId, stage: 'failed' }]);
  world.session = otherSession;

  // Stores the job as if the application had ended during the upload. A launch under the other
  // account must leave it untouched, and one under the owner's account must finish it.
  world.openStore().saveJob({ ...world.openStore().getJob(jobId)!, stage: 'uploading' });
  expect(world.launch().manager.listJobs()).toEqual([]);
  expect(world.openStore().getJob(jobId)?.stage).toBe('uploading');
  world.session = ownSession;
  await world.launch().reach(jobId, 'ready');
  expect(world.service.records.shares.map(stateOf)).toEqual(['ready']);
});

test('a share that fails because its owner has signed out tells so', async () => {
  const world = await setUp();
  const { start } = world.launch();
  world.when('/4', () => {
    world.session = null;
  });
  start();
  // Looks at the updates that were sent, not at the manager's answer, which depends on who is
  // signed in. Unlike after a change of account, the failure must be announced here.
  await vi.waitFor(() => expect(world.updates.at(-1)).toMatchObject({ stage: 'failed', retryable: true }));
});

/** Starts without a network, which becomes available after the first request has failed. */
async function launchBeforeNetwork({ service, launch }: Awaited<ReturnType<typeof setUp>>) {
  // The function passed to the promise runs immediately, so the network is already cut when the
  // launch sends its first request.
  const failure = new Promise<void>((resolve) =>
    service.intercept(() => {
      resolve();
      return 'cut';
    }),
  );
  const launched = launch();
  await failure;
  service.intercept(null);
  return launched;
}

test('an upload goes on after a start that came before the network', async () => {
  const world = await setUp();
  const { start, reach } = world.launch();
  world.when('/complete', () => shareFailure('CONFLICT'));
  const { jobId } = await reach(start(), 'failed');
  const store = world.openStore();
  // Turns the failed job into one that was interrupted during its upload, which only the next
  // launch can continue.
  store.saveJob({ ...store.getJob(jobId)!, stage: 'uploading', retryable: false });

  const next = await launchBeforeNetwork(world);
  await next.reach(jobId, 'ready');
});

test('a cancellation is finished after a start that came before the network', async () => {
  const world = await setUp();
  const { manager, start } = world.launch();
  world.when('/4', () => {
    // Cuts the connection before cancelling, so the service can't be told. The job therefore stays
    // in its stage and is only marked as being cancelled.
    world.service.intercept(() => 'cut');
    manager.cancelJob(jobId);
  });
  const jobId = start();
  await vi.waitFor(() => expect(manager.getJob(jobId)).toMatchObject({ stage: 'uploading', isCancelling: true }));

  // The mark must survive in the store. Otherwise the new manager would go on with the upload and
  // publish the link.
  const next = await launchBeforeNetwork(world);
  await next.reach(jobId, 'cancelled');
  expect(world.service.records.shares).toEqual([]);
});

test('a cancellation that a sign-out has stopped goes on after the next sign-in', async () => {
  const world = await setUp();
  const ownSession = world.session;
  const { manager, start, reach } = world.launch();
  // Cancels and signs out when the upload is complete. The link is live then, until the next sign-in deletes it.
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const response = await fetch(url, init);
    // The answer has arrived at this point, so the link is live. Signing out right after the
    // cancellation takes away the token that is needed to delete it.
    if (String(url).endsWith('/complete')) {
      manager.cancelJob(jobId);
      world.session = null;
    }
    return response;
  });
  const jobId = start();
  await vi.waitFor(() => expect(world.updates.at(-1)?.error?.code).toBe('AUTH_REQUIRED'));
  expect(world.service.records.shares).toHaveLength(1);

  world.session = ownSession;
  // The same manager continues here without a new launch, because the application keeps running
  // between a sign-out and a sign-in.
  manager.resumePendingJobsOnLaunch();
  await reach(jobId, 'cancelled');
  expect(world.service.records.shares).toEqual([]);
});

test('a failed share that is given up takes its pending link along, but never a live one', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  world.when('/complete', () => shareFailure('CONFLICT'));
  const failed = await reach(start(), 'failed');
  manager.cancelJob(failed.jobId);
  await reach(failed.jobId, 'cancelled');
  expect(world.service.records.shares).toEqual([]);

  // Simulates a share that was published although the service's answer reported an error. Cancelling must not delete
  // it.
  const { jobId } = await reach(start(), 'ready');
  const store = world.openStore();
  // Overwrites the stage in the store. The next launch reads it and takes the published share for
  // a failed one.
  store.saveJob({ ...store.getJob(jobId)!, stage: 'failed', retryable: true });
  const next = world.launch();
  world.calls.length = 0;
  next.manager.cancelJob(jobId);
  // The manager may only look up the state of the link. The exact list also rules out a request
  // that deletes it.
  await vi.waitFor(() => expect(world.calls).toEqual(['GET /api/v1/shares']));
  await vi.waitFor(() => expect(world.service.records.shares.map(stateOf)).toEqual(['ready']));
  expect(next.manager.getJob(jobId)?.stage).toBe('failed');
});

test('deleting a link ends its upload without a failure, and a failed one that could still be retried', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  // Deletes the link on the service first and tells the manager afterwards, so a running upload
  // can meet the missing link before its job has ended.
  const deleteLink = async (shareId: string) => {
    await new ShareApiClient(world.service.origin).deleteSharePermanently(shareId, world.session!.access_token);
    manager.endJobsOfLink(shareId);
  };
  const kept = await reach(start(), 'ready');
  // Goes through both cases: null creates a new link, and the ID replaces the video of an existing
  // one.
  for (const targetShareId of [null, (await reach(start(), 'ready')).shareId]) {
    world.when('/2', () => deleteLink(manager.getJob(jobId)!.shareId!));
    const jobId = start(targetShareId);
    await reach(jobId, 'cancelled');
    await vi.waitFor(() => expect(existsSync(world.jobDirOf(jobId))).toBe(false));
  }
  expect(world.updates.map(({ stage }) => stage)).not.toContain('failed');

  world.when('/complete', () => shareFailure('CONFLICT'));
  const failed = await reach(start(), 'failed');
  // A failed job that can be retried needs its video, so the folder must still be there before the
  // link is deleted.
  expect(existsSync(world.jobDirOf(failed.jobId))).toBe(true);
  await deleteLink(failed.shareId!);
  // Checked without waiting, because the job has to be over as soon as the manager knows that its
  // link is gone.
  expect(manager.getJob(failed.jobId)).toMatchObject({ stage: 'cancelled', retryable: false });
  await vi.waitFor(() => expect(existsSync(world.jobDirOf(failed.jobId))).toBe(false));
  expect(manager.getJob(kept.jobId)?.stage).toBe('ready');
});

test('a newer video for a link replaces that of a failed update, which nobody can retry any more', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  const [{ shareId }, other] = [await reach(start(), 'ready'), await reach(start(), 'ready')];
  // Fails one completion for each of the two links. The updates run one after the other, so
  // neither can take both faults.
  world.when('/complete', () => shareFailure('CONFLICT'), 2);
  const [failed, kept] = [await reach(start(shareId), 'failed'), await reach(start(other.shareId), 'failed')];
  // A newer update that doesn't get past its export replaces nothing. The older video is still the
  // best one available for a retry.
  world.exportEnd = { status: 'failed' };
  await reach(start(shareId), 'failed');
  expect(manager.getJob(failed.jobId)).toMatchObject({ stage: 'failed', retryable: true });
  expect(existsSync(world.jobDirOf(failed.jobId))).toBe(true);

  world.exportEnd = { status: 'completed' };
  await reach(start(shareId), 'ready');
  await vi.waitFor(() => expect(existsSync(world.jobDirOf(failed.jobId))).toBe(false));
  // The failed update of the other link must keep its video, since the successful one was for a
  // different link.
  expect(existsSync(world.jobDirOf(kept.jobId))).toBe(true);
  await reach(kept.jobId, 'failed');
});

test('a share whose creation got no answer is still being cancelled until the service is back and has deleted it', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  // The service creates the share, but the application never hears of it, and everything after
  // that is cut off. The job has to remember that a share may exist.
  world.when('POST /api/v1/shares', () => {
    world.service.intercept(() => 'cut');
    return 'cut answer';
  });
  const jobId = start();
  await vi.waitFor(() => expect(world.service.records.shares).toHaveLength(1));
  manager.cancelJob(jobId);
  // Must not be reported as cancelled yet, because the share still exists on the service.
  expect(manager.getJob(jobId)?.isCancelling).toBe(true);
  world.service.intercept(null);
  await reach(jobId, 'cancelled');
  expect(world.service.records.shares).toEqual([]);
});

test('a job that can be retried keeps its video for a day after its failure, and until the next start', async () => {
  const world = await setUp();
  const { manager, start, reach } = world.launch();
  world.when('/complete', () => shareFailure('CONFLICT'));
  const { jobId } = await reach(start(), 'failed');
  // Moves the date to one minute before the day is over, 23:59 hours after the failure. A launch
  // must still keep the video.
  vi.setSystemTime(Date.now() + DAY_MS - 60_000);
  expect(world.launch().manager.listFoldersInUse()).toEqual([world.jobDirOf(jobId)]);
  vi.setSystemTime(Date.now() + 120_000);
  // Now 24:01 hours have passed. The running manager keeps the folder, because the person may
  // still see the job and retry it. Only the next launch removes both.
  expect(manager.listFoldersInUse()).toEqual([world.jobDirOf(jobId)]);
  expect(world.launch().manager.listJobs()).toEqual([]);
  await vi.waitFor(() => expect(existsSync(world.jobDirOf(jobId))).toBe(false));
});

test('a damaged store is set aside, and a locked one once its key is lost for good', async () => {
  const world = await setUp();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = path.dirname(world.storePath);
  /** Restores the damaged job file that the manager has renamed, and returns its content. */
  const bringBack = () => {
    // Expects exactly one file that was set aside. Moving it back also clears the way for the next
    // check, which would otherwise find two.
    const names = readdirSync(folder).filter((name) => /^share-jobs\.bin\.corrupt-\d+$/.test(name));
    expect(names).toHaveLength(1);
    renameSync(path.join(folder, names[0]!), world.storePath);
    return readFileSync(world.storePath, 'utf8');
  };
  // This can be decrypted, but the JSON inside breaks off. Such a file can't be repaired by
  // waiting, so it is set aside at once.
  writeFileSync(world.storePath, protectedStorage.encrypt('[{"jobId":'));
  expect(world.launch().manager.listJobs()).toEqual([]);
  bringBack();

  const locked = 'sealed by another key'.toUpperCase();
  writeFileSync(world.storePath, locked);
  // No session has been saved in this folder, so nothing shows yet that the key is lost for good.
  // The launch must fail and leave the file as it is, in case the key comes back.
  expect(world.launch).toThrow('Could not unlock encrypted share job storage.');
  expect(readFileSync(world.storePath, 'utf8')).toBe(locked);
  // Signs the user in again. The new session can be decrypted with the system's new key.
  world.authStore.saveSession({ access_status: 'active' } as StoredSession);
  // The saved session can be unlocked while the jobs can't, which shows that their key won't
  // return. The store is set aside with its content unchanged, and an empty one takes its place.
  expect(world.launch().manager.listJobs()).toEqual([]);
  expect(bringBack()).toBe(locked);
});
