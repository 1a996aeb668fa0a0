/*
 * Maps a key press and the editor's current state to a command, which the caller runs. The first
 * matching rule wins, so the order of the checks decides what a key means. The keyboard hook
 * suppresses the browser's default only if a command comes back.
 */
import { toFractions } from '#shared/boxes/unit-geometry.ts';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { letterOfKey } from '#ui-kit/letter-of-key.ts';
import { CAPTURE_TOOL_IDS, shortcutOf } from '../tools/capture-tools';
import type { CaptureEditorHandle } from './capture-editor-handle';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

const findTool = (shortcut: string) => CAPTURE_TOOL_IDS.find((tool) => shortcutOf(tool) === shortcut);

type Command = () => void;

function findCommandShortcut(editor: CaptureEditorHandle, letter: string, shiftKey: boolean): Command | null {
  const hasSelection = editor.store.getState().selectedLayers.length > 0;
  // Store and editor methods are returned unbound and called without a receiver, so they must not
  // rely on `this`.
  if (letter === 'y' || (letter === 'z' && shiftKey)) return editor.store.redo;
  if (letter === 'z') return editor.store.undo;
  if (shiftKey) return null;
  if (letter === 'x' && hasSelection) return editor.cutSelection;
  // While text is selected on the page, the key is left to the browser, which then copies that
  // text.
  if (letter === 'c' && hasSelection && !globalThis.getSelection?.()?.toString()) return editor.copySelection;
  if (letter === 'v' && editor.canPaste()) return editor.pasteLayers;
  return null;
}

/** Returns the command for Escape, which leaves the crop, then the tool, then the selection. */
function findEscape(editor: CaptureEditorHandle): Command | null {
  const { activeTool, selectedLayers } = editor.store.getState();
  if (editor.view.getState().cropMode) return editor.exitCropMode;
  if (activeTool !== 'pointer') return () => editor.store.setActiveTool('pointer');
  return selectedLayers.length > 0 ? editor.clearSelection : null;
}

/** Returns the command for a key in the editor's current state, or null if the page should handle the key. */
export function findShortcut(editor: CaptureEditorHandle, press: KeyPress): Command | null {
  const { cropMode, metrics, isSaving } = editor.view.getState();
  const hasSelection = editor.store.getState().selectedLayers.length > 0;
  const hasCommandKey = press.metaKey || press.ctrlKey;
  if (isSaving) return null;
  if (press.key === 'Escape') return findEscape(editor);
  if (press.key === 'Enter') return cropMode ? editor.exitCropMode : null;
  if (press.key === 'Backspace' || press.key === 'Delete') return hasSelection ? editor.deleteSelection : null;
  // Comes after Escape, Enter and the delete keys, which therefore work with Alt held, too.
  if (press.altKey) return null;

  const stepPx = readArrowStep(press);
  // An open crop takes the arrow keys before the selected layers do. It gets the step in pixels,
  // whereas layers get it as fractions of the canvas.
  if (stepPx && cropMode) return () => editor.nudgeCrop(stepPx, hasCommandKey);
  if (stepPx && hasSelection && metrics)
    return () => editor.nudgeSelection(toFractions(stepPx, metrics), hasCommandKey);

  const letter = letterOfKey(press);
  if (hasCommandKey) return findCommandShortcut(editor, letter, press.shiftKey);
  // Shift with B looks for a tool with the shortcut ⇧B first and falls back to the one with B.
  const tool = (press.shiftKey && findTool(`⇧${letter.toUpperCase()}`)) || findTool(letter.toUpperCase());
  return tool ? () => editor.selectTool(tool) : null;
}
