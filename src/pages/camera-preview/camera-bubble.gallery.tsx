/*
 * Defines a gallery picture of the camera bubble with a drawn person in place of a real camera.
 * The picture replaces `getUserMedia`, renders the bubble and then pushes a device ID over the
 * fake bridge, which makes the bubble open the simulated stream.
 */
import { useEffect } from 'react';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { onDesk } from '#ui-kit/gallery/desk.tsx';
import type { Pictures } from '#ui-kit/gallery/picture.ts';
import { CameraBubble } from './camera-bubble';

/** Returns the stream of a simulated camera: a person in front of a wall, slightly off-centre. */
function openCamera(): MediaStream {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [640, 480];
  const context = canvas.getContext('2d')!;
  // Opens the stream before drawing, because it only contains later changes of the canvas.
  const stream = canvas.captureStream();
  const fill = (color: string, path: Path2D) => {
    context.fillStyle = color;
    context.fill(path);
  };
  const shape = (draw: (path: Path2D) => void) => {
    const path = new Path2D();
    draw(path);
    return path;
  };
  // The shapes are painted from back to front, and each covers part of the earlier ones, so their
  // order matters.
  fill(
    '#d9c9b4',
    shape((path) => path.rect(0, 0, 640, 480)),
  );
  fill(
    '#b7a58c',
    shape((path) => path.rect(430, 60, 120, 160)),
  );
  fill(
    '#31507a',
    shape((path) => path.ellipse(290, 520, 210, 180, 0, 0, 2 * Math.PI)),
  );
  fill(
    '#5a3a26',
    shape((path) => path.ellipse(290, 205, 112, 128, 0, 0, 2 * Math.PI)),
  );
  // The face leaves a rim of the darker ellipse behind it. That one begins at 205 - 128 = 77, the
  // face at 235 - 108 = 127, so 50 pixels remain visible above the forehead.
  fill(
    '#e3ab86',
    shape((path) => path.ellipse(290, 235, 88, 108, 0, 0, 2 * Math.PI)),
  );
  return stream;
}

/**
 * Runs the action once after mounting. Placed after the bubble, its effect runs after that of the
 * bubble, which has subscribed by then. A choice pushed earlier would be missed.
 */
function AfterMount({ action }: { action: () => void }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is enough
  useEffect(action, []);
  return null;
}

export default {
  bubble: {
    width: 250,
    height: 250,
    waitMs: 400,
    show: () => {
      const main = installFakePageBridge();
      navigator.mediaDevices.getUserMedia = async () => openCamera();
      return onDesk(
        <>
          <CameraBubble />
          <AfterMount action={() => main.push('camera-preview-device', 'camera')} />
        </>,
      );
    },
  },
} satisfies Pictures;
