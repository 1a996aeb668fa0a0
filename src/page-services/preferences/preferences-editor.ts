import type { AppPreferences } from '#contracts/application/preferences';
import { offeredBridge } from '../page-bridge';
import { DEFAULT_APP_PREFERENCES } from './preferences-store';

export type PreferencesEditor = ReturnType<typeof createPreferencesEditor>;

/**
 * The preferences as one screen shows and changes them. A change shows at once; the main process has the last word,
 * since it may refuse a value or change others with it.
 */
export function createPreferencesEditor() {
  let preferences = DEFAULT_APP_PREFERENCES;
  let latestUpdate = 0;
  let updatesUnderWay = 0;
  let lastUpdate: Promise<void> = Promise.resolve();
  const listeners = new Set<() => void>();

  const show = (next: AppPreferences) => {
    preferences = next;
    for (const listener of listeners) listener();
  };

  /** Shows the main process's answer, unless the person has changed something since. */
  async function send(patch: Partial<AppPreferences>, update: number): Promise<void> {
    const { getAppPreferences, updateAppPreferences } = offeredBridge();
    const answer = await updateAppPreferences?.(patch).catch(() => getAppPreferences?.().catch(() => undefined));
    if (answer && update === latestUpdate) show(answer);
  }

  return {
    getPreferences: () => preferences,

    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    /** Loads the preferences and follows those that other windows change. Gives the function that stops it. */
    start(): () => void {
      const { getAppPreferences, onAppPreferencesChanged } = offeredBridge();
      let isStopped = false;
      getAppPreferences?.().then(
        (loaded) => {
          if (!isStopped && latestUpdate === 0) show(loaded);
        },
        () => {},
      );
      // While a change is on its way, a push may show the state before it.
      const unsubscribe = onAppPreferencesChanged?.((pushed) => {
        if (updatesUnderWay === 0) show(pushed);
      });
      return () => {
        isStopped = true;
        unsubscribe?.();
      };
    },

    /** Never rejects: a change that the main process refuses is taken back on the screen. */
    updatePreferences(patch: Partial<AppPreferences>): Promise<void> {
      latestUpdate += 1;
      const update = latestUpdate;
      show({ ...preferences, ...patch });
      if (!offeredBridge().updateAppPreferences) return Promise.resolve();
      updatesUnderWay += 1;
      lastUpdate = lastUpdate
        .then(() => send(patch, update))
        .finally(() => {
          updatesUnderWay -= 1;
        });
      return lastUpdate;
    },

    /** Waits until everything changed so far has reached the main process. */
    flushPreferences: (): Promise<void> => lastUpdate,
  };
}
