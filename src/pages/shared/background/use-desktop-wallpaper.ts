import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { getBackgroundSourceKey, isPlaceholderBackground, NO_PICTURE } from './background-sources';
import { importDesktopWallpaper } from './import-desktop-wallpaper';
import { type PictureHolder, usePictureHolder } from './picture-holder';
import type { SettingsWriter } from './use-settings-writer';

type DesktopImport =
  { phase: 'unknown' | 'importing' } | { phase: 'known'; url: string } | { phase: 'failed'; error: string };

async function runImport(): Promise<DesktopImport> {
  const answer = await importDesktopWallpaper();
  return answer.ok ? { phase: 'known', url: answer.assetUrl } : { phase: 'failed', error: answer.error };
}

const apply = (write: SettingsWriter, wallpaperUploadUrl: string) =>
  write.background({ ...NO_PICTURE, type: 'solid', wallpaperUploadUrl, wallpaperUploadSource: 'desktop' });

/** Imports the wallpaper of the user's desktop when it is needed, and replaces a placeholder background with it. */
export function useDesktopWallpaper(
  background: BackgroundSettings,
  isWanted: boolean,
  write: SettingsWriter,
  writeAutomatically: SettingsWriter,
  pictureHolders?: Set<PictureHolder>,
) {
  const [state, setState] = useState<DesktopImport>({ phase: 'unknown' });
  const importing = useRef<Promise<DesktopImport> | null>(null);
  const hasReplacedPlaceholder = useRef(false);
  /** Background source when the user clicked the desktop tile, or null if no click waits for the import. */
  const [pendingClickSource, setPendingClickSource] = useState<string | null>(null);

  const url = state.phase === 'known' ? state.url : null;
  const urlInDocument = isDesktopWallpaperBackground(background) ? background.wallpaperUploadUrl : undefined;
  if (urlInDocument && urlInDocument !== url) setState({ phase: 'known', url: urlInDocument });

  usePictureHolder(pictureHolders, {
    listUrls: () => (url ? [url] : []),
    replaceUrls: (getNewUrl) =>
      setState((before) => (before.phase === 'known' ? { ...before, url: getNewUrl(before.url) } : before)),
  });

  const needsImport = state.phase === 'unknown' && (isWanted || pendingClickSource !== null);
  useEffect(() => {
    if (!needsImport) return;
    setState({ phase: 'importing' });
    importing.current ??= runImport();
    importing.current.then(setState);
  }, [needsImport]);

  // Runs before the paint. A later effect could overwrite a background that was chosen in the meantime.
  useLayoutEffect(() => {
    if (!url || pendingClickSource === null) return;
    setPendingClickSource(null);
    // Ignores the click if the user has picked another background during the import.
    if (getBackgroundSourceKey(write.latest().background) === pendingClickSource) apply(write, url);
  }, [url, pendingClickSource, write]);

  useLayoutEffect(() => {
    if (!url || hasReplacedPlaceholder.current || !isPlaceholderBackground(write.latest().background)) return;
    hasReplacedPlaceholder.current = true;
    apply(writeAutomatically, url);
  }, [url, write, writeAutomatically]);

  // Whether the desktop's wallpaper can only be recognised by its file name, as in older documents.
  const lacksSource = Boolean(urlInDocument) && !background.wallpaperUploadSource;
  useEffect(() => {
    if (lacksSource) writeAutomatically.background({ wallpaperUploadSource: 'desktop' });
  }, [lacksSource, writeAutomatically]);

  return useMemo(() => {
    const choose = () =>
      url ? apply(write, url) : setPendingClickSource(getBackgroundSourceKey(write.latest().background));
    return { state, choose };
  }, [state, url, write]);
}

export type DesktopWallpaper = ReturnType<typeof useDesktopWallpaper>;
