import { useSyncExternalStore } from 'react';
import { createDockFields, type DockFields } from './dock-fields';
import { type DockState, initialDockState } from './dock-state';

type Cleanup = () => void;

/** State and functions of the dock, passed to all actions. */
export interface Dock {
  readonly state: Readonly<DockState>;
  /** Changes several fields at once, with a single notification. */
  update(changes: Partial<DockState>): void;
  subscribe(listener: () => void): Cleanup;
  /**
   * Calls `react` with the chosen values now and after each change. Several updates in a row cause one call. `react`
   * may return a clean-up function. Returns a function that stops watching.
   */
  watch<Values extends unknown[] | []>(
    choose: (state: Readonly<DockState>) => Values,
    // biome-ignore lint/suspicious/noConfusingVoidType: a reaction without an end returns nothing
    react: (...values: NoInfer<Values>) => Cleanup | void,
  ): Cleanup;
  readonly fields: DockFields;
}

export function createDock(): Dock {
  let state: DockState = initialDockState;
  const listeners = new Set<() => void>();

  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };

  return {
    get state() {
      return state;
    },
    update(changes) {
      const next = { ...state, ...changes };
      if (Object.keys(changes).every((key) => Object.is(next[key as keyof DockState], state[key as keyof DockState]))) {
        return;
      }
      state = next;
      for (const listener of listeners) listener();
    },
    subscribe,
    watch(choose, react) {
      let values = choose(state);
      let cleanUp = react(...values);
      let isStopped = false;
      const check = () => {
        const next = choose(state);
        if (isStopped || next.every((value, index) => Object.is(value, values[index]))) return;
        values = next;
        cleanUp?.();
        cleanUp = react(...values);
      };
      const unsubscribe = subscribe(() => queueMicrotask(check));
      return () => {
        isStopped = true;
        unsubscribe();
        cleanUp?.();
      };
    },
    fields: createDockFields(),
  };
}

/** Returns the dock's state, and renders the component again when it changes. */
export const useDockState = (dock: Dock): Readonly<DockState> => useSyncExternalStore(dock.subscribe, () => dock.state);
