import { getOwn } from '#contracts/base/get-own';
import { createStore } from '#page-services/store';

/** Stores which tracks and segments are collapsed in the layers list, by track name or segment id. */
export function createFolds() {
  const store = createStore<Partial<Record<string, boolean>>>({ audio: true, camera: true });
  return { store, toggle: (key: string) => store.update({ [key]: !getOwn(store.getState(), key) }) };
}

export type Folds = ReturnType<typeof createFolds>;
