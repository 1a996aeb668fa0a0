import { useEffect } from 'react';
import { useLatest } from '#ui-kit/use-latest.ts';

/** Something that can bring pictures back which the document no longer shows. */
export interface PictureHolder {
  listUrls(): string[];
  /** To be called when their files have moved. */
  replaceUrls(getNewUrl: (url: string) => string): void;
}

/** Adds a component to the holders for as long as it lives. */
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
