import type { Point } from '#contracts/base/geometry';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { arrowDirections } from '#ui-kit/arrow-keys.ts';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import { belongsToPanelSheet, isUndoForEditor } from '#ui-kit/is-undo-for-editor.ts';
import { letterOfKey } from '#ui-kit/letter-of-key.ts';
import { findById, overlapsAny } from '../document/pieces';
import { getZoomFootage } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import { getSelectedOverlay, hasSelection, WHOLE_CARD } from '../editor/selection';
import { type EditorActions, getActions } from './editor-actions';

interface SessionCommands {
  undo(): void;
  redo(): void;
  save(): void;
}

/** Runs the command of a key. Returns whether the key was handled. */
type KeyCommand = (editor: Editor, actions: EditorActions) => boolean;

const SHIFT_CROP_PIXELS = 10;
const SHIFT_SEEK_SECONDS = 5;

const isWritableEditableElement = (target: EventTarget | null) =>
  isEditableElement(target) && !target.matches('input[readonly], textarea[readonly]');

function getSelectedBlock(editor: Editor) {
  const selection = editor.getSelection();
  const blocks = [
    { kind: 'segment', id: selection.selectedSegmentId },
    { kind: 'audio', id: selection.selectedAudioSegmentId },
    { kind: 'camera', id: selection.selectedCameraSegmentId },
    { kind: 'zoom', id: selection.selectedZoomId },
  ] as const;
  const block = blocks.find(({ id }) => id !== null);
  return block?.id ? { kind: block.kind, id: block.id } : null;
}

/** Runs the command that belongs to the first id that isn't null. */
function runForFirstId(...commands: [id: string | null, run: (id: string) => unknown][]): boolean {
  for (const [id, run] of commands) {
    if (id === null) continue;
    run(id);
    return true;
  }
  return false;
}

/** Deletes the selected item. Sound and cameras are only muted or hidden the first time. */
const deleteSelected: KeyCommand = (editor, { overlays, segments, audio, zooms, camera, cards }) => {
  const selection = editor.getSelection();
  const layerId = selection.selectedFillerLayer;
  const overlay = getSelectedOverlay(selection);
  return runForFirstId(
    [overlay?.id ?? null, (id) => overlays[overlay!.kind].remove(id)],
    [selection.selectedSegmentId, segments.remove],
    [selection.selectedAudioSegmentId, audio.muteOrRemove],
    [selection.selectedZoomId, zooms.remove],
    [selection.selectedCameraSegmentId, camera.hideOrRemove],
    [selection.selectedFillerBlockId, layerId === WHOLE_CARD ? cards.remove : (id) => cards.removeLayer(id, layerId)],
  );
};

const deleteOutright: KeyCommand = (editor, { audio, camera }) => {
  const { selectedAudioSegmentId, selectedCameraSegmentId } = editor.getSelection();
  return runForFirstId([selectedAudioSegmentId, audio.remove], [selectedCameraSegmentId, camera.remove]);
};

const goBack: KeyCommand = (editor, { cards, segments, closePanel }) => {
  const { selection, view } = editor.getState();
  if (selection.selectedFillerLayer !== WHOLE_CARD) cards.clearLayerSelection();
  else if (view.isCropMode || hasSelection(selection)) {
    segments.discardPendingTrim();
    closePanel();
  } else return false;
  return true;
};

/** Whether the user is typing into the settings of an overlay, which Escape must leave open. */
function isTypingIntoOverlay(editor: Editor, target: EventTarget | null): boolean {
  const selection = editor.getSelection();
  return isEditableElement(target) && getSelectedOverlay(selection) !== null && selection.selectedSegmentId === null;
}

/** Commands by the letter that is pressed with Command or Control. */
const LETTER_COMMANDS: Partial<Record<string, KeyCommand>> = {
  x: (_editor, { clipboard }) => clipboard.cut(),
  d: (_editor, { clipboard }) => clipboard.duplicateCard(),
  c(editor, { properties, clipboard }) {
    const block = getSelectedBlock(editor);
    // Copies the selected block's properties. The command then returns false, so that the browser can also copy text
    // that is selected on the page.
    if (block) properties[block.kind].copy(block.id);
    return clipboard.copyCard();
  },
  v(editor, { properties, clipboard }) {
    const item = editor.getView().copiedTimelineItem;
    if (item) return clipboard.pasteCutItem(item);
    const block = getSelectedBlock(editor);
    return (block !== null && properties[block.kind].paste(block.id)) || clipboard.pasteCard();
  },
  r(editor, { properties }) {
    const block = getSelectedBlock(editor);
    if (block) properties[block.kind].reset(block.id);
    return block !== null;
  },
};

/** Moves the selected voiceover or zoom by `seconds` if there is room. Returns undefined if neither is selected. */
function nudgeSelected(editor: Editor, { audio, zooms }: EditorActions, seconds: number): boolean | undefined {
  const { document, selection } = editor.getState();
  const timeline = { startTime: 0, endTime: editor.getTimeMaps().effectiveDuration };
  const { stretches, findParts, toTime } = getZoomFootage(document);
  const zoomsInFootage = document.zoomPoints.flatMap((zoom) =>
    findParts(zoom).map((part) => ({ ...part, id: zoom.id })),
  );
  const nudge = (
    track: readonly (Span & { id: string })[],
    id: string | null,
    rooms: readonly Span[],
    move: (id: string, range: Span) => boolean,
  ) => {
    const item = findById(track, id);
    if (!item) return undefined;
    const range = { startTime: item.startTime + seconds, endTime: item.endTime + seconds };
    const hasRoom = rooms.some(
      (room) =>
        range.startTime >= room.startTime - TIME_TOLERANCE_SECONDS &&
        range.endTime <= room.endTime + TIME_TOLERANCE_SECONDS,
    );
    return hasRoom && !overlapsAny(range, track, item.id) && move(item.id, range);
  };
  return (
    nudge(document.voiceoverSegments, selection.selectedAudioSegmentId, [timeline], audio.moveVoiceover) ??
    nudge(zoomsInFootage, selection.selectedZoomId, stretches, (id, range) => zooms.update(id, toTime(range)))
  );
}

function handleArrow(editor: Editor, { x, y }: Point, isCommand: boolean, isLarge: boolean): boolean {
  const actions = getActions(editor);
  if (editor.getView().isCropMode) {
    const pixels = isLarge ? SHIFT_CROP_PIXELS : 1;
    actions.crop.nudge({ x: x * pixels, y: y * pixels }, isCommand);
    return true;
  }
  if (isCommand || x === 0) return false;
  const wasNudged = nudgeSelected(editor, actions, x);
  if (wasNudged !== undefined) return wasNudged;
  actions.transport.step(x * (isLarge ? SHIFT_SEEK_SECONDS : 1));
  return true;
}

const isPlayKey = ({ key, code, target }: KeyboardEvent) =>
  (key === ' ' || code === 'Space') && !isWritableEditableElement(target) && !isForPopup(target);

function handleKey(editor: Editor, session: SessionCommands, event: KeyboardEvent): boolean {
  const { key, target, altKey, shiftKey } = event;
  const actions = getActions(editor);
  if (event.defaultPrevented || event.isComposing) return false;
  const letter = letterOfKey(event);
  if (isUndoForEditor(event)) {
    if (letter === 'y' || shiftKey) session.redo();
    else session.undo();
    return true;
  }
  const isCommand = event.metaKey || event.ctrlKey;
  if (isCommand && letter === 's' && !altKey && !shiftKey && (!isForPopup(target) || belongsToPanelSheet(target))) {
    if (!event.repeat) session.save();
    return true;
  }
  if (isForPopup(target)) return false;
  if (key === 'Escape') return !isTypingIntoOverlay(editor, target) && goBack(editor, actions);
  if (isPlayKey(event)) {
    if (!event.repeat) actions.transport.togglePlay();
    return true;
  }
  if (altKey) return false;

  if (isEditableElement(target)) return false;

  const arrow = arrowDirections[key];
  if (arrow) return handleArrow(editor, arrow, isCommand, shiftKey);
  if (key === 'Backspace' || key === 'Delete') {
    // Ignores the repetitions of a held key, which would also delete what is selected next.
    if (event.repeat) return true;
    return key === 'Backspace' && !isCommand ? deleteSelected(editor, actions) : deleteOutright(editor, actions);
  }
  // Leaves Enter to a focused button, which the key must press.
  if (key === 'Enter' && editor.getView().isCropMode && !(target instanceof HTMLButtonElement)) {
    actions.crop.exit();
    return true;
  }
  return isCommand && !shiftKey && (LETTER_COMMANDS[letter]?.(editor, actions) ?? false);
}

/**
 * Removes the focus from a clicked control. Otherwise the next Enter or arrow key would go to the control instead of
 * the editor.
 */
function releaseFocus({ target }: PointerEvent): void {
  if (!(target instanceof Element) || isForPopup(target)) return;
  const control = target.closest<HTMLElement>('button, [role="button"], a[href], [tabindex]');
  if (!isEditableElement(control)) (control as HTMLElement | null)?.blur();
}

/** Handles the editor's keyboard shortcuts. Returns a function that ends this. */
export function listenForEditorKeys(editor: Editor, session: SessionCommands): () => void {
  const stop = new AbortController();
  const { signal } = stop;
  addEventListener('keydown', (event) => handleKey(editor, session, event) && event.preventDefault(), { signal });
  // Prevents the browser from pressing a focused button when Space is released.
  addEventListener('keyup', (event) => isPlayKey(event) && event.preventDefault(), { signal });
  addEventListener('pointerup', releaseFocus, { signal, capture: true });
  return () => stop.abort();
}
