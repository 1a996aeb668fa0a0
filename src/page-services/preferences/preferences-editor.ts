import type { AppPreferences } from '#contracts/application/preferences';
import { offeredBridge } from '../page-bridge';
import { DEFAULT_APP_PREFERENCES } from './preferences-store';

export type PreferencesEditor = ReturnType<typeof createPreferencesEditor>;

/**
 * Creates the state of a screen that shows and edits the preferences. Changes show at once and are then replaced by the
 * main process's answer, which may reject a value or change others.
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

  /** Sends changed preferences and shows the answer, unless the person has changed something since. */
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

    /** Loads the preferences and follows changes from other windows. Returns a function that stops this. */
    start(): () => void {
      const { getAppPreferences, onAppPreferencesChanged } = offeredBridge();
      let isStopped = false;
      getAppPreferences?.().then(
        (loaded) => {
          if (!isStopped && latestUpdate === 0) show(loaded);
        },
        () => {},
      );
      // Ignores a push that arrives while a change is being sent, since it may show the state before that change.
      const unsubscribe = onAppPreferencesChanged?.((pushed) => {
        if (updatesUnderWay === 0) show(pushed);
      });
      return () => {
        isStopped = true;
        unsubscribe?.();
      };
    },

    /**
     * Changes preferences. Never rejects: if the main process refuses a change, the screen shows the old value again.
     */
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

    /** Waits until all changed preferences have reached the main process. */
    flushPreferences: (): Promise<void> => lastUpdate,
  };
}
