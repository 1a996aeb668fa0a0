import { useSyncExternalStore } from 'react';

export interface ReadableStore<State> {
  getState(): State;
  subscribe(listener: () => void): () => void;
}

export interface Store<State> extends ReadableStore<State> {
  setState(state: State): void;
  /** Changes some fields. Listeners are called only if a value differs. */
  update(changes: Partial<State>): void;
}

/**
 * Creates state outside of React. Functions read the present values, and components render only when the part that they
 * select changes.
 */
export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();

  function setState(next: State): void {
    if (next === state) return;
    state = next;
    for (const listener of [...listeners]) listener();
  }

  return {
    getState: () => state,
    setState,
    update(changes) {
      const isNew = Object.entries(changes).some(([field, value]) => !Object.is(state[field as keyof State], value));
      if (isNew) setState({ ...state, ...changes });
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** Returns a part of a store's state. `select` must return a primitive value or an existing object, never a new one. */
export const useStore = <State, Part>(store: ReadableStore<State>, select: (state: State) => Part): Part =>
  useSyncExternalStore(store.subscribe, () => select(store.getState()));
