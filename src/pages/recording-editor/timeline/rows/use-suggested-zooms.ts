import { useEffect, useState } from 'react';
import type { SuggestedZoom } from '../../document/suggested-zooms';
import { getSuggestedZooms } from '../../document/zoom-edits';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';

const NONE: readonly SuggestedZoom[] = [];

/** Returns suggestions for zooms. They require the whole cursor track, so they are computed after the edit is drawn. */
export function useSuggestedZooms(editor: Editor): readonly SuggestedZoom[] {
  const inputs = useShallowEditorState(editor, ({ document }) => {
    const { cursorData, videoSegments, fillerBlocks, cropRegion, zoomPoints } = document;
    return { cursorData, videoSegments, fillerBlocks, cropRegion, isWanted: zoomPoints.length === 0 };
  });
  const [suggestions, setSuggestions] = useState(NONE);
  useEffect(() => {
    if (!inputs.isWanted) return;
    const suggest = () => {
      const found = getSuggestedZooms(inputs);
      // Keeps the identity of an empty list, so that the row isn't rendered again.
      setSuggestions(found.length > 0 ? found : NONE);
    };
    const request = requestIdleCallback(suggest, { timeout: 1000 });
    return () => cancelIdleCallback(request);
  }, [inputs]);
  return inputs.isWanted ? suggestions : NONE;
}
