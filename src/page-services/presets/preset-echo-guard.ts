/** The list of presets and the start-up preset that an editor shows. */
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

/** Tells changes made in an editor from states that were loaded into it, because the editor reports both. */
export class PresetEchoGuard<Preset> {
  /** Fingerprint of the latest state that needs no saving while the presets load. */
  private settledFingerprint: string;
  private readonly suppressedFingerprints = new Set<string>();
  private pending: PresetState<Preset> | null = null;

  constructor(initial: PresetState<Preset>) {
    this.settledFingerprint = fingerprintOf(initial);
  }

  /**
   * Decides whether to save a state that the editor reports. Keeps a change made while the presets are loading, so that
   * it can be saved later.
   */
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

  /** Returns the change that was made while the presets were loading, and forgets it. */
  takePending(): PresetState<Preset> | null {
    const { pending } = this;
    if (pending) this.settledFingerprint = fingerprintOf(pending);
    this.pending = null;
    return pending;
  }

  /** Keeps a state that is loaded into the editor from being saved. Must be called before the editor gets the state. */
  markApplied(state: PresetState<Preset>): void {
    this.suppressedFingerprints.add(fingerprintOf(state));
  }
}
