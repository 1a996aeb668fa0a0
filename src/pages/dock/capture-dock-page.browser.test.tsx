/*
 * Renders the whole dock page in a real browser and checks what depends on layout, focus and
 * genuine input. A fake bridge stands in for the main process and records the calls it gets, while
 * the tests change the dock's state directly and then look at the page, the state or those calls.
 * Rendering and focus follow a change with a delay, so most expectations are polled. Each test
 * installs its bridge before it creates and renders a dock.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DisplayInfo } from '#contracts/capture/screen-sources';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { CaptureDockPage } from './capture-dock-page';
import type { DockState } from './dock-state';
import { createTestDock } from './testing/create-test-dock';

const display: DisplayInfo = {
  ...{ id: 1, x: 0, y: 0, width: 1600, height: 1000, scaleFactor: 1 },
  ...{ internal: true, primary: true, label: 'Built-in Display' },
};

test('the main process knows where the bar, its colours and the banner are, and hears of changes alone', async () => {
  // Fixes the page's height at 625 pixels, on which the positions below are based.
  await page.viewport(888, 625);
  const main = installFakePageBridge({
    getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }),
    getDisplays: () => [],
  });
  const dock = createTestDock({ view: 'recording', instant: true });
  await render(<CaptureDockPage dock={dock} />);
  const reported = () => main.callsOf('reportDockContentBounds').map(([bounds]) => bounds);
  // Bounds are reported as fractions of the page, so a top of 0.904 becomes 565 pixels, which is
  // 60 above the lower edge.
  const lastTop = () => Math.round(reported().at(-1)!.top * 625);
  await vi.waitFor(() => expect(lastTop()).toBe(565));

  // The colours lie above the bar, so the reported top has to move up, to a smaller number.
  dock.update({ isDrawing: true });
  await vi.waitFor(() => expect(lastTop()).toBeLessThan(540));
  dock.update({ isDrawing: false, view: 'controls', updateBanner: 'updated' });
  // Allows a rounding error, since the page reports its position with limited precision.
  await vi.waitFor(() => expect(reported().at(-1)!.top).toBeCloseTo((625 - 64 - 44) / 625, 4));
  // A top of 517 / 625 and a height of 108 / 625 add up to 1, so the area reaches the lower edge
  // of the page. It is also centred horizontally.
  const { left, width, height } = reported().at(-1)!;
  expect(left + width / 2).toBeCloseTo(0.5);
  expect(height).toBeCloseTo(108 / 625);

  // Neither of these options changes the size of the bar, so no further report may follow.
  const count = reported().length;
  dock.update({ fps: 30, countInSeconds: 5 });
  // A report that must not come can't be polled for, so this gives it 100 ms to turn up.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(reported()).toHaveLength(count);
});

test('"See changes" opens the notes once and takes the notice away', async () => {
  const main = installFakePageBridge({
    getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }),
    openExternalLink: () => {},
  });
  const dock = createTestDock({ view: 'controls', updateBanner: 'updated' });
  await render(<CaptureDockPage dock={dock} />);
  // The first click makes the notice inert while it leaves, and the second must not get through.
  await page.getByRole('button', { name: 'See changes' }).dblClick();
  // The state is cleared only after the closing animation, by the notice's own timer.
  await vi.waitFor(() => expect(dock.state.updateBanner).toBeNull());
  expect(main.callsOf('openExternalLink')).toHaveLength(1);
});

test('a second click on the bin spares the work that is offered next', async () => {
  // Uses `dock`, which is declared further down, so it may only be called after that line.
  const offer = (sessionId: string) =>
    dock.update({
      recoverySummary: {
        sessionId,
        kind: 'recording',
        title: '',
        crashedAtIso: '',
        expiresAtIso: '',
        isWaiting: false,
      },
    });
  const main = installFakePageBridge({
    getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }),
    // Offers the next session while the first is still being discarded. The bin therefore stays in
    // the same place but now belongs to other work.
    discardEditorRecovery: () => {
      offer('second');
      return true;
    },
  });
  const dock = createTestDock({ view: 'controls', instant: true });
  offer('first');
  await render(<CaptureDockPage dock={dock} />);
  const bin = page.getByTitle('Discard Recovery');
  // Two presses in quick succession: the first discards "first", and the second meets the banner
  // of "second".
  await bin.click({ clickCount: 2, delay: 50 });
  await expect.poll(() => dock.state.recoverySummary?.sessionId).toBe('second');
  expect(main.callsOf('discardEditorRecovery')).toEqual([['first']]);
  // A later, separate click does discard the second session, so the bin is blocked only for a
  // while.
  await bin.click();
  await expect.poll(() => main.callsOf('discardEditorRecovery')).toEqual([['first'], ['second']]);
});

test('a menu of the bar lies over the notice', async () => {
  installFakePageBridge({ getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }) });
  // Makes every attempt to open a camera fail, so the test doesn't depend on the machine's
  // devices. The warning that may follow is silenced.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('no camera'));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  // A camera is selected from the start, so that null at the end can only come from the menu.
  const dock = createTestDock({ view: 'controls', updateBanner: 'restart-required', selectedCameraId: 'desk' });
  await render(<CaptureDockPage dock={dock} />);
  await page.getByRole('button', { name: 'Camera', exact: true }).click();
  // If the notice covered this item, the click wouldn't reach it and "desk" would remain selected.
  await page.getByRole('menuitemradio', { name: 'No Camera' }).click();
  expect(dock.state.selectedCameraId).toBeNull();
});

test('a dock that opens has the keyboard on its main button, whatever was pressed last', async () => {
  installFakePageBridge({
    getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }),
    // Does what the dock needs to count as closed. `dock` is declared below, but this runs only
    // after the click on "Close".
    minimizeDock: () => dock.update({ dockOnScreen: false }),
    hideWindowSelect: () => {},
    getDisplays: () => [],
  });
  const dock = createTestDock({ view: 'controls', intent: 'record' });
  await render(<CaptureDockPage dock={dock} />);
  // Moves the last press to a button other than the main one, which must not keep the focus on
  // reopening.
  await page.getByRole('button', { name: 'Close' }).click();
  await vi.waitFor(() => expect(dock.state).toMatchObject({ dockOnScreen: false, view: 'picker' }));
  // Reopens with the other intent, so the main button is now labelled "Capture" and no longer
  // "Record".
  dock.update({ dockOnScreen: true, view: 'controls', intent: 'capture' });
  await expect.element(page.getByRole('button', { name: 'Capture' })).toHaveFocus();
});

test('a recording can be stopped while a message about it is shown', async () => {
  installFakePageBridge({ getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }) });
  const recordingNotice = { title: 'Recording without the camera', message: 'The camera was disconnected.' };
  const dock = createTestDock({ view: 'recording', dockState: 'recording', recordingNotice });
  await render(<CaptureDockPage dock={dock} />);
  await expect.element(page.getByRole('alert')).toHaveTextContent('The camera was disconnected.');
  // Stopping comes before dismissing on purpose: the alert must neither cover the bar nor block
  // it.
  await page.getByRole('button', { name: 'Stop recording' }).click();
  await page.getByRole('button', { name: 'Dismiss' }).click();
  expect(dock.state.recordingNotice).toBeNull();
});

// Both kinds of message have to behave alike, so the name of the state field is the parameter.
test.each<keyof DockState>(['failure', 'recordingNotice'])(
  'a sentence that somebody is typing does not close a message unread: %s',
  async (message) => {
    installFakePageBridge({ getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }) });
    const dock = createTestDock({ view: 'controls' });
    await render(<CaptureDockPage dock={dock} />);
    // Set after rendering, so the message appears while the page is already in use, as it would
    // during typing.
    dock.update({ [message]: { title: 'The recording has ended', message: 'The disk is full.' } });
    // The focus goes to the text and not to a button, which is why Space and Enter have nothing to
    // press.
    await expect.element(page.getByText('The disk is full.')).toHaveFocus();
    // Contains two spaces and an Enter, each of which would press a focused button.
    await userEvent.keyboard('so {Enter}we ');
    expect(dock.state[message]).not.toBeNull();
    // Tab moves on to the button and Space presses it, so the message can still be closed by keys.
    await userEvent.keyboard('{Tab} ');
    expect(dock.state[message]).toBeNull();
  },
);

test('a recording is stopped by keys, and never by the next key alone', async () => {
  installFakePageBridge({ getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }) });
  const dock = createTestDock({ view: 'controls' });
  await render(<CaptureDockPage dock={dock} />);
  await expect.element(page.getByRole('button', { name: 'Record' })).toHaveFocus();
  // The bar for the recording is shown but still pending, and was reached by keyboard.
  dock.update({ view: 'recording', pendingRecordingBar: true, barHasKeyboardFocus: true });
  dock.update({ dockState: 'recording', pendingRecordingBar: false });
  // The focus lands beside "Stop recording", so another Enter or Space can't end the recording
  // that has just begun.
  await expect.element(page.getByRole('button', { name: 'More controls' })).toHaveFocus();
  // A single Tab is enough to reach the stop button.
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Stop recording' })).toHaveFocus();
});

// The last column is whether the picker should take the keyboard. A call of `click()` on the
// element comes without pointer events, as with VoiceOver, and so counts as keyboard use.
test.each<[string, DockState['captureMode'], (button: HTMLElement) => unknown, boolean]>([
  ['the mouse', 'full-screen', (button) => userEvent.click(button), false],
  ['the mouse', 'window', (button) => userEvent.click(button), false],
  ['keys', 'full-screen', () => userEvent.keyboard('{Enter}'), true],
  ['keys', 'window', () => userEvent.keyboard('{Enter}'), true],
  ['VoiceOver', 'full-screen', (button) => button.click(), true],
])('"Capture" pressed with %s opens the picker of the target "%s" for the same', async (...row) => {
  const [, captureMode, press, takesKeyboard] = row;
  const done = () => {};
  const main = installFakePageBridge({
    getGlobalShortcutStatus: () => ({ style: 'option', blocked: [] }),
    // Two displays that differ only in their id.
    getDisplays: () => [1, 2].map((id) => ({ ...display, id })),
    ...{ minimizeDock: done, closeAreaOverlay: done, hideWindowSelect: done, hideDisplaySelect: done },
    ...{ openDisplaySelect: done, openWindowSelect: done },
  });
  await render(<CaptureDockPage dock={createTestDock({ view: 'controls', intent: 'capture', captureMode })} />);
  const button = page.getByRole('button', { name: 'Capture' });
  // The rows with keys send Enter to whatever has the focus, so the button must have it first.
  await expect.element(button).toHaveFocus();
  await press(button.element() as HTMLElement);
  // The two modes in the table open different pickers, and each is called through its own bridge
  // member.
  const member = captureMode === 'window' ? 'openWindowSelect' : 'openDisplaySelect';
  // Requires exactly one call with one argument, but compares only `takesKeyboard` within it.
  await expect.poll(() => main.callsOf(member)).toMatchObject([[{ takesKeyboard }]]);
});
