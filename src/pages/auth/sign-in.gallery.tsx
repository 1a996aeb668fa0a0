/*
 * Defines gallery pictures of the sign-in panel, with and without a notice.
 */
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Picture, Pictures } from '#ui-kit/gallery/picture.ts';
import { SignInPanel } from './sign-in-panel';

const panel = (notice: string | null): Picture => ({
  width: 540,
  height: 670,
  waitMs: 400,
  show: () => {
    // Must run before the panel is rendered, because the panel asks the bridge for the notice as
    // soon as it is mounted.
    installFakePageBridge({ authConsumeNotice: () => notice }, 'auth');
    return onDesk(<SignInPanel />);
  },
});

export default {
  'sign-in': panel(null),
  notice: panel("We couldn't unlock your saved session. Sign in again to continue."),
} satisfies Pictures;
