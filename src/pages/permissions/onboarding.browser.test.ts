/*
 * Tests the `Onboarding` logic without its screens, against a fake page bridge and a fake camera.
 * `open` starts an instance at a given stage, and the tests then call its methods, advance a fake
 * clock and check the store and the recorded bridge calls. Much of it concerns timing: late
 * answers, repeated questions and double clicks. `cameraFailure` and `stop` are shared between the
 * helpers, so every test has to start its instance through `open`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PermissionStatuses } from '#contracts/capture/permissions';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { Onboarding } from './onboarding';

const GRANTED: PermissionStatuses = {
  screenRecording: 'granted',
  accessibility: 'granted',
  microphone: 'granted',
  camera: 'granted',
};
/**
 * Just the screen recording is missing here, which is enough to hold the user on the permissions
 * step.
 */
const WITHDRAWN: PermissionStatuses = { ...GRANTED, screenRecording: 'denied' };
const AREA_KEYS = 'Command+Shift+4';

/** Name of the error when opening the camera, or null if it works. */
let cameraFailure: string | null;
/**
 * Set by `open` and called after each test.
 */
let stop: () => void;

/**
 * Even with 0 ms this lets pending promises settle, so `passMs()` means "let the answers arrive".
 */
const passMs = (durationMs = 0) => vi.advanceTimersByTimeAsync(durationMs);

/**
 * The given answers come after the defaults and replace them one by one. `state` is a function, so
 * each call reads the current state and not a copy from the start.
 */
async function open(stage: 'none' | 'prompt' | 'setup', answers: BridgeAnswers = {}) {
  const main = installFakePageBridge(
    {
      permissionsGetStatus: () => GRANTED,
      permissionsRequest: () => GRANTED,
      permissionsVerifyMedia: () => GRANTED,
      permissionsGetRestartState: () => ({ restartPending: false }),
      // Any stage other than 'none' also asks for the shortcut question to be shown.
      permissionsGetShortcutOnboardingState: () => ({ stage, shouldShow: stage !== 'none' }),
      ...answers,
    },
    'permissions',
  );
  const onboarding = new Onboarding();
  stop = onboarding.start();
  // The first answers must have arrived before a test looks at the step.
  await passMs();
  return { main, onboarding, state: onboarding.store.getState };
}

beforeEach(() => {
  // The fake clock has to be in place before `open` starts an instance, or its timers would run in
  // real time.
  vi.useFakeTimers();
  cameraFailure = null;
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (wanted) => {
    // Requests without video succeed even while the camera is failing, so the microphone can be
    // tested apart from it.
    if (wanted?.video && cameraFailure) throw new DOMException('', cameraFailure);
    return new MediaStream();
  });
});
afterEach(() => {
  // Stops the instance while the fake clock is still installed, so it doesn't react to the timers
  // or focus events of the next test.
  stop();
  vi.useRealTimers();
});

// The last row shows the priority: a missing permission leads back to the permissions step, even
// if the stage is already 'setup'.
test.each([
  ['none', GRANTED, 'permissions'],
  ['prompt', GRANTED, 'shortcut-choice'],
  ['setup', GRANTED, 'shortcut-setup-step1'],
  ['setup', WITHDRAWN, 'permissions'],
] as const)('at the stage "%s" with %j it opens on "%s"', async (stage, statuses, step) => {
  const { state } = await open(stage, { permissionsGetStatus: () => statuses });
  expect(state()).toMatchObject({ step, statuses });
});

test('a camera that refuses to open is not granted, whatever the system says, until it opens', async () => {
  // The system reports the camera as granted throughout this test; just the attempt to open it
  // fails.
  cameraFailure = 'NotAllowedError';
  const { main, onboarding, state } = await open('prompt');
  await passMs(1000);
  await onboarding.continueFromPermissions();
  expect(state()).toMatchObject({ step: 'permissions', busy: false, statuses: { camera: 'denied' } });
  // With a camera known to be refused, the main process isn't even asked to verify the media.
  expect(main.callsOf('permissionsVerifyMedia')).toEqual([]);

  onboarding.allow('camera');
  await passMs();
  // After a refusal, Allow asks for the system settings to be opened as well.
  expect(main.callsOf('permissionsRequest').at(-1)).toEqual(['camera', { openSettings: true }]);
  cameraFailure = null;
  onboarding.allow('camera');
  await passMs();
  // One event per click on Allow, with the result of the real attempt: refused at first, then
  // granted.
  expect(main.callsOf('trackEvent').map(([, properties]) => properties?.status)).toEqual(['denied', 'granted']);
  await onboarding.continueFromPermissions();
  expect(state().step).toBe('shortcut-choice');
});

test('Continue waits until the window knows whether it goes on by itself, and comes back if that fails', async () => {
  // Keeps the verification open, so the test can act while the window is still undecided.
  const verified = Promise.withResolvers<PermissionStatuses>();
  const { main, onboarding, state } = await open('none', { permissionsVerifyMedia: () => verified.promise });
  expect(state()).toMatchObject({ step: 'permissions', statuses: GRANTED, busy: true });
  await onboarding.continueFromPermissions();
  // The click during the wait is dropped, not remembered: nothing is sent later either.
  expect(main.callsOf('permissionsContinue')).toEqual([]);
  verified.reject(new Error('broken'));
  await passMs();
  // A failed verification must release the button, or the user would be stuck on this step.
  expect(state()).toMatchObject({ step: 'permissions', busy: false });
});

test.each(['the next question', 'Allow'])(
  'a permission that needs a restart offers no Continue after %s',
  async (how) => {
    let isGranted = false;
    // Reads the variable at each call, so setting `isGranted` later changes what the system seems
    // to answer.
    const answer = () => (isGranted ? GRANTED : WITHDRAWN);
    const { onboarding, state } = await open('none', {
      permissionsGetStatus: answer,
      permissionsRequest: answer,
      // The restart answer arrives 300 ms after the question, which opens a gap between the new
      // status and the news that a restart is needed.
      permissionsGetRestartState: async () => {
        await new Promise((resolve) => setTimeout(resolve, 300));
        return { restartPending: isGranted };
      },
    });
    // Lets the first restart answer arrive, so the recording below starts from a settled state.
    await passMs(300);
    const shown = new Set<string>();
    // Collects each distinct pair of status and restart flag that the store passes through,
    // including those visible for a moment.
    onboarding.store.subscribe(() => shown.add(`${state().statuses.screenRecording} ${state().restartPending}`));
    isGranted = true;
    if (how === 'Allow') onboarding.allow('screenRecording');
    await passMs(1000);
    // A "granted false" in between would mean that Continue was offered for a short time, so the
    // two values have to change in one update.
    expect([...shown]).toEqual(['granted true']);
  },
);

test('a machine without a camera gets through', async () => {
  // This error means that no camera was found, in contrast to the refusal tested above.
  cameraFailure = 'NotFoundError';
  const { main, state } = await open('prompt');
  // Null stands for the absent camera, so it is neither reported as working nor as refused.
  expect(main.callsOf('permissionsVerifyMedia')).toEqual([[{ microphone: true, camera: null }]]);
  expect(state().step).toBe('shortcut-choice');
});

test('Continue works again after a failure and a refusal, and only once when it is accepted', async () => {
  const { main, onboarding, state } = await open('none');
  // Answers can be exchanged while the instance runs: first the call breaks, then it is refused
  // with new statuses, and at last it is accepted.
  main.answers.permissionsContinue = () => Promise.reject(new Error('broken'));
  await onboarding.continueFromPermissions();
  main.answers.permissionsContinue = () => ({ ok: false, statuses: WITHDRAWN });
  await onboarding.continueFromPermissions();
  expect(state()).toMatchObject({ busy: false, statuses: WITHDRAWN });

  main.answers.permissionsContinue = () => ({ ok: true });
  // Both calls start before either is answered, like a double click.
  await Promise.all([onboarding.continueFromPermissions(), onboarding.continueFromPermissions()]);
  // One broken, one refused and one accepted call make 3; a second accepted one would make 4.
  expect(main.callsOf('permissionsContinue')).toHaveLength(3);
  // Stays busy after the acceptance, so no further click gets through.
  expect(state().busy).toBe(true);
});

test("the set-up waits until the system's shortcuts are off, and stay off", async () => {
  // The status answer reads this variable on each question, so emptying it plays the user
  // switching the shortcuts off.
  let blocked = [AREA_KEYS];
  const { main, onboarding, state } = await open('setup', {
    permissionsGetShortcutOnboardingStatus: () => ({ blocked }),
    permissionsCompleteShortcutOnboarding: () => ({ ok: false, blocked: [AREA_KEYS] }),
    permissionsFinishShortcutOnboarding: () => ({ ok: false, statuses: WITHDRAWN }),
  });
  onboarding.openKeyboardSettings();
  await passMs(1000);
  expect(main.callsOf('permissionsCompleteShortcutOnboarding')).toEqual([]);

  blocked = [];
  // Coming back to the window triggers a question at once; no time passes on the clock here.
  dispatchEvent(new Event('focus'));
  await passMs();
  expect(main.callsOf('permissionsCompleteShortcutOnboarding')).toHaveLength(1);
  // The status said that nothing was blocked, but completing found the shortcut on again. The
  // answer to the completion wins, and the step stays open.
  expect(state()).toMatchObject({ step: 'shortcut-setup-step2', blocked: [AREA_KEYS], busy: false });

  main.answers.permissionsCompleteShortcutOnboarding = () => ({ ok: true, globalShortcutStyle: 'command' });
  // No new focus is needed: within a second the question is asked again, and this time the
  // completion succeeds.
  await passMs(1000);
  expect(state()).toMatchObject({ step: 'shortcut-done', shortcutStyle: 'command' });

  await onboarding.finish();
  // Finishing can still be refused. A permission withdrawn in the meantime leads back to the first
  // screen with the new statuses.
  expect(state()).toMatchObject({ step: 'permissions', statuses: WITHDRAWN, busy: false });
});

test('an answer that comes after Back completes nothing', async () => {
  const { main, onboarding, state } = await open('setup', {
    permissionsGetShortcutOnboardingStatus: () => ({ blocked: [] }),
  });
  onboarding.openKeyboardSettings();
  // Goes back before any answer has had a chance to arrive, since no promise settles between these
  // two calls.
  onboarding.backToFirstStep();
  await passMs(1000);
  expect(state().step).toBe('shortcut-setup-step1');
  // Nothing is blocked, so the late answer would have completed the set-up if it still counted.
  expect(main.callsOf('permissionsCompleteShortcutOnboarding')).toEqual([]);
});

test('questions to a slow machine do not pile up, and go on after one has failed', async () => {
  // Every question gets this same promise, so all of them stay unanswered until it is rejected.
  const answer = Promise.withResolvers<never>();
  const { main, onboarding } = await open('setup', { permissionsGetShortcutOnboardingStatus: () => answer.promise });
  const countQuestions = () => main.callsOf('permissionsGetShortcutOnboardingStatus').length;
  onboarding.openKeyboardSettings();
  await passMs(10_000);
  // Ten seconds would be enough for many more questions; the count stays at 2 because an open one
  // holds back the next.
  expect(countQuestions()).toBe(2);
  answer.reject(new Error('broken'));
  await passMs(1000);
  // The failure frees the way, and one more question follows within the next second.
  expect(countQuestions()).toBe(3);
});
