import type { PresetKind } from '#contracts/application/presets';
import { isMissingFrom, listUnsentPresets, recallCommonPresets, rememberCommonPresets } from './common-presets';
import {
  decidePresetReconciliation,
  listUserPresets,
  maxRemoteUpdatedAtMs,
  type RemotePreset,
  replaceUserPresets,
  type StoredRemotePreset,
} from './remote-presets';

/**
 * Shortest time between two checks of the account's presets. Signing in and going online have no event, so the window
 * checks when it is used.
 */
const RECHECK_MS = 30_000;

export interface RemotePresetSyncOptions {
  kind: PresetKind;
  getLocalUpdatedAtMs: () => number | null;
  /** Replaces the editor's list of presets with the account's. */
  applyRemote: (presets: StoredRemotePreset[]) => void;
  /** Adds presets to the editor's list, even beyond its limit. */
  addPresets: (presets: RemotePreset[]) => void;
  /** Returns the presets that the editor shows at present. */
  currentPresets: () => RemotePreset[];
}

/** Synchronises an editor's presets of one kind with the account. After the first comparison, every change is sent. */
export class RemotePresetSync {
  private phase: 'new' | 'comparing' | 'compared' = 'new';
  /** True if a change hasn't been sent to the backend yet. */
  private isPushDue = false;
  private isPushing = false;
  private lastRecheckMs = Number.NEGATIVE_INFINITY;

  constructor(private readonly options: RemotePresetSyncOptions) {}

  /** Starts to synchronise the presets with the account. Returns a function that stops this. */
  start(onCompared?: () => void): () => void {
    let isStopped = false;
    const compare = () => void this.compare(() => isStopped, onCompared);
    const recheck = () => {
      const now = performance.now();
      if (now - this.lastRecheckMs < RECHECK_MS) return;
      this.lastRecheckMs = now;
      if (this.phase !== 'compared') compare();
      else void this.sendDue();
    };
    addEventListener('focus', recheck);
    addEventListener('online', recheck);
    compare();
    return () => {
      isStopped = true;
      removeEventListener('focus', recheck);
      removeEventListener('online', recheck);
    };
  }

  /** Sends the editor's list to the account. Must be called after each change of the list. */
  readonly push = (): void => {
    this.isPushDue = true;
    if (this.phase === 'compared') void this.sendDue();
  };

  private async compare(isStopped: () => boolean, onCompared?: () => void): Promise<void> {
    if (this.phase !== 'new') return;
    this.phase = 'comparing';
    const { kind, getLocalUpdatedAtMs, applyRemote, addPresets, currentPresets } = this.options;
    const remote = await listUserPresets(kind);
    if (!remote.ok || isStopped()) {
      this.phase = 'new';
      return;
    }
    const decision = decidePresetReconciliation({
      remoteCount: remote.value.length,
      localCount: currentPresets().length,
      remoteUpdatedAtMs: maxRemoteUpdatedAtMs(remote.value),
      localUpdatedAtMs: getLocalUpdatedAtMs(),
    });
    this.phase = 'compared';
    if (decision === 'apply-remote') {
      const unsent = listUnsentPresets(kind, currentPresets(), remote.value);
      applyRemote(remote.value);
      rememberCommonPresets(kind, currentPresets());
      if (unsent.length > 0) addPresets(unsent);
      this.isPushDue = unsent.length > 0;
    }
    if (decision === 'push-local') this.isPushDue = true;
    onCompared?.();
    await this.sendDue();
  }

  /** Sends one list at a time, because the backend keeps the one that arrives last. */
  private async sendDue(): Promise<void> {
    if (this.isPushing) return;
    this.isPushing = true;
    let isReached = true;
    while (this.isPushDue && isReached) {
      this.isPushDue = false;
      isReached = await this.send();
      if (!isReached) this.isPushDue = true;
    }
    this.isPushing = false;
  }

  /**
   * Sends the list. Presets that another machine has stored since the last comparison are kept and added to the list.
   */
  private async send(): Promise<boolean> {
    const { kind, addPresets, currentPresets } = this.options;
    const own = currentPresets();
    const remote = await listUserPresets(kind);
    if (!remote.ok) return false;
    // `isCommon` is null on a new machine. All presets of the account then count as new, even if this machine has a
    // list of its own.
    const isCommon = recallCommonPresets(kind);
    const added = remote.value.filter((preset) => !isCommon?.(preset)).filter(isMissingFrom(own));
    // Leaves out presets that another window has added in the meantime.
    const missing = added.filter(isMissingFrom(currentPresets()));
    if (missing.length > 0) addPresets(missing);
    // Keeps presets that the editor can't read. They are missing from its list, but weren't deleted.
    const isUnknown = isMissingFrom(currentPresets());
    const { ok } = await replaceUserPresets(kind, [...own, ...added]);
    if (ok) rememberCommonPresets(kind, [...own, ...added.filter((preset) => !isUnknown(preset))]);
    return ok;
  }
}
