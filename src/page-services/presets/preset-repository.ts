import type { PresetCacheSnapshot, PresetKind } from '#contracts/application/presets';
import { DEFAULT_STARTUP_PRESET_ID, type LegacyPresetSource } from './legacy-presets';
import { loadPresetCache, replacePresetCache, subscribePresetCache } from './preset-cache';
import { PresetEchoGuard, type PresetState } from './preset-echo-guard';

/** Number of attempts to save a change while other windows save, too. After that, it waits for their next update. */
const MAX_ATTEMPTS = 5;

export type PresetRepositoryStatus = 'loading' | 'ready' | 'error';

export interface PresetRepositoryOptions<Preset> {
  kind: PresetKind;
  legacy: LegacyPresetSource;
  /** Presets that the editor shows until they have loaded. */
  initialRecords: Preset[];
  initialStartupPresetId?: string;
  /** Returns the stored presets that the editor can read. */
  decodeRecords: (records: unknown[]) => Preset[];
  /** Replaces the editor's list of presets with the loaded ones. */
  applyHydrated: (records: Preset[], startupPresetId: string) => void;
}

interface PresetChange<Preset> extends PresetState<Preset> {
  changedAtMs: number | null;
}

/** Synchronises an editor's list of presets with the preset cache, which all windows share. */
export class PresetRepository<Preset> {
  private status: PresetRepositoryStatus = 'loading';
  private readonly guard: PresetEchoGuard<Preset>;
  /** The newest presets of the cache that this window has seen. */
  private latestSnapshot: PresetCacheSnapshot | null = null;
  private changesUnderWay = 0;
  private lastChange: Promise<void> = Promise.resolve();
  /** A change that conflicted with other windows at every attempt. It is repeated after the next update. */
  private conflictingChange: PresetChange<Preset> | null = null;
  /**
   * The last update from another window that arrived while this window was saving. The result of the save may be newer.
   */
  private updateDuringSave: PresetCacheSnapshot | null = null;

  constructor(private readonly options: PresetRepositoryOptions<Preset>) {
    const { initialRecords: records, initialStartupPresetId: startupPresetId = DEFAULT_STARTUP_PRESET_ID } = options;
    this.guard = new PresetEchoGuard({ records, startupPresetId });
  }

  /**
   * Loads the presets, reports the end of loading, and follows changes from other windows. Returns a function that
   * stops this.
   */
  start(onStatusChange: (status: PresetRepositoryStatus) => void): () => void {
    const { kind, legacy } = this.options;
    let isStopped = false;
    const enter = (status: PresetRepositoryStatus) => {
      this.status = status;
      onStatusChange(status);
    };
    const unsubscribe = subscribePresetCache(kind, (snapshot) => {
      if (!isStopped && this.status === 'ready') this.receiveUpdate(snapshot);
    });
    const hydrate = async () => {
      const snapshot = await loadPresetCache(kind, legacy);
      if (isStopped) return;
      this.latestSnapshot = snapshot;
      const wasEdited = await this.writePending();
      if (isStopped) return;
      // Shows the loaded presets together with the status "ready". Otherwise the editor would report its old list as a
      // change.
      if (!wasEdited) this.apply(snapshot);
      enter('ready');
    };
    hydrate().catch(() => !isStopped && enter('error'));
    return () => {
      isStopped = true;
      unsubscribe();
    };
  }

  /** Saves what the person changed while the presets were loading. Returns whether there was anything. */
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

  private receiveUpdate(snapshot: PresetCacheSnapshot): void {
    if (this.changesUnderWay > 0) {
      this.updateDuringSave = snapshot;
      return;
    }
    if (this.latestSnapshot && snapshot.revision <= this.latestSnapshot.revision) return;
    this.latestSnapshot = snapshot;
    if (this.conflictingChange) this.writeAndLogFailure(this.conflictingChange, 'persist failed');
    else this.apply(snapshot);
  }

  /** Sends changes one after another, because each one needs the revision that the previous one created. */
  private write(change: PresetChange<Preset>): Promise<void> {
    this.changesUnderWay += 1;
    const written = this.lastChange.then(() => this.replace(change));
    this.lastChange = written
      .catch(() => {})
      .then(() => {
        this.changesUnderWay -= 1;
        const update = this.updateDuringSave;
        if (this.changesUnderWay > 0 || !update) return;
        this.updateDuringSave = null;
        this.receiveUpdate(update);
      });
    return written;
  }

  private async replace(change: PresetChange<Preset>): Promise<void> {
    this.conflictingChange = null;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      if (!this.latestSnapshot) return;
      const { records, changedAtMs, startupPresetId } = change;
      const { ok, snapshot } = await replacePresetCache(this.latestSnapshot, records, changedAtMs, startupPresetId);
      this.latestSnapshot = snapshot;
      if (ok) return;
    }
    this.conflictingChange = change;
  }

  private writeAndLogFailure(change: PresetChange<Preset>, failure: string): void {
    this.write(change).catch((error) => console.error(`[preset-cache] ${failure}`, error));
  }

  /**
   * Saves the editor's list of presets if the person has changed it. The editor must call this with every list that it
   * shows.
   */
  readonly persistLocalState = (records: Preset[], startupPresetId = DEFAULT_STARTUP_PRESET_ID): void => {
    const state = { records, startupPresetId };
    if (this.guard.observe(state, this.status) === 'skip') return;
    this.writeAndLogFailure({ ...state, changedAtMs: Date.now() }, 'persist failed');
  };

  /** Saves a list from the backend with the time of its last change there. */
  readonly persistRemoteState = (
    records: Preset[],
    changedAtMs: number | null,
    startupPresetId = this.latestSnapshot?.startupPresetId ?? DEFAULT_STARTUP_PRESET_ID,
  ): void => {
    const state = { records, startupPresetId };
    this.guard.markApplied(state);
    if (this.status === 'ready') this.writeAndLogFailure({ ...state, changedAtMs }, 'remote persist failed');
    else this.guard.stage(state);
  };

  readonly getLocalUpdatedAtMs = (): number | null => this.latestSnapshot?.localUpdatedAtMs ?? null;
}
