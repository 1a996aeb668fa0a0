import { useEffect } from 'react';
import { useLatest } from '#ui-kit/use-latest.ts';

/** A component that remembers images which the document no longer shows, but may show again. */
export interface PictureHolder {
  listUrls(): string[];
  /** Updates the remembered URLs after image files have moved. */
  replaceUrls(getNewUrl: (url: string) => string): void;
}

/** Registers a component as a picture holder while it is mounted. */
export function usePictureHolder(holders: Set<PictureHolder> | undefined, holder: PictureHolder): void {
  const latest = useLatest(holder);
  useEffect(() => {
    if (!holders) return;
    const registered: PictureHolder = {
      listUrls: () => latest.current.listUrls(),
      replaceUrls: (getNewUrl) => latest.current.replaceUrls(getNewUrl),
    };
    holders.add(registered);
    return () => void holders.delete(registered);
  }, [holders, latest]);
}
