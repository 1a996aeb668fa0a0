import { getOwn } from '#contracts/base/get-own';
import { createStore } from '#page-services/store';

/** Which tracks and segments of the layers list are folded, by track name or segment id. */
export function createFolds() {
  const store = createStore<Partial<Record<string, boolean>>>({ audio: true, camera: true });
  return { store, toggle: (key: string) => store.update({ [key]: !getOwn(store.getState(), key) }) };
}

export type Folds = ReturnType<typeof createFolds>;
