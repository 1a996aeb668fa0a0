import { useEffect, useRef, useState } from 'react';
import { RemotePresetSync, type RemotePresetSyncOptions } from './remote-preset-sync';

interface UseRemotePresetSyncOptions extends RemotePresetSyncOptions {
  /** False until the editor's own presets have loaded. */
  enabled: boolean;
}

/** Connects an editor's presets to the account. The editor calls `push` after each of its changes. */
export function useRemotePresetSync({
  enabled,
  ...options
}: UseRemotePresetSyncOptions): Pick<RemotePresetSync, 'push'> & { remoteLoaded: boolean } {
  const newest = useRef(options);
  newest.current = options;
  const [sync] = useState(
    () =>
      new RemotePresetSync({
        kind: options.kind,
        getLocalUpdatedAtMs: () => newest.current.getLocalUpdatedAtMs(),
        applyRemote: (presets) => newest.current.applyRemote(presets),
        addPresets: (presets) => newest.current.addPresets(presets),
        currentPresets: () => newest.current.currentPresets(),
      }),
  );
  const [remoteLoaded, setRemoteLoaded] = useState(false);
  useEffect(() => (enabled ? sync.start(() => setRemoteLoaded(true)) : undefined), [enabled, sync]);
  return { push: sync.push, remoteLoaded };
}
