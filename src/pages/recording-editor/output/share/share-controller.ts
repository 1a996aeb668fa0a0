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
import { rememberExportFailure, trackPreparation } from '../start/preparations';
import { ShareExportUnavailableError, type ShareOptions, startShareExport } from './start-share-export';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Tolerance for the difference between the clocks of the service and this computer. */
const CLOCK_TOLERANCE_MS = 60 * 60 * 1000;

export type ShareFormValues = Pick<ShareOptions, 'title' | 'commentsMode' | 'visibility' | 'allowedEmails'>;

/**
 * Values that the user has chosen in the form. Null means the default, which may depend on a link that is still
 * loading.
 */
export interface ShareFormDraft extends Pick<ShareFormValues, 'allowedEmails'> {
  title: string | null;
  commentsMode: ShareFormValues['commentsMode'] | null;
  visibility: ShareVisibility | null;
  /** Text of an address that isn't added to the viewers yet. */
  typedEmail: string;
}

const EMPTY_DRAFT: ShareFormDraft = {
  title: null,
  commentsMode: null,
  visibility: null,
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
  /** Id of the job that the popover shows instead of the form. */
  trackedJobId: string | null;
  submitting: boolean;
  error: AppUiError | null;
  isPublishingAvailable: boolean;
  /** Working link of the project. */
  existingLink: ExistingLink | null;
  /** Values of the form, kept until a link was created with them. */
  draft: ShareFormDraft;
  /** Id of the last job that was started with the form's values. */
  draftJobId: string | null;
}

export const getTrackedJob = ({ jobs, trackedJobId }: ShareState) =>
  jobs.find(({ jobId }) => jobId === trackedJobId) ?? null;

/**
 * Returns the link whose video the next submission replaces, or null if it creates a new one. A link that was found
 * after the user had chosen another visibility isn't replaced, or a private video could become public.
 */
export const getUpdatedLink = ({ existingLink, draft }: ShareState) =>
  draft.visibility === null || draft.visibility === existingLink?.visibility ? existingLink : null;

/**
 * Returns whether the updated link allows comments, or null if that is unknown. Only the link's last job contains this
 * setting, and is deleted after a day.
 */
export function getLinkCommentsMode(state: ShareState): ShareFormValues['commentsMode'] | null {
  const link = getUpdatedLink(state);
  if (!link) return 'enabled';
  const published = state.jobs.filter(({ stage, shareId }) => stage === 'ready' && shareId === link.shareId);
  return latestByUpdatedAt(published)?.commentsMode ?? null;
}

/**
 * Returns for how many days a link stays valid after its video is replaced. A link that was renewed for longer should
 * be shortened as little as possible.
 */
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
 * Controls the sharing of one project. `reportLateFailure` is called if a submission fails after another project was
 * opened. `draft` contains the initial values of the form.
 */
export function createShareController(
  sourceProjectId: string,
  getInput: () => Promise<ExportInput>,
  reportLateFailure: (error: AppUiError) => void,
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
  /** Id of the last job that was started here, until it has failed. */
  let startedJobId: string | null = null;

  /** Updates the jobs in a reply with those that have arrived since the request, which are newer. */
  const withPushedJobs = (jobs: ShareJobSnapshot[]) => store.getState().jobs.reduce(upsertShareJob, jobs);

  /**
   * Shows the given job, or else the project's running one. If the user could start a second job beside it, the link
   * might show the older video in the end.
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
      rememberExportFailure(createAppUiError('Sharing failed', failed.error?.message || 'Please try again.'));
    }
    const wasAwaited = shownJob !== null && shownJob.stage !== 'ready';
    const job = getTrackedJob(store.getState());
    if (!wasAwaited || job?.stage !== 'ready') return;
    storePublishedLink(job);
    announce('The video is shared. Its link is ready.');
  }

  /** Stores the link of a job that has just published it. */
  function storePublishedLink({ shareId, title, visibility, expiryDays, updatedAt }: ShareJobSnapshot): void {
    if (!shareId) return;
    // Drops the answers to earlier checks, which may contain the link's previous name.
    linkCheckCount++;
    const expiresAtMs = Date.parse(updatedAt) + expiryDays * DAY_MS;
    store.update({ existingLink: { shareId, title, visibility, expiresAtMs } });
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
      // Whether the displayed link no longer exists. Compares the job that was shown before the request, because the
      // reply lacks links that were created later.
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
   * Checks whether sharing is available, since the editor may have opened offline. Also updates the existing link,
   * which the user may have deleted or made public in the library.
   */
  function checkService(): void {
    if (store.getState().isPublishingAvailable) return void findExistingLink();
    store.update({ error: null });
    void Promise.allSettled([checkPublishing(), findExistingLink(true)]);
  }

  return {
    store,

    /** Starts to listen for updates. Returns a function that stops listening. A running submission continues. */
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
      if (store.getState().submitting) return;
      const updatedLink = getUpdatedLink(store.getState());
      const link: Omit<ShareOptions, 'sourceProjectId'> = updatedLink
        ? {
            ...values,
            intent: 'update',
            targetShareId: updatedLink.shareId,
            expiryDays: getUpdateExpiryDays(updatedLink),
            visibility: updatedLink.visibility,
            allowedEmails: [],
          }
        : { ...values, intent: 'create', targetShareId: null, expiryDays: 30 };
      store.update({ submitting: true, error: null });
      try {
        const start = async () => startShareExport(await getInput(), { ...link, sourceProjectId });
        const job = await trackPreparation(start());
        startedJobId = job.jobId;
        store.update({ trackedJobId: job.jobId, draftJobId: job.jobId, submitting: false });
        setJobs(withPushedJobs([job]));
      } catch (error) {
        const reason = error instanceof ShareExportUnavailableError ? 'export_unavailable' : 'unknown';
        trackEvent('share_action_failed', { action: link.intent, reason });
        const shownError = describeStartFailure(error);
        rememberExportFailure(shownError);
        store.update({ error: shownError, submitting: false });
        if (!isShown) reportLateFailure(shownError);
      }
    },

    startOver(): void {
      const job = getTrackedJob(store.getState());
      // Cancels a failed job, because it may have left a link that can't be opened.
      if (job?.stage === 'failed') bridge.shareCancel(job.jobId).catch(() => {});
      showJob(null);
      // Looks for the link again, because the update may have failed after the link was deleted.
      void findExistingLink();
    },

    /**
     * Shows the form again, to replace the video of the displayed link. Keeps `existingLink`, because the link may have
     * been renamed in the library since its job.
     */
    prepareUpdate(): void {
      store.update({ draft: { ...store.getState().draft, visibility: null }, error: null });
      showJob(null);
      void findExistingLink();
    },

    /** Disables or deletes a link. Returns an error message for the user, or null after a success. */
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
