import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { isMac } from '../../platform';
import { hasHelper, spawnHelper } from '../../programs/helper-programs';
import { endHelper } from '../desktop/end-helper';

/** Acts where the cursor is. */
export type InputCommand = { type: 'click' } | { type: 'scroll'; deltaX: number; deltaY: number };

let helper: ChildProcessWithoutNullStreams | null = null;

/** True when a helper runs afterwards. */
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

/** Gives the system a click or a scroll. True when the helper was told; it stays for the next one. */
export function forwardInputEvent(command: InputCommand): boolean {
  if (!startInputEventForwarder() || !helper?.stdin.writable) return false;
  helper.stdin.write(`${JSON.stringify(command)}\n`);
  return true;
}

export function stopInputEventForwarder(): void {
  if (helper) endHelper(helper, JSON.stringify({ type: 'stop' }));
  helper = null;
}
