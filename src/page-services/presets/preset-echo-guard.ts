/** What an editor shows of its presets. */
export interface PresetState<Preset> {
  records: Preset[];
  startupPresetId: string;
}

function fingerprintOf<Preset>({ records, startupPresetId }: PresetState<Preset>): string {
  try {
    return JSON.stringify([records, startupPresetId]);
  } catch {
    return `${records.length}:${startupPresetId}`;
  }
}

/** Tells an editor's own changes from its echoes of what it was given: an editor reports every state that it shows. */
export class PresetEchoGuard<Preset> {
  /** The state that needs no storing while the presets load: the first one, then whichever was handed out last. */
  private settledFingerprint: string;
  private readonly suppressedFingerprints = new Set<string>();
  private pending: PresetState<Preset> | null = null;

  constructor(initial: PresetState<Preset>) {
    this.settledFingerprint = fingerprintOf(initial);
  }

  /** Decides about a state that the editor reports. What it changes before its presets have loaded is kept for later. */
  observe(state: PresetState<Preset>, status: 'loading' | 'ready' | 'error'): 'persist' | 'skip' {
    const fingerprint = fingerprintOf(state);
    if (this.suppressedFingerprints.delete(fingerprint)) return 'skip';
    if (status === 'loading') this.pending = fingerprint === this.settledFingerprint ? null : state;
    if (status !== 'ready') return 'skip';
    this.suppressedFingerprints.clear();
    return 'persist';
  }

  stage(state: PresetState<Preset>): void {
    this.pending = state;
  }

  /** Gives what was kept, once. */
  takePending(): PresetState<Preset> | null {
    const { pending } = this;
    if (pending) this.settledFingerprint = fingerprintOf(pending);
    this.pending = null;
    return pending;
  }

  /** The editor is about to show this state, and to report it. */
  markApplied(state: PresetState<Preset>): void {
    this.suppressedFingerprints.add(fingerprintOf(state));
  }
}
