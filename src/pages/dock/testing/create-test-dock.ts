import type { DockState } from '../dock-state';
import { createDock } from '../dock-store';

/** Creates a dock with the given state, without a page. */
export function createTestDock(state: Partial<DockState> = {}) {
  const dock = createDock();
  dock.update(state);
  return dock;
}
