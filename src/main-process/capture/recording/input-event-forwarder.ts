import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { isMac } from '../../platform';
import { hasHelper, spawnHelper } from '../../programs/helper-programs';
import { endHelper } from '../desktop/end-helper';

/** A mouse action at the cursor's present position. */
export type InputCommand = { type: 'click' } | { type: 'scroll'; deltaX: number; deltaY: number };

let helper: ChildProcessWithoutNullStreams | null = null;

/** Starts the helper process that triggers clicks and scrolls, if necessary. Returns whether it is running. */
function startInputEventForwarder(): boolean {
  if (helper) return true;
  if (!isMac() || !hasHelper('lumarek-input-event-helper')) return false;
  const program = spawnHelper('lumarek-input-event-helper', [], 'input-event-helper');
  program.stdout.resume();
  program.once('close', () => {
    if (helper === program) helper = null;
  });
  helper = program;
  return true;
}

/** Makes a native helper trigger a click or a scroll. Returns whether the command was sent. */
export function forwardInputEvent(command: InputCommand): boolean {
  if (!startInputEventForwarder() || !helper?.stdin.writable) return false;
  helper.stdin.write(`${JSON.stringify(command)}\n`);
  return true;
}

export function stopInputEventForwarder(): void {
  if (helper) endHelper(helper, JSON.stringify({ type: 'stop' }));
  helper = null;
}
