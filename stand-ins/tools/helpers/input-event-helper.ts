/*
 * Turns lines of JSON on standard input into pointer events on the desktop. Each call is awaited
 * before the next line is handled, so events keep the order of the lines, until `stop` or the end
 * of input.
 */
import { createInterface } from 'node:readline';
import { connectDesktop } from '../connect-desktop';
import { runCommand } from '../run-program';
import { readSystemState } from '../system-state';

interface InputCommand {
  type: 'click' | 'scroll' | 'stop';
  deltaX?: number;
  deltaY?: number;
}

/** Sends each event to whatever takes the mouse at the pointer's present position. */
await runCommand(async () => {
  const desktop = await connectDesktop(readSystemState());
  for await (const line of createInterface({ input: process.stdin })) {
    const { type, deltaX = 0, deltaY = 0 }: InputCommand = JSON.parse(line);
    // Taken once per line, so a click's press and release land on the same point.
    const { pointer } = desktop.state();
    if (type === 'stop') break;
    if (type === 'scroll') await desktop.call('sendPointer', { ...pointer, type: 'wheel', deltaX, deltaY });
    if (type === 'click') {
      await desktop.call('sendPointer', { ...pointer, type: 'down', buttons: 1, clickCount: 1 });
      await desktop.call('sendPointer', { ...pointer, type: 'up', buttons: 0, clickCount: 1 });
    }
  }
  process.exit();
});
