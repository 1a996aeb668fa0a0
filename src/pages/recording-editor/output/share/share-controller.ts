import { messageOf } from '#contracts/base/message-of';
import type { ShareJobSnapshot, ShareVisibility } from '#contracts/sharing/share-job';
import { findActiveShareJob, latestByUpdatedAt, upsertShareJob } from '#page-services/account/share-jobs';
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import { libraryErrorMessage } from '#shared/sharing/share-messages.ts';
import { announce } from '#ui-kit/layout/announcer.tsx';
import type { ExportInput } from '../start/export-scene';
import { followPreparation, noteExportFailure } from '../start/preparations';
import { ShareExportUnavailableError, type ShareOptions, startShareExport } from './start-share-export';

const DAY_MS = 24 * 60 * 60 * 1000;
/** The service's clock may differ from this machine's. */
const CLOCK_TOLERANCE_MS = 60 * 60 * 1000;

export type ShareFormValues = Pick<ShareOptions, 'title' | 'commentsMode' | 'visibility' | 'allowedEmails'>;

/** What the user has chosen in the form. Null until then: the link that tells the defaults may become known only now. */
export interface ShareFormDraft extends Pick<ShareFormValues, 'visibility' | 'allowedEmails'> {
  title: string | null;
  commentsMode: ShareFormValues['commentsMode'] | null;
  /** Not added to the viewers yet. */
  typedEmail: string;
}

const EMPTY_DRAFT: ShareFormDraft = {
  title: null,
  commentsMode: null,
  visibility: 'public',
  allowedEmails: [],
  typedEmail: '',
};

export type LinkAction = 'disable' | 'delete';

interface ExistingLink {
  shareId: string;
  title: string;
  visibility: ShareVisibility;
  expiresAtMs: number;
}

interface ShareState {
  jobs: readonly ShareJobSnapshot[];
  /** The job that the popover shows in place of the form. */
  trackedJobId: string | null;
  submitting: boolean;
  error: AppUiError | null;
  isPublishingAvailable: boolean;
  /** The live link whose video the next submission replaces. */
  existingLink: ExistingLink | null;
  /** Kept until a link is ready with it. */
  draft: ShareFormDraft;
  /** The job that was last started with the draft. */
  draftJobId: string | null;
}

export const getTrackedJob = ({ jobs, trackedJobId }: ShareState) =>
  jobs.find(({ jobId }) => jobId === trackedJobId) ?? null;

/**
 * Whether the link that is to be updated takes comments. Only its last job tells, which is kept for a day: the library
 * doesn't list it. Null when nothing tells.
 */
export function getLinkCommentsMode({ jobs, existingLink }: ShareState): ShareFormValues['commentsMode'] | null {
  if (!existingLink) return 'enabled';
  const published = jobs.filter(({ stage, shareId }) => stage === 'ready' && shareId === existingLink.shareId);
  return latestByUpdatedAt(published)?.commentsMode ?? null;
}

/** An update sets the link's expiry anew, and must not shorten a renewed one more than it has to. */
const getUpdateExpiryDays = ({ expiresAtMs }: ExistingLink) =>
  expiresAtMs - Date.now() > 30 * DAY_MS + CLOCK_TOLERANCE_MS ? 90 : 30;

function describeStartFailure(error: unknown): AppUiError {
  if (error instanceof ShareExportUnavailableError) {
    const message = 'The Share Standard export needs the native exporter.';
    return createAppUiError("Can't share this project", message, { detail: error.message });
  }
  return createAppUiError("Couldn't start sharing", messageOf(error) || 'An unexpected error occurred.');
}

export type ShareController = ReturnType<typeof createShareController>;

/**
 * The sharing of one project: another project gets another controller. `tellUnseenFailure` is for a submission that fails
 * after that. `draft` is what the form begins with.
 */
export function createShareController(
  sourceProjectId: string,
  getInput: () => Promise<ExportInput>,
  tellUnseenFailure: (error: AppUiError) => void,
  draft = EMPTY_DRAFT,
) {
  const bridge = getPageBridge();
  const store = createStore<ShareState>({
    jobs: [],
    trackedJobId: null,
    submitting: false,
    error: null,
    isPublishingAvailable: false,
    existingLink: null,
    draft,
    draftJobId: null,
  });
  let isShown = false;
  let linkCheckCount = 0;
  /** The last job that was started here, until it has failed. */
  let startedJobId: string | null = null;

  /** What has been pushed meanwhile is newer than any answer. */
  const withPushedJobs = (jobs: ShareJobSnapshot[]) => store.getState().jobs.reduce(upsertShareJob, jobs);

  /**
   * Shows this job, or else the one that is under way. The library may have retried it since the user started over here,
   * and a second one beside it could end first: the link would then go back to the older video.
   */
  function showJob(trackedJobId: string | null): void {
    const { jobs } = store.getState();
    store.update({ trackedJobId: trackedJobId ?? findActiveShareJob(jobs, sourceProjectId)?.jobId ?? null });
  }

  function setJobs(jobs: ShareJobSnapshot[]): void {
    const { draftJobId } = store.getState();
    const shownJob = getTrackedJob(store.getState());
    const isPublished = jobs.some(({ jobId, stage }) => jobId === draftJobId && stage === 'ready');
    store.update({ jobs, ...(isPublished && { draft: EMPTY_DRAFT, draftJobId: null }) });
    showJob(store.getState().trackedJobId);
    const failed = jobs.find(({ jobId, stage }) => jobId === startedJobId && stage === 'failed');
    if (failed) {
      startedJobId = null;
      noteExportFailure(createAppUiError('Sharing failed', failed.error?.message || 'Please try again.'));
    }
    const wasAwaited = shownJob !== null && shownJob.stage !== 'ready';
    if (wasAwaited && getTrackedJob(store.getState())?.stage === 'ready')
      announce('The video is shared. Its link is ready.');
  }

  async function checkPublishing(): Promise<void> {
    const result = await bridge.shareCapabilities();
    if (result.ok && result.data.publishingEnabled) return store.update({ isPublishingAvailable: true });
    const message = result.ok ? 'New publishing is temporarily disabled.' : result.error.message;
    store.update({ error: createAppUiError('Sharing unavailable', message) });
  }

  async function findExistingLink(reportsFailure = false): Promise<void> {
    const turn = ++linkCheckCount;
    const shownJob = getTrackedJob(store.getState());
    const result = await bridge
      .libraryList({ cursor: null, limit: 1, sourceProjectId, state: 'ready' })
      .catch(() => null);
    if (turn !== linkCheckCount) return;
    if (result?.ok) {
      const [share] = result.data.shares;
      const existingLink = share
        ? {
            ...{ shareId: share.id, title: share.title, visibility: share.visibility },
            expiresAtMs: Date.parse(share.expiresAt),
          }
        : null;
      store.update({ existingLink });
      // The library has ended the link that is shown here. A job that has become ready since was not asked about.
      const hasEnded = shownJob?.stage === 'ready' && shownJob.shareId !== share?.id;
      if (hasEnded && shownJob.jobId === store.getState().trackedJobId) showJob(null);
      return;
    }
    if (!reportsFailure) return;
    const message = 'Update existing is unavailable, but you can still create a new link.';
    store.update({
      error: createAppUiError("Couldn't check existing links", message, result ? { detail: result.error.message } : {}),
    });
  }

  /**
   * Checks again whether sharing is available, since the editor may have opened offline. The link is looked up too: the
   * library may have deleted it or made it public, which the form must show before a new video goes there.
   */
  function checkService(): void {
    if (store.getState().isPublishingAvailable) return void findExistingLink();
    store.update({ error: null });
    void Promise.allSettled([checkPublishing(), findExistingLink(true)]);
  }

  return {
    store,

    /** Gives the function that ends the listening. A submission goes on: the project was saved as another one. */
    connect(): () => void {
      isShown = true;
      const unsubscribe = bridge.onShareJobUpdate((job) => setJobs(upsertShareJob(store.getState().jobs, job)));
      bridge.shareList().then(
        (jobs) => setJobs(withPushedJobs(jobs)),
        () => {},
      );
      checkService();
      addEventListener('focus', checkService);
      addEventListener('online', checkService);
      return () => {
        unsubscribe();
        removeEventListener('focus', checkService);
        removeEventListener('online', checkService);
        isShown = false;
      };
    },

    changeDraft: (changes: Partial<ShareFormDraft>) =>
      store.update({ draft: { ...store.getState().draft, ...changes } }),

    async submit(values: ShareFormValues): Promise<void> {
      const { existingLink, submitting } = store.getState();
      if (submitting) return;
      const link: Omit<ShareOptions, 'sourceProjectId'> = existingLink
        ? {
            ...values,
            intent: 'update',
            targetShareId: existingLink.shareId,
            expiryDays: getUpdateExpiryDays(existingLink),
            visibility: existingLink.visibility,
            allowedEmails: [],
          }
        : { ...values, intent: 'create', targetShareId: null, expiryDays: 30 };
      store.update({ submitting: true, error: null });
      try {
        const start = async () => startShareExport(await getInput(), { ...link, sourceProjectId });
        const job = await followPreparation(start());
        startedJobId = job.jobId;
        store.update({ trackedJobId: job.jobId, draftJobId: job.jobId, submitting: false });
        setJobs(withPushedJobs([job]));
      } catch (error) {
        const reason = error instanceof ShareExportUnavailableError ? 'export_unavailable' : 'unknown';
        trackEvent('share_action_failed', { action: link.intent, reason });
        const shownError = describeStartFailure(error);
        noteExportFailure(shownError);
        store.update({ error: shownError, submitting: false });
        if (!isShown) tellUnseenFailure(shownError);
      }
    },

    startOver(): void {
      const job = getTrackedJob(store.getState());
      // It may have left a link that nobody can open.
      if (job?.stage === 'failed') bridge.shareCancel(job.jobId).catch(() => {});
      showJob(null);
      // An update may have failed because its link is gone.
      void findExistingLink();
    },

    /** Brings the form back, for a new video behind the same link. */
    prepareUpdate({ title, visibility, expiryDays, updatedAt }: ShareJobSnapshot, shareId: string): void {
      const expiresAtMs = Date.parse(updatedAt) + expiryDays * DAY_MS;
      store.update({ existingLink: { shareId, title, visibility, expiresAtMs }, error: null });
      showJob(null);
      void findExistingLink();
    },

    /** Gives what went wrong, in words for the user; null when the link is gone. */
    async endLink(action: LinkAction, shareId: string): Promise<string | null> {
      try {
        const result = await (action === 'disable'
          ? bridge.libraryRevoke(shareId)
          : bridge.libraryDeletePermanently(shareId));
        if (!result.ok) {
          trackEvent('share_action_failed', { action, reason: result.error.code });
          return libraryErrorMessage(result.error.code, result.error.message);
        }
      } catch (error) {
        trackEvent('share_action_failed', { action, reason: 'unknown' });
        return messageOf(error) || 'Something went wrong. Please try again.';
      }
      trackEvent('share_updated', { action: action === 'disable' ? 'disabled' : 'deleted' });
      linkCheckCount++;
      store.update({ existingLink: null, trackedJobId: null });
      return null;
    },
  };
}
