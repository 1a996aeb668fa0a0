/*
 * A component renders again only when the value that it selected is another one. A selector must therefore give a piece
 * of the state, a primitive or a remembered value, never an object that it has just built.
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

/** For a selector that builds a record with fixed keys: it stays the same object for as long as its fields do. */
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

/** Of the playhead, which changes 30 times a second while it plays. */
export const usePlayback = <Value>({ store }: Editor, select: (snapshot: PlaybackSnapshot) => Value): Value =>
  useSyncExternalStore(store.subscribe, () => select(store.getSnapshot()));

export const useSelection = (editor: Editor): EditorSelectionState =>
  useEditorState(editor, ({ selection }) => selection);
