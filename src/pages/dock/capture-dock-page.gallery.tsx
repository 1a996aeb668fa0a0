/*
 * Builds pictures of the dock's page, one for each entry of the exported map. An entry passes
 * `page` the state in which it differs from a plain dock with its controls open, and gets back a
 * size and a function that renders the page with a test dock. Entries that need more spread this
 * result and add a focus target, a press or a greater height.
 */
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import { CaptureDockPage } from './capture-dock-page';
import type { DockState } from './dock-state';
import { createTestDock } from './testing/create-test-dock';

/** Renders the lower part of the dock's window in front of a desktop. */
const page = (state: Partial<DockState>, ground = 'linear-gradient(135deg, #24406b, #7a4a7c 60%, #c98a6b)') => ({
  width: 888,
  height: 240,
  // Creates the test dock anew on each call, so that no picture inherits state from another.
  // `state` comes last and can therefore replace `view`, as the recovery pictures do.
  show: () => (
    <div style={{ height: '100vh', background: ground }}>
      <CaptureDockPage dock={createTestDock({ view: 'controls', instant: false, ...state })} />
    </div>
  ),
});

const recoverySummary = {
  sessionId: '',
  kind: 'recording',
  title: '',
  crashedAtIso: '',
  expiresAtIso: '',
  isWaiting: false,
} as const;

/**
 * A `height` has to follow the spread, or the 240 from `page` would win. An `elapsedMs` of 754_000
 * stands for 754 seconds, which is 12 minutes and 34 seconds.
 */
export default {
  'on-white': page({}, 'white'),
  'on-black': page({}, 'black'),
  'update-to-install': page({ updateBanner: 'restart-required' }),
  updated: page({ updateBanner: 'updated' }),
  'updated-behind-options': { ...page({ updateBanner: 'updated' }), height: 500, press: 'text="Options"', waitMs: 300 },
  'updated-focus': { ...page({ updateBanner: 'updated' }), focus: 'text="See changes"' },
  recovery: page({ view: 'picker', recoverySummary }),
  'waiting-recording': page({ view: 'picker', recoverySummary: { ...recoverySummary, isWaiting: true } }),
  'behind-settings': page({ settingsOpen: true }),
  'start-error': {
    ...page({
      failure: { title: "Couldn't start recording", message: 'The selected microphone is no longer available.' },
    }),
    height: 625,
  },
  'recording-ended': {
    ...page({
      recordingNotice: {
        title: 'The recording has ended',
        message: 'The disk is full. What was recorded until then is open in the editor.',
      },
    }),
    height: 625,
  },
  'camera-lost': page({
    view: 'recording',
    elapsedMs: 754_000,
    recordingNotice: {
      title: 'Recording without the camera',
      message: 'The camera was disconnected. What the camera has recorded until now is kept.',
    },
  }),
  'cursor-not-saved': {
    ...page({
      view: 'recording',
      elapsedMs: 754_000,
      recordingNotice: {
        title: 'The recording has ended',
        message: 'The disk is full. What was recorded until then is saved, but not the mouse cursor.',
        actions: ['Open without cursor', 'Try again'].map((label) => ({ label, run: () => {} })),
      },
    }),
    height: 625,
  },
} satisfies Pictures;
