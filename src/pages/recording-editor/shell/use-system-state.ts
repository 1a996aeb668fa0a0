/*
 * Feeds two outside sources into the editor's view state, with one effect for each. Both start
 * over when another editor is passed in, and the media query's listener is removed on cleanup.
 */
import { useEffect } from 'react';
import { followEvents } from '#page-services/follow-events';
import { loadAppPreferences, subscribeAppPreferences } from '#page-services/preferences/preferences-store';
import type { Editor } from '../editor/editor';

/** Keeps the preferences and the system's setting for reduced motion in the editor's view state. */
export function useSystemState(editor: Editor): void {
  useEffect(
    () => followEvents(loadAppPreferences, subscribeAppPreferences, (preferences) => editor.setView({ preferences })),
    [editor],
  );

  useEffect(() => {
    const query = matchMedia('(prefers-reduced-motion: reduce)');
    const take = () => editor.setView({ prefersReducedMotion: query.matches });
    // The change event reports later changes only, so the current value is taken here.
    take();
    query.addEventListener('change', take);
    return () => query.removeEventListener('change', take);
  }, [editor]);
}
