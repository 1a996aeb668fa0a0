/*
 * Drives the dock bar in a real browser and checks which callbacks it calls, how often and with
 * which arguments. `bar` lays a test's properties over `usualBar`, and a rerender with other
 * properties plays the part of the owner, who controls the view, the intent and the countdown.
 * Elements are found by role and accessible name. Checks that depend on an animation or a promise
 * wait with `expect.element` or a poll, while a plain `expect` after a rerender demands that the
 * change has already happened.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { RecordCaptureDockShell, type RecordCaptureDockShellProps } from './record-capture-dock-shell';
import { usualBar } from './testing/usual-bar';

type Properties = Partial<RecordCaptureDockShellProps>;
/** Places the bar at the lower edge, because the popovers need room above it. */
const bar = (properties: Properties = {}) => (
  <div style={{ position: 'fixed', bottom: 0 }}>
    <RecordCaptureDockShell {...usualBar} {...properties} />
  </div>
);
/**
 * Matches the whole name, as "Record" would otherwise also find "Stop recording" and "Cancel
 * recording countdown".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const menu = page.getByRole('menu');
/**
 * The prefix in the selector covers both `menuitem` and `menuitemradio`, so this lists the rows of
 * either kind of menu in document order.
 */
const rows = () => [...document.querySelectorAll('[role^="menuitem"]')].map((row) => row.textContent);

beforeEach(() => page.viewport(900, 625));

/** Each case is a button and the callback that it should trigger. */
test.each<{ shown: Properties; press: string; calls: keyof RecordCaptureDockShellProps; with?: unknown[] }>([
  { shown: { view: 'picker' }, press: 'Record', calls: 'onSelectIntent', with: ['record'] },
  { shown: { view: 'picker' }, press: 'Capture', calls: 'onSelectIntent', with: ['capture'] },
  { shown: {}, press: 'Display', calls: 'onCaptureModeChange', with: ['full-screen'] },
  { shown: { intent: 'capture' }, press: 'Capture', calls: 'onPrimaryAction' },
  { shown: { countdown: 0 }, press: 'Cancel recording countdown', calls: 'onCountdownCancel' },
  {
    shown: { countdown: 2, recordingControlsDisabled: true },
    press: 'Cancel recording countdown',
    calls: 'onCountdownCancel',
  },
  { shown: { view: 'recording', countdown: 2 }, press: 'Stop recording', calls: 'onStop' },
  { shown: {}, press: 'Close', calls: 'onClose' },
])('"$press" of $shown calls $calls', async ({ shown, press, calls, with: args = [] }) => {
  const hear = vi.fn(async () => {});
  await render(bar({ ...shown, [calls]: hear }));
  await button(press).click();
  // Compares the whole list of calls, so a second call fails too. Without `with`, the callback
  // must get no arguments, not even the click event.
  expect(hear.mock.calls).toEqual([args]);
});

// The second click of the double-click has a `detail` of 2, which the button ignores at any time
// unless it shows "Stop". The separate click after it starts a new series and counts.
test('a double-click or a held key presses the main button once', async () => {
  const onPrimaryAction = vi.fn(async () => {});
  await render(bar({ intent: 'capture', onPrimaryAction }));
  await button('Capture').dblClick();
  expect(onPrimaryAction).toHaveBeenCalledTimes(1);
  await button('Capture').click();
  expect(onPrimaryAction).toHaveBeenCalledTimes(2);
  button('Capture').element().focus();
  // Sends three keydowns and one release. Clicks made by a key have no `detail` above 1, so the
  // double-click check in `PrimaryButton` doesn't cover this case.
  await userEvent.keyboard('{Enter>3/}');
  expect(onPrimaryAction).toHaveBeenCalledTimes(3);
});

test('a recording stops at the first click that "Stop" can take, also in a row of quick ones', async () => {
  const onStop = vi.fn();
  const { rerender } = await render(bar({ view: 'recording', onStop, recordingControlsDisabled: true }));
  // Dispatches the event directly, because a normal click would wait until the button is enabled
  // and couldn't set `detail`.
  const click = (detail: number) =>
    button('Stop recording')
      .element()
      .dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  click(1);
  await rerender(bar({ view: 'recording', onStop }));
  // Counts although `detail` is 2: the click on the disabled button was never accepted, so the
  // time since the last accepted click is infinite. The third click follows within 1000 ms of this
  // one and is ignored.
  click(2);
  click(3);
  expect(onStop).toHaveBeenCalledOnce();
});

test('the dashboard opens and the dock closes', async () => {
  const log: string[] = [];
  // Both callbacks write to the same log, which makes their order visible.
  const note = (text: string) => () => void log.push(text);
  const { rerender } = await render(bar({ view: 'picker', onOpenLibrary: note('open'), onClose: note('close') }));
  await button('Open dashboard').click();
  expect(log).toEqual(['open', 'close']);
  await rerender(bar({ view: 'picker', onOpenLibrary: undefined }));
  await expect.element(button('Open dashboard')).toBeDisabled();
});

test('the letters choose the target in the controls alone, and not while the person types', async () => {
  const onCaptureModeChange = vi.fn();
  const shown = (properties: Properties) => (
    <>
      {bar({ ...properties, onCaptureModeChange })}
      <input aria-label="Name" />
    </>
  );
  const { rerender } = await render(shown({}));
  // The plain letter and the one with Shift each choose the window. The letter with Meta must do
  // nothing, as it belongs to a shortcut of the browser or system.
  await userEvent.keyboard('w{Shift>}W{/Shift}{Meta>}a{/Meta}');
  await page.getByLabelText('Name').fill('');
  await userEvent.keyboard('d');
  // Takes the focus out of the field. Otherwise the next two presses would be ignored as typing,
  // whatever the view or `captureModeShortcutsEnabled` says.
  (document.activeElement as HTMLElement).blur();
  await rerender(shown({ view: 'recording' }));
  await userEvent.keyboard('d');
  await rerender(shown({ captureModeShortcutsEnabled: false }));
  await userEvent.keyboard('d');
  expect(onCaptureModeChange.mock.calls).toEqual([['window'], ['window']]);
});

test('a picker shows the known devices at once and the fresh ones later, and closes with a choice', async () => {
  // Replaced by the promise's `resolve` once the bar asks for the devices, so the test decides
  // when the fresh list arrives.
  let answer = (_devices: { id: string; label: string }[]) => {};
  const onSelectedMicIdChange = vi.fn();
  const onPickerOpenChange = vi.fn();
  await render(
    bar({
      selectedMicId: 'a',
      prefetchedMicDevices: [{ id: 'a', label: 'Desk' }],
      loadMicrophoneDevices: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
      microphoneMeterEnabled: false,
      onSelectedMicIdChange,
      onPickerOpenChange,
    }),
  );
  await button('Microphone').click();
  // The list is still pending here, so these rows can only come from the prefetched devices.
  expect(rows()).toEqual(['No Microphone', 'Desk']);
  answer([
    { id: 'a', label: 'Desk' },
    { id: 'b', label: '' },
  ]);
  // A device without a label is named by its position in the list: "b" comes second, hence
  // "Microphone 2".
  const second = page.getByRole('menuitemradio', { name: 'Microphone 2' });
  await expect.element(second).toBeVisible();

  // "Desk" is already selected, so pressing it neither reports a change nor closes the menu.
  await page.getByRole('menuitemradio', { name: 'Desk' }).click();
  await expect.element(menu).toBeVisible();
  await second.click();
  await expect.element(menu).not.toBeInTheDocument();
  expect(onSelectedMicIdChange.mock.calls).toEqual([['b']]);
  // The first `false` is reported before the picker has been opened. The poll allows for a last
  // report that comes after the menu has left the document.
  await expect.poll(() => onPickerOpenChange.mock.calls).toEqual([[false], [true], [false]]);
});

test('a picker whose devices can’t be listed still offers none, which is a choice although it is selected', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const onSelectedCameraIdChange = vi.fn();
  await render(bar({ loadCameraDevices: () => Promise.reject(new Error('busy')), onSelectedCameraIdChange }));
  await button('No camera').click();
  // Waits until the failed request has settled, as the rows and the log are checked without
  // waiting.
  await expect.element(menu).toHaveAttribute('aria-busy', 'false');
  expect(rows()).toEqual(['No Camera']);
  await page.getByRole('menuitemradio', { name: 'No Camera' }).click();
  // Unlike a selected device, the selected "No Camera" row reports its choice again, with null.
  // The menu stays open all the same.
  expect(onSelectedCameraIdChange.mock.calls).toEqual([[null]]);
  await expect.element(menu).toBeVisible();
  expect(log.mock.calls).toEqual([['Failed to load camera devices:', new Error('busy')]]);
  log.mockRestore();
});

test('one popover at a time: it slides to the next button, and closes by its button, a press outside, another window or Escape', async () => {
  const centreOf = (element: Element) => {
    const { left, width } = element.getBoundingClientRect();
    return left + width / 2;
  };
  await render(bar());
  const options = button('Options');
  await button('No camera').click();
  await options.click();
  await expect.element(page.getByRole('menu', { name: 'Options' })).toBeVisible();
  // Repeats the measurement while the popover slides. With 0 digits, the centres may differ by
  // less than half a pixel.
  await vi.waitFor(() => expect(centreOf(menu.element())).toBeCloseTo(centreOf(options.element()), 0));
  await options.click();
  await expect.element(menu).not.toBeInTheDocument();

  await options.click();
  // Presses outside count only 50 ms after the popover has opened, so an earlier one would leave
  // it open.
  await new Promise((resolve) => setTimeout(resolve, 60));
  await userEvent.click(document.body, { position: { x: 5, y: 5 } });
  await expect.element(menu).not.toBeInTheDocument();

  await options.click();
  // Needs no delay before it, because the listener for `blur` is added as soon as the popover is
  // requested.
  window.dispatchEvent(new Event('blur'));
  await expect.element(menu).not.toBeInTheDocument();

  options.element().focus();
  await userEvent.keyboard('{Enter}{ArrowUp}');
  await expect.element(page.getByRole('menuitem', { name: 'Account' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(menu).not.toBeInTheDocument();
  // Escape closes through `leave`, which focuses the popover's button first. The other ways of
  // closing leave the focus alone.
  await expect.element(options).toHaveFocus();
});

test('a change of the intent closes a device picker and begins the options anew', async () => {
  const { rerender } = await render(bar());
  await button('No camera').click();
  await rerender(bar({ intent: 'capture' }));
  // Checked without waiting, because a device picker is out of place with the intent "capture" and
  // closes in a layout effect, with no closing animation.
  expect(menu.query()).toBeNull();

  await button('Options').click();
  await page.getByRole('menuitem', { name: 'Show area grid' }).click();
  // The options may stay open when the intent changes, but not on the page for the area grid: the
  // rows must be back.
  await rerender(bar());
  await expect.element(page.getByRole('menuitem', { name: 'Frame rate' })).toBeVisible();
  await rerender(bar({ dissolving: true }));
  expect(menu.query()).toBeNull();
});

test('a setting offers what the displays have room for, and leads back to the options', async () => {
  // At a scale factor of 2, this display has 2560 × 1600 pixels. That is enough for 1440p (2560 ×
  // 1440) but not for 4K (3840 × 2160).
  const display = { id: 1, x: 0, y: 0, width: 1280, height: 800, internal: true, primary: true, label: '' };
  installFakePageBridge({ getDisplays: () => [{ ...display, scaleFactor: 2 }] });
  const onRecordingResolutionChange = vi.fn();
  await render(bar({ recordingResolution: '4k', onRecordingResolutionChange }));
  await button('Options').click();
  await page.getByRole('menuitem', { name: 'Resolution 4K' }).click();
  const choice = (name: string) => page.getByRole('menuitemradio', { name });
  await expect.element(choice('4K')).toBeDisabled();
  // 4K is the current setting, but a choice that is disabled must not look selected.
  await expect.element(choice('4K')).not.toBeChecked();
  await choice('1440p').click();
  expect(onRecordingResolutionChange.mock.calls).toEqual([['1440p']]);
  await expect.element(page.getByRole('menu', { name: 'Options' })).toBeVisible();
  // Removes the fake bridge, so that later tests don't find its displays.
  globalThis.pageBridge = undefined;
});

test('a crash report can be dismissed while the options stay open, until Escape', async () => {
  const onDismissCrashReport = vi.fn();
  const { rerender } = await render(
    bar({ crashReportAvailable: true, onOpenCrashReport: () => {}, onDismissCrashReport }),
  );
  await button('Options').click();
  await page.getByRole('menuitem', { name: 'Dismiss Crash Report' }).click();
  expect(onDismissCrashReport).toHaveBeenCalledOnce();
  // Removes the crash report's row together with the button just pressed. Escape must still work
  // afterwards, which is why the document listens to the keys and not the menu.
  await rerender(bar());
  await expect.element(menu).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(menu).not.toBeInTheDocument();
});

test('a second click on "More" does not pause, and each recording begins with few buttons', async () => {
  const onPause = vi.fn();
  const { rerender } = await render(bar({ view: 'recording', elapsedMs: 3_600_000, onPause }));
  // 3,600,000 ms are 60 minutes, and the timer goes on counting minutes instead of beginning an
  // hour.
  await expect.element(page.getByRole('timer')).toHaveTextContent('60:00');
  // Holds back the timer that enables "Pause", so the disabled state can be checked however slow
  // the browser is. Other clocks and animation frames keep running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Restores the real timers even if a check fails before the line that does so.
  onTestFinished(() => void vi.useRealTimers());
  await button('More controls').click();
  await expect.element(button('Pause')).toBeDisabled();
  vi.advanceTimersByTime(400);
  vi.useRealTimers();
  await button('Pause').click();
  expect(onPause).toHaveBeenCalledOnce();

  // Leaves the recording view and enters it again, as a new recording would. The expanded controls
  // must not carry over.
  await rerender(bar());
  await rerender(bar({ view: 'recording' }));
  await expect.element(button('More controls')).toHaveAttribute('aria-expanded', 'false');
});

test('the key that has paused a recording resumes it, once the recorder has paused', async () => {
  const recording = { view: 'recording', onPause: vi.fn(), onResume: vi.fn() } as const;
  const { rerender } = await render(bar(recording));
  await button('More controls').click();
  await expect.element(button('Pause')).toBeEnabled();
  button('Pause').element().focus();
  await userEvent.keyboard('{Enter}');
  // Stands for the time between the request to pause and the recorder's answer, in which the
  // button is disabled.
  await rerender(bar({ ...recording, canPause: false }));
  await expect.element(button('Pause')).toBeDisabled();
  // Waits two frames, because the browser only removes the focus from a disabled element with the next frame.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  await userEvent.keyboard('{Enter}');
  await rerender(bar({ ...recording, isPaused: true }));
  // Holds the key, which must not pause the recording again.
  await userEvent.keyboard('{Enter>3/}');
  // The first Enter pauses. The one on the disabled button and the three keydowns of the held key
  // together give a single resume.
  expect([recording.onPause.mock.calls.length, recording.onResume.mock.calls.length]).toEqual([1, 1]);
});

test('no tooltip covers the colours of the pen', async () => {
  const { rerender } = await render(bar({ view: 'recording', onDrawingColorChange: () => {} }));
  await button('More controls').click();
  await button('Draw').hover();
  // Makes sure that there was a tooltip at all, as its absence below would otherwise prove
  // nothing. The pointer stays on "Draw" from here on.
  await expect.element(page.getByRole('tooltip')).toBeVisible();
  await rerender(bar({ view: 'recording', onDrawingColorChange: () => {}, isDrawing: true }));
  await expect.element(button('Select drawing color #FFE600')).toBeVisible();
  expect(page.getByRole('tooltip').query()).toBeNull();
});

test('the measured microphone is the one that the system names, and it is let go before the recording starts', async () => {
  const context = new AudioContext();
  const streams: Record<string, MediaStream> = {};
  // Makes real streams from an oscillator, because the test reads the `readyState` of their
  // tracks. They are kept by device id, in the order of their first opening.
  const openStream = (deviceId: string) => {
    const destination = context.createMediaStreamDestination();
    const tone = new OscillatorNode(context);
    tone.connect(destination);
    tone.start();
    streams[deviceId] = destination.stream;
    return destination.stream;
  };
  // The ids of the page differ from those of the system, so "system-1" can only be found by its
  // name: "Desk Mic" has to match "Desk Mic (USB)". The other device comes first, so taking the
  // first one would fail.
  const devices = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([
    { kind: 'audioinput', deviceId: 'page-1', label: 'Other' },
    { kind: 'audioinput', deviceId: 'page-2', label: 'Desk Mic (USB)' },
  ] as MediaDeviceInfo[]);
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (constraints) => {
    const { deviceId } = constraints!.audio as MediaTrackConstraints;
    // A request without an exact device id is recorded as "default".
    return openStream((deviceId as ConstrainDOMStringParameters)?.exact?.toString() ?? 'default');
  });
  installFakePageBridge({ ensureMicrophoneAccess: () => true });
  let trackAtStart = '';
  await render(
    bar({
      selectedMicId: 'system-1',
      prefetchedMicDevices: [{ id: 'system-1', label: 'Desk Mic' }],
      onPrimaryAction: async () => {
        // Reads the state inside the callback, because a track that is stopped only later would
        // also have ended by the time of the check.
        trackAtStart = streams['page-2']!.getTracks()[0]!.readyState;
      },
    }),
  );
  // The default microphone is opened first and the named one after it. The next check demands that
  // the default one has been let go by then.
  await vi.waitFor(() => expect(Object.keys(streams)).toEqual(['default', 'page-2']));
  expect(streams.default!.getTracks()[0]!.readyState).toBe('ended');
  await button('Record').click();
  expect(trackAtStart).toBe('ended');
  devices.mockRestore();
  open.mockRestore();
  globalThis.pageBridge = undefined;
  await context.close();
});
