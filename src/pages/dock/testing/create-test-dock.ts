import type { DockRecording } from '../dock-recording';
import type { DockState } from '../dock-state';
import { createDock } from '../dock-store';

/**
 * A dock in the given state, without a page. What it asks of recordings goes to the given functions; anything else it
 * asks of them fails the test.
 */
export function createTestDock(state: Partial<DockState> = {}, recording: Partial<DockRecording> = {}) {
  const answers = new Proxy(recording, {
    get(operations, name) {
      const operation = operations[name as keyof DockRecording];
      if (!operation) throw new Error(`The test doesn't expect "${String(name)}".`);
      return operation;
    },
  });
  const dock = createDock(() => answers as DockRecording);
  dock.update(state);
  return dock;
}
