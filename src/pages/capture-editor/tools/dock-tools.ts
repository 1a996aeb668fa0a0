/*
 * Describes the dock's tools as plain data, split into the pointer, two groups, a list of single
 * tools and the text tool.
 */
import type { CaptureTool } from '../document/capture-editor-reducer';

export interface DockToolOption {
  id: CaptureTool;
  label: string;
  /** When the tooltip doesn't say the label. */
  tooltipLabel?: string;
  /**
   * Holds the glyphs for display, such as "⇧L", not a key binding.
   */
  shortcut?: string;
}

/**
 * The tuple type requires a first option, so `group[0]` is never undefined to the compiler.
 */
export type DockToolGroup = readonly [DockToolOption, ...DockToolOption[]];

export const POINTER_TOOL: DockToolOption = { id: 'pointer', label: 'Cursor', shortcut: 'V' };

export const SHAPE_TOOL_OPTIONS: DockToolGroup = [
  { id: 'rectangle', label: 'Rectangle', shortcut: 'R' },
  { id: 'circle', label: 'Circle', shortcut: 'O' },
];

export const LINE_TOOL_OPTIONS: DockToolGroup = [
  { id: 'line', label: 'Line', shortcut: 'L' },
  { id: 'arrow', label: 'Arrow', shortcut: '⇧L' },
];

export const DOCK_TOOL_OPTIONS: readonly DockToolOption[] = [
  { id: 'text', label: 'Text', shortcut: 'T' },
  { id: 'image', label: 'Image overlay', tooltipLabel: 'Image', shortcut: 'I' },
  { id: 'annotation', label: 'Free draw', tooltipLabel: 'Annotation', shortcut: 'D' },
  { id: 'numbered', label: 'Number stamp', tooltipLabel: 'Numbered marker', shortcut: 'N' },
  { id: 'blur', label: 'Blur overlay', tooltipLabel: 'Blur', shortcut: 'B' },
];

/**
 * Has no shortcut, so code that reads these options has to allow for undefined.
 */
export const SELECT_TEXT_TOOL: DockToolOption = { id: 'ocr', label: 'Select text' };
