/*
 * Defines gallery pictures of the share popover in its various states. Each picture installs a
 * fake page bridge, builds a real controller on top of it and renders the real popover, so the
 * states come from bridge answers and not from props. The listed presses then open the popover
 * and, where needed, go further into it.
 */
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { failed, sampleShare, sampleShareJob, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { createShareController } from './share-controller';
import { SharePopover } from './share-popover';

const SHARE_BUTTON = '[data-export-trigger] > button';

/**
 * The button press that opens the popover always comes first. More than one further press widens
 * the picture to 560, as for the disable dialog, which needs two.
 */
function popover(answers: BridgeAnswers = {}, job?: Partial<ShareJobSnapshot>, ...presses: string[]): Picture {
  return {
    width: presses.length > 1 ? 560 : 340,
    height: 560,
    press: [SHARE_BUTTON, ...presses],
    waitMs: 1200,
    show() {
      // Must run before the controller is created, so that the controller meets the fake answers.
      // `answers` is spread last and replaces the defaults.
      installFakePageBridge({
        shareList: () => (job ? [sampleShareJob('Launch demo', job)] : []),
        shareCapabilities: () => succeeded({ publishingEnabled: true }),
        libraryList: () => succeeded({ shares: [], nextCursor: null }),
        ...answers,
      });
      // Only satisfies the controller's signature. No picture here submits the form, so the error
      // isn't expected to surface.
      const getInput = async () => {
        throw new Error('The gallery has no project.');
      };
      const controller = createShareController('project', getInput, () => {});
      // Uses the same string that `sampleShareJob` received above. The two must stay equal for the
      // popover to find the job and show it instead of the form.
      if (job) controller.store.update({ trackedJobId: 'Launch demo' });
      return (
        <div style={{ minHeight: '100vh', padding: 16, background: 'var(--surface-sidebar)' }}>
          <div data-export-trigger style={{ display: 'flex', justifyContent: 'end' }}>
            <SharePopover controller={controller} projectName="Launch demo" disabled={false} />
          </div>
        </div>
      );
    },
  };
}

const link = sampleShare('link', { visibility: 'private' });
/**
 * `as const` keeps the stage a literal type, which the partial job snapshot requires.
 */
const ready = { stage: 'ready', shareId: link.id, publicUrl: link.publicUrl } as const;

/**
 * The private picture presses two elements but resets the width to 340, since it opens no dialog.
 * The failed one has an empty message on purpose of the fallback: the result view then shows the
 * text for the error code.
 */
export default {
  form: popover(),
  private: {
    ...popover({}, undefined, 'text="Private"', '[aria-label="Add viewer email"]'),
    width: 340,
    type: 'grace@example.org\nalan@example.org',
  },
  update: popover({ libraryList: () => succeeded({ shares: [link], nextCursor: null }) }),
  'links-unknown': popover({ libraryList: () => failed('RATE_LIMITED', 'Too many requests. Try again in a minute.') }),
  progress: popover({}, { stage: 'uploading', uploadProgress: 0.4 }),
  cancelling: popover({}, { stage: 'uploading', isCancelling: true }),
  link: popover({}, ready),
  failed: popover({}, { stage: 'failed', error: { code: 'QUOTA_EXCEEDED', message: '' } }),
  disable: popover({}, ready, '[aria-label="More actions"]', 'text="Disable"'),
} satisfies Pictures;
