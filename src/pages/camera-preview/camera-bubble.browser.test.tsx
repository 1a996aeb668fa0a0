/*
 * Tests that the camera bubble follows the selected camera and turns off the ones it no longer
 * shows. `getUserMedia` is replaced by a lookup in `cameras`, where each test decides how and when
 * a camera opens. The choice is pushed through a fake bridge, and the state of the video tracks
 * tells whether a camera is on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { CameraBubble } from './camera-bubble';

/** Result of opening each camera, by device ID. */
let cameras: Record<string, Promise<MediaStream>>;

/**
 * Makes a real `MediaStream` without a camera, so that its track can be stopped and its
 * `readyState` read.
 */
function openTestStream(): MediaStream {
  const canvas = document.createElement('canvas');
  canvas.getContext('2d')!.fillRect(0, 0, canvas.width, canvas.height);
  return canvas.captureStream(30);
}

const isOn = async (id: string) => (await cameras[id])!.getVideoTracks()[0]!.readyState === 'live';

beforeEach(() => {
  // Reads the exact device ID from the constraints. A request in another form would fail here.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(
    async (constraints) => cameras[(constraints!.video as { deviceId: { exact: string } }).deviceId.exact]!,
  );
});

async function openBubble() {
  const main = installFakePageBridge();
  const screen = await render(<CameraBubble />);
  const bubble = screen.getByLabelText('Camera preview').element() as HTMLVideoElement;
  return { bubble, choose: (id: string | null) => main.push('camera-preview-device', id) };
}

test('the chosen camera shows, gives way to the next one, and goes off with the bubble', async () => {
  cameras = { desk: Promise.resolve(openTestStream()), phone: Promise.resolve(openTestStream()) };
  const { bubble, choose } = await openBubble();
  expect(getComputedStyle(bubble).opacity).toBe('0');
  choose('desk');
  await expect.poll(() => getComputedStyle(bubble).opacity).toBe('1');

  choose('phone');
  // Checked without waiting: the old picture must go as soon as the choice changes, before the
  // next camera has opened.
  expect(bubble.srcObject).toBeNull();
  await expect.poll(async () => bubble.srcObject === (await cameras.phone)).toBe(true);
  expect(await isOn('desk')).toBe(false);

  choose(null);
  await expect.poll(() => getComputedStyle(bubble).opacity).toBe('0');
  expect(await isOn('phone')).toBe(false);
});

test('a camera that opens after it was given up goes off again', async () => {
  // Replaced by the resolver of the promise below, so that the camera opens when the test says so.
  let open = (_stream: MediaStream) => {};
  cameras = {
    slow: new Promise((resolve) => {
      open = resolve;
    }),
  };
  const { bubble, choose } = await openBubble();
  choose('slow');
  // Gives the camera up while it is still opening. The stream that arrives afterwards must be
  // stopped and not shown, or the camera would stay on unseen.
  choose(null);
  open(openTestStream());
  await expect.poll(() => isOn('slow')).toBe(false);
  expect(bubble.srcObject).toBeNull();
});

test('after a camera that can’t be opened, the next choice works', async () => {
  // Keeps the expected error out of the test output and records it for the check below.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const refusal = new Error('In use elsewhere.');
  cameras = { busy: Promise.reject(refusal), desk: Promise.resolve(openTestStream()) };
  const { bubble, choose } = await openBubble();
  choose('busy');
  await expect.poll(() => logged.mock.calls).toEqual([['[camera-preview] Failed to open camera:', refusal]]);
  choose('desk');
  await expect.poll(() => getComputedStyle(bubble).opacity).toBe('1');
});
