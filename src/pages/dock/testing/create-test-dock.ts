import type { DockRecording } from '../dock-recording';
import type { DockState } from '../dock-state';
import { createDock } from '../dock-store';

/**
 * A dock in the given state, without a page. What it asks of recordings goes to the given functions; anything else it
 * asks of them fails the test.
 */
export function createTestDock(state: Partial<DockState> = {}, recording: Partial<DockRecording> = {}) {
  const refuse = (name: string | symbol) => () => {
    throw new Error(`The test doesn't expect "${String(name)}".`);
  };
  const answers = new Proxy(recording, {
    get: (operations, name) => operations[name as keyof DockRecording] ?? refuse(name),
  });
  const dock = createDock(() => answers as DockRecording);
  dock.update(state);
  return dock;
}
