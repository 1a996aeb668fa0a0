import type { PresetCacheSnapshot, PresetKind } from '#contracts/application/presets';
import { DEFAULT_STARTUP_PRESET_ID, type LegacyPresetSource } from './legacy-presets';
import { loadPresetCache, replacePresetCache, subscribePresetCache } from './preset-cache';
import { PresetEchoGuard, type PresetState } from './preset-echo-guard';

/** How often a change is tried against windows that write at the same time, before it waits for them. */
const MAX_ATTEMPTS = 5;

export type PresetRepositoryStatus = 'loading' | 'ready' | 'error';

export interface PresetRepositoryOptions<Preset> {
  kind: PresetKind;
  legacy: LegacyPresetSource;
  /** What the editor shows until the presets have loaded. */
  initialRecords: Preset[];
  initialStartupPresetId?: string;
  /** Keeps the records that the editor understands. */
  decodeRecords: (records: unknown[]) => Preset[];
  /** Replaces the editor's list. */
  applyHydrated: (records: Preset[], startupPresetId: string) => void;
}

interface PresetChange<Preset> extends PresetState<Preset> {
  changedAtMs: number | null;
}

/** Keeps an editor's list of presets and the preset cache, which all windows share, in step. */
export class PresetRepository<Preset> {
  private status: PresetRepositoryStatus = 'loading';
  private readonly guard: PresetEchoGuard<Preset>;
  /** The newest presets of the cache that this window knows. */
  private held: PresetCacheSnapshot | null = null;
  private changesUnderWay = 0;
  private lastChange: Promise<void> = Promise.resolve();
  /** A change that has conflicted with another window's at every attempt. It is tried again after the next update. */
  private beaten: PresetChange<Preset> | null = null;
  /** The last update from another window that arrived during our own change, which may supersede it. */
  private heardMeanwhile: PresetCacheSnapshot | null = null;

  constructor(private readonly options: PresetRepositoryOptions<Preset>) {
    const { initialRecords: records, initialStartupPresetId: startupPresetId = DEFAULT_STARTUP_PRESET_ID } = options;
    this.guard = new PresetEchoGuard({ records, startupPresetId });
  }

  /**
   * Loads the presets, tells when that has ended, and follows the changes of other windows. Gives the function that
   * stops it.
   */
  start(onStatusChange: (status: PresetRepositoryStatus) => void): () => void {
    const { kind, legacy } = this.options;
    let isStopped = false;
    const enter = (status: PresetRepositoryStatus) => {
      this.status = status;
      onStatusChange(status);
    };
    const unsubscribe = subscribePresetCache(kind, (snapshot) => {
      if (!isStopped && this.status === 'ready') this.hear(snapshot);
    });
    const hydrate = async () => {
      const snapshot = await loadPresetCache(kind, legacy);
      if (isStopped) return;
      this.held = snapshot;
      const wasEdited = await this.writePending();
      if (isStopped) return;
      // In one step: an editor that was ready with its old list would report that as a change.
      if (!wasEdited) this.apply(snapshot);
      enter('ready');
    };
    hydrate().catch(() => !isStopped && enter('error'));
    return () => {
      isStopped = true;
      unsubscribe();
    };
  }

  /** What the person has changed while the presets were loading wins over them. */
  private async writePending(): Promise<boolean> {
    let edited = this.guard.takePending();
    const wasEdited = edited !== null;
    while (edited) {
      await this.write({ ...edited, changedAtMs: Date.now() });
      edited = this.guard.takePending();
    }
    return wasEdited;
  }

  private apply({ records, startupPresetId }: PresetCacheSnapshot): void {
    const state = { records: this.options.decodeRecords(records), startupPresetId };
    this.guard.markApplied(state);
    this.options.applyHydrated(state.records, startupPresetId);
  }

  private hear(snapshot: PresetCacheSnapshot): void {
    if (this.changesUnderWay > 0) {
      this.heardMeanwhile = snapshot;
      return;
    }
    if (this.held && snapshot.revision <= this.held.revision) return;
    this.held = snapshot;
    if (this.beaten) this.writeLogged(this.beaten, 'persist failed');
    else this.apply(snapshot);
  }

  /** Sends one change after another, since each names the revision that the one before it has made. */
  private write(change: PresetChange<Preset>): Promise<void> {
    this.changesUnderWay += 1;
    const written = this.lastChange.then(() => this.replace(change));
    this.lastChange = written
      .catch(() => {})
      .then(() => {
        this.changesUnderWay -= 1;
        const heard = this.heardMeanwhile;
        if (this.changesUnderWay > 0 || !heard) return;
        this.heardMeanwhile = null;
        this.hear(heard);
      });
    return written;
  }

  private async replace(change: PresetChange<Preset>): Promise<void> {
    this.beaten = null;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      if (!this.held) return;
      const { records, changedAtMs, startupPresetId } = change;
      const { ok, snapshot } = await replacePresetCache(this.held, records, changedAtMs, startupPresetId);
      this.held = snapshot;
      if (ok) return;
    }
    this.beaten = change;
  }

  private writeLogged(change: PresetChange<Preset>, failure: string): void {
    this.write(change).catch((error) => console.error(`[preset-cache] ${failure}`, error));
  }

  /** The editor reports the list that it shows, each time that it shows another. */
  readonly persistLocalState = (records: Preset[], startupPresetId = DEFAULT_STARTUP_PRESET_ID): void => {
    const state = { records, startupPresetId };
    if (this.guard.observe(state, this.status) === 'skip') return;
    this.writeLogged({ ...state, changedAtMs: Date.now() }, 'persist failed');
  };

  /** Stores a list that came from the backend, with the time of its last change there. */
  readonly persistRemoteState = (
    records: Preset[],
    changedAtMs: number | null,
    startupPresetId = this.held?.startupPresetId ?? DEFAULT_STARTUP_PRESET_ID,
  ): void => {
    const state = { records, startupPresetId };
    this.guard.markApplied(state);
    if (this.status === 'ready') this.writeLogged({ ...state, changedAtMs }, 'remote persist failed');
    else this.guard.stage(state);
  };

  readonly getLocalUpdatedAtMs = (): number | null => this.held?.localUpdatedAtMs ?? null;
}
