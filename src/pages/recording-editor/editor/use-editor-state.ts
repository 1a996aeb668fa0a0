/*
 * A component renders again only when its selected value changes. A selector must therefore return a part of the state,
 * a primitive or a cached value, but never a new object.
 */
import { useRef, useSyncExternalStore } from 'react';
import { merge } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import type { PlaybackSnapshot } from '../preview/playback-store';
import type { Editor } from './editor';
import type { EditorState } from './editor-state';
import type { EditorSelectionState } from './selection';
import type { EditorViewState } from './view-state';

export const useEditorState = <Value>(editor: Editor, select: (state: EditorState) => Value): Value =>
  useSyncExternalStore(editor.subscribe, () => select(editor.getState()));

/** Returns several values of the editor's state in one object, which stays the same until one of the values changes. */
export function useShallowEditorState<Value extends object>(
  editor: Editor,
  select: (state: EditorState) => Value,
): Value {
  const last = useRef<Value>(null);
  return useEditorState(editor, (state) => {
    const value = select(state);
    if (!last.current || merge(last.current, value) !== last.current) last.current = value;
    return last.current;
  });
}

export const useDocument = <Value>(editor: Editor, select: (document: RecordingProjectState) => Value): Value =>
  useEditorState(editor, ({ document }) => select(document));

export const useView = <Value>(editor: Editor, select: (view: EditorViewState) => Value): Value =>
  useEditorState(editor, ({ view }) => select(view));

/** Returns a value of the playback state, which changes 30 times a second during playback. */
export const usePlayback = <Value>({ store }: Editor, select: (snapshot: PlaybackSnapshot) => Value): Value =>
  useSyncExternalStore(store.subscribe, () => select(store.getSnapshot()));

export const useSelection = (editor: Editor): EditorSelectionState =>
  useEditorState(editor, ({ selection }) => selection);
