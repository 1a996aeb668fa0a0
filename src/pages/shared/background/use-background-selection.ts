import { useMemo, useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { type BackgroundSelection, getBackgroundSelection } from './background-sources';

/** The tab that shows and the tile that is ringed. They follow the document, but may run ahead of it. */
export function useBackgroundSelection(background: BackgroundSettings) {
  const inDocument = useMemo(() => getBackgroundSelection(background), [background]);
  const [state, setState] = useState({ followed: inDocument, selection: inDocument });
  const [pressedSource, setPressedSource] = useState<string | null>(null);

  const { followed, selection } = state;
  if (followed.source !== inDocument.source || followed.category !== inDocument.category) {
    // The tab stays when the document has only caught up with what was picked in it.
    setState({ followed: inDocument, selection: selection.source === inDocument.source ? selection : inDocument });
  }

  return {
    category: selection.category,
    /** A tile is ringed as soon as it is pressed, before its click has changed the document. */
    ringedSource: pressedSource ?? selection.source,
    setPressedSource,
    select: (change: Partial<BackgroundSelection>) =>
      setState((before) => ({ ...before, selection: { ...before.selection, ...change } })),
  };
}

export type BackgroundSelectionState = ReturnType<typeof useBackgroundSelection>;
