/*
 * Builds one repository for each `kind` and reports its status to React. The repository outlives
 * single renders, so it reaches the decoding and applying callbacks through a ref that each render
 * refreshes. Its other options stay as they were when it was built.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { PresetRepository, type PresetRepositoryOptions, type PresetRepositoryStatus } from './preset-repository';

interface PresetCacheRepository<Preset>
  extends Pick<PresetRepository<Preset>, 'persistLocalState' | 'persistRemoteState' | 'getLocalUpdatedAtMs'> {
  status: PresetRepositoryStatus;
}

/**
 * Connects an editor's list of presets to the preset cache. The editor must call `persistLocalState` with every list
 * that it shows, including the first.
 */
export function usePresetCacheRepository<Preset>(
  options: PresetRepositoryOptions<Preset>,
): PresetCacheRepository<Preset> {
  const { kind } = options;
  const newest = useRef(options);
  newest.current = options;

  const repository = useMemo(
    () =>
      new PresetRepository<Preset>({
        ...newest.current,
        kind,
        decodeRecords: (records) => newest.current.decodeRecords(records),
        applyHydrated: (records, startupPresetId) => newest.current.applyHydrated(records, startupPresetId),
      }),
    [kind],
  );
  const [status, setStatus] = useState<PresetRepositoryStatus>('loading');
  useEffect(() => {
    setStatus('loading');
    // What `start` returns becomes the effect's cleanup, so the old repository stops before one
    // for a new `kind` starts.
    return repository.start(setStatus);
  }, [repository]);

  const { persistLocalState, persistRemoteState, getLocalUpdatedAtMs } = repository;
  return { status, persistLocalState, persistRemoteState, getLocalUpdatedAtMs };
}
