import type { PresetKind } from '#contracts/application/presets';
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
  /** Adds presets of other machines to the editor's list, whatever its limit. */
  addRemote: (presets: StoredRemotePreset[]) => void;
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
  /** The presets that this page has had or has found in the account. Any other there is newer than its list. */
  private readonly knownIds = new Set<string>();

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

  /** The editor's list has changed from one with these presets. */
  readonly push = (previousIds: readonly string[] = []): void => {
    for (const id of previousIds) this.knownIds.add(id);
    this.isPushDue = true;
    if (this.phase === 'compared') void this.sendDue();
  };

  private async compare(isStopped: () => boolean, onCompared?: () => void): Promise<void> {
    if (this.phase !== 'new') return;
    this.phase = 'comparing';
    const { kind, getLocalUpdatedAtMs, applyRemote, currentPresets } = this.options;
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
    for (const { clientId } of remote.value) this.knownIds.add(clientId);
    if (decision === 'apply-remote') {
      applyRemote(remote.value);
      this.isPushDue = false;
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

  /** Another machine may have stored presets since this page last looked. They stay, and are added here. */
  private async send(): Promise<boolean> {
    const { kind, addRemote, currentPresets } = this.options;
    const own = currentPresets();
    const remote = await listUserPresets(kind);
    if (!remote.ok) return false;
    const isNotIn = (presets: RemotePreset[]) => {
      const ids = new Set(presets.map(({ clientId }) => clientId));
      return ({ clientId }: RemotePreset) => !ids.has(clientId);
    };
    const added = remote.value.filter(({ clientId }) => !this.knownIds.has(clientId)).filter(isNotIn(own));
    // Another window may have brought them meanwhile.
    const missing = added.filter(isNotIn(currentPresets()));
    if (missing.length > 0) addRemote(missing);
    // One that the editor doesn't understand is still missing, and must not pass for deleted.
    for (const { clientId } of currentPresets()) this.knownIds.add(clientId);
    return (await replaceUserPresets(kind, [...own, ...added])).ok;
  }
}
