import type { PresetKind } from '#contracts/application/presets';
import { isNotIn, listUnsentPresets, recallCommonPresets, rememberCommonPresets } from './common-presets';
import {
  decidePresetReconciliation,
  listUserPresets,
  maxRemoteUpdatedAtMs,
  type RemotePreset,
  replaceUserPresets,
  type StoredRemotePreset,
} from './remote-presets';

/** Signing in and coming online cause no event, so the window asks again when it is used. */
const RECHECK_MS = 30_000;

export interface RemotePresetSyncOptions {
  kind: PresetKind;
  getLocalUpdatedAtMs: () => number | null;
  /** Replaces the editor's list. */
  applyRemote: (presets: StoredRemotePreset[]) => void;
  /** Adds presets to the editor's list, whatever its limit. */
  addPresets: (presets: RemotePreset[]) => void;
  /** The editor's list as it is now. */
  currentPresets: () => RemotePreset[];
}

/** Keeps one kind of an editor's presets and the backend's in step: once compared, every change goes there. */
export class RemotePresetSync {
  private phase: 'new' | 'comparing' | 'compared' = 'new';
  /** The backend lacks a change. */
  private isPushDue = false;
  private isPushing = false;
  private lastRecheckMs = Number.NEGATIVE_INFINITY;

  constructor(private readonly options: RemotePresetSyncOptions) {}

  /** Gives the function that stops it. */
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

  /** The editor's list has changed. */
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

  /** One list after the other: the backend keeps the one that arrives last. */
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

  /** Another machine may have stored presets since this one last looked. They stay, and are added here. */
  private async send(): Promise<boolean> {
    const { kind, addPresets, currentPresets } = this.options;
    const own = currentPresets();
    const remote = await listUserPresets(kind);
    if (!remote.ok) return false;
    // On a new machine, which may have begun its own list offline, all of the account's are foreign.
    const isCommon = recallCommonPresets(kind);
    const added = remote.value.filter((preset) => !isCommon?.(preset)).filter(isNotIn(own));
    // Another window may have brought them meanwhile.
    const missing = added.filter(isNotIn(currentPresets()));
    if (missing.length > 0) addPresets(missing);
    // One that the editor doesn't understand is still missing, and must not pass for deleted.
    const isUnknown = isNotIn(currentPresets());
    const { ok } = await replaceUserPresets(kind, [...own, ...added]);
    if (ok) rememberCommonPresets(kind, [...own, ...added.filter((preset) => !isUnknown(preset))]);
    return ok;
  }
}
