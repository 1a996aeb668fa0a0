/*
 * Runs the whole preview page in a browser against a fake page bridge and checks which bridge
 * calls the pointer and the buttons cause. Tests mount the page through `openCard`, which also
 * pushes the first payload, and then read the recorded calls from `main`. An inline picture stands
 * in for the thumbnail, because nothing serves the page's own image protocol here. Exit animations
 * and drag distances are those of the page, so the tests poll or wait in real time.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { CapturePreviewPayload } from '#contracts/capture/screenshot';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { createPointer } from '#ui-kit/testing/pointer.ts';
import { CapturePreview } from './capture-preview';
import { serveThumbnails } from './testing/serve-thumbnails';

const PICTURE = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="444" height="304"/>';
/** Options for fast mouse movements. */
const swiftly = { steps: 4, durationMs: 20 };
const card = { path: '/tmp/Screenshot.png', token: 7, timestamp: null, position: 'right' } as const;

/**
 * Assigned anew before each test. A test may call it early, since disconnecting the observer a
 * second time in `afterEach` does nothing.
 */
let stopServing: () => void;
beforeEach(() => {
  stopServing = serveThumbnails(PICTURE);
});
afterEach(() => stopServing());

/**
 * Installs the bridge before rendering, because the page subscribes in its first effect, and
 * pushes the payload only afterwards, when there is a subscriber. `payload` replaces single fields
 * of `card`, such as the side of the screen.
 */
async function openCard(payload: Partial<CapturePreviewPayload> = {}) {
  const main = installFakePageBridge({
    isWindowShown: () => true,
    capturePreviewExtend: () => {},
    capturePreviewRelease: () => {},
    capturePreviewClose: () => {},
    capturePreviewCopy: () => ({ ok: true }),
    capturePreviewEdit: () => ({ ok: true }),
    capturePreviewDelete: () => ({ ok: true }),
  });
  const screen = await render(<CapturePreview />);
  main.push('capture-preview:show', { ...card, ...payload });
  const element = screen.getByRole('article');
  await expect.element(element).toBeVisible();
  return { main, screen, element: element.element() as HTMLElement, pointer: createPointer() };
}

test('the card reports its picture, holds the time while the pointer rests on it, and gives way to a newer one', async () => {
  const { main, screen, element, pointer } = await openCard();
  expect(main.callsOf('capturePreviewRendererReady')).toHaveLength(1);
  // The outer array has one entry per call and the inner one holds that call's arguments, so this
  // also proves that there was a single call.
  await expect.poll(() => main.callsOf('capturePreviewReady')).toEqual([[{ token: 7 }]]);

  await pointer.moveTo(element, swiftly);
  // However many events the movement fires on the card, just the first one extends the time.
  expect(main.callsOf('capturePreviewExtend')).toEqual([[{ token: 7 }]]);
  await pointer.moveTo({ x: 0, y: 0 }, swiftly);
  await expect.poll(() => main.callsOf('capturePreviewRelease')).toEqual([[{ token: 7 }]]);

  // A new token remounts the card, so its picture loads again and is reported under the new token.
  main.push('capture-preview:show', { ...card, token: 8 });
  await expect.poll(() => main.callsOf('capturePreviewReady').at(-1)).toEqual([{ token: 8 }]);
  main.push('capture-preview:reset');
  await expect.element(screen.getByRole('article')).not.toBeInTheDocument();
});

test('a picture that doesn’t come is asked for four times', async () => {
  // With the observer gone before the card mounts, the thumbnail keeps its original address, which
  // fails to load.
  stopServing();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const attempts: string[] = [];
  const keep = ({ target }: Event) => attempts.push(new URL((target as HTMLImageElement).src).search);
  // Error events of images don't bubble, so a listener on the window sees them only in the capture
  // phase.
  addEventListener('error', keep, { capture: true });
  onTestFinished(() => removeEventListener('error', keep, { capture: true }));
  const { main, screen } = await openCard();
  // The message comes after the last attempt, at least 620 ms (80 + 180 + 360) after the first
  // failure, so the list of attempts is complete by then.
  await expect.poll(() => logged.mock.calls.length).toBe(1);
  expect(attempts).toEqual([0, 1, 2, 3].map((attempt) => `?token=7&attempt=${attempt}`));
  expect(main.callsOf('capturePreviewReady')).toEqual([]);
  await expect.element(screen.getByText('Edit')).toBeInTheDocument();
});

test.each([
  ['Close', 'capturePreviewClose'],
  ['Edit', 'capturePreviewEdit'],
  ['Delete', 'capturePreviewDelete'],
] as const)('"%s" does so once the card has gone', async (name, member) => {
  const { main, screen } = await openCard();
  const start = performance.now();
  await screen.getByRole('button', { name }).click();
  // Arrives while the exit is already running. The first exit wins, so this must not add a close
  // to an edit or a deletion.
  main.push('capture-preview:will-close');
  await expect.poll(() => main.callsOf(member)).toEqual([[{ token: 7 }]]);
  // These exits last 300 ms before the bridge is called. The clock starts before the click, so the
  // measured time includes the whole exit.
  expect(performance.now() - start).toBeGreaterThan(300);
  const ends = [...main.callsOf('capturePreviewClose'), ...main.callsOf('capturePreviewDelete')];
  // Editing ends the card without a close or a deletion; the other two buttons cause exactly one
  // of them.
  expect(ends).toHaveLength(member === 'capturePreviewEdit' ? 0 : 1);
});

test('a card that is being deleted copies no more', async () => {
  const { main, screen, pointer } = await openCard();
  await pointer.moveTo(screen.getByText('Copy', { exact: true }).element(), swiftly);
  // Clicks through the DOM, so that the real pointer stays over Copy and can press there during
  // the exit.
  (screen.getByRole('button', { name: 'Delete' }).element() as HTMLElement).click();
  await pointer.press();
  await pointer.release();
  await expect.poll(() => main.callsOf('capturePreviewDelete')).toHaveLength(1);
  expect(main.callsOf('capturePreviewCopy')).toEqual([]);
});

test('a refused copy can be tried again, and a good one is told', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { main, screen } = await openCard();
  // Replaces the answer after mounting; the second attempt below gets a good one in the same way.
  main.answers.capturePreviewCopy = () => ({ ok: false, error: 'The file is gone.' });
  await screen.getByText('Copy', { exact: true }).click();
  await expect.element(screen.getByText('Couldn’t copy')).toBeVisible();
  expect(logged).toHaveBeenCalledWith('[capture-preview] copy failed:', 'The file is gone.');

  main.answers.capturePreviewCopy = () => ({ ok: true });
  await screen.getByText('Couldn’t copy').click();
  await expect.element(screen.getByRole('status')).toHaveTextContent('Copied');
  expect(main.callsOf('capturePreviewCopy')).toEqual([
    [{ path: card.path, token: 7 }],
    [{ path: card.path, token: 7 }],
  ]);
  // The refused attempt isn't tracked, so two copy calls leave one event.
  expect(main.callsOf('trackEvent')).toEqual([['capture_copied', { source: 'preview_card' }]]);
  await expect.poll(() => main.callsOf('capturePreviewClose')).toHaveLength(1);
});

// The offset is the outward distance less a dead zone of 12 pixels, so 12 gives 0 and 80 gives 68.
// Dismissal needs more than 80 pixels: 80 stays and 81 goes. On the left the sign is turned round,
// so a movement of -81 counts as 81 outward.
test.each([
  { position: 'right', by: { x: 12, y: 0 }, offset: 0, isDismissed: false },
  { position: 'right', by: { x: 80, y: 30 }, offset: 68, isDismissed: false },
  { position: 'right', by: { x: 81, y: 0 }, offset: 69, isDismissed: true },
  { position: 'left', by: { x: -81, y: 0 }, offset: -69, isDismissed: true },
] as const)('pulled by $by.x to its side of the screen, the card is dismissed: $isDismissed', async (sweep) => {
  const { main, element, pointer } = await openCard({ position: sweep.position });
  await pointer.moveTo({ x: 200, y: 100 }, swiftly);
  await pointer.press();
  await pointer.moveTo({ x: 200 + sweep.by.x, y: 100 + sweep.by.y }, swiftly);
  // `m41` is the horizontal translation in the computed matrix.
  await expect.poll(() => new DOMMatrix(getComputedStyle(element).transform).m41).toBeCloseTo(sweep.offset);
  await pointer.release();
  // Outlasts the exit of 300 ms, so that a close which must not happen would have been recorded by
  // now.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(main.callsOf('capturePreviewClose')).toHaveLength(sweep.isDismissed ? 1 : 0);
  expect(main.callsOf('capturePreviewStartDrag')).toEqual([]);
});

test('pulled any other way, the screenshot goes along to another application', async () => {
  const { main, element, pointer } = await openCard();
  await pointer.moveTo({ x: 200, y: 100 }, swiftly);
  await pointer.press();
  // For a card on the right, this is -20 pixels outward against 10 of rise. Outward movement is
  // smaller, so the drag takes the file once it is more than 8 pixels long.
  await pointer.moveTo({ x: 180, y: 90 }, swiftly);
  expect(main.callsOf('capturePreviewStartDrag')).toEqual([[{ token: 7 }]]);
  await pointer.moveTo({ x: 0, y: 0 }, swiftly);
  await pointer.release();
  // Leaving the card during a file drag must not let its time run on.
  expect(main.callsOf('capturePreviewRelease')).toEqual([]);

  // The first event without a pressed button ends the file drag and counts as a new arrival, which
  // extends the time once more.
  const heldBefore = main.callsOf('capturePreviewExtend').length;
  await pointer.moveTo(element, swiftly);
  await expect.poll(() => main.callsOf('capturePreviewExtend')).toHaveLength(heldBefore + 1);
  await pointer.moveTo({ x: 0, y: 0 }, swiftly);
  await expect.poll(() => main.callsOf('capturePreviewRelease')).toHaveLength(1);
});
