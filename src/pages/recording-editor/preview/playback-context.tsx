/*
 * Passes one playback controller down the tree. Components take either the controller itself,
 * which doesn't subscribe them to the playhead, or a value selected from its snapshot, which does.
 */
import { createContext, type ReactNode, useContext, useSyncExternalStore } from 'react';
import type { MainEditorPlaybackController, PlaybackSnapshot } from './playback-store';

const PlaybackContext = createContext<MainEditorPlaybackController | null>(null);

export function MainEditorPlaybackProvider(props: { controller: MainEditorPlaybackController; children: ReactNode }) {
  return <PlaybackContext value={props.controller}>{props.children}</PlaybackContext>;
}

export function useMainEditorPlaybackController(): MainEditorPlaybackController {
  const controller = useContext(PlaybackContext);
  if (!controller) throw new Error('useMainEditorPlaybackController must be used within MainEditorPlaybackProvider.');
  return controller;
}

/** Renders the component again only when the selected value changes. */
export function useMainEditorPlaybackSelector<Value>(select: (snapshot: PlaybackSnapshot) => Value): Value {
  const { subscribe, getSnapshot } = useMainEditorPlaybackController();
  // `select` must return an identical value for an unchanged snapshot. A new object at each call
  // would count as a change each time and render endlessly.
  return useSyncExternalStore(subscribe, () => select(getSnapshot()));
}
