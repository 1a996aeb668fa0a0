import type { ComponentType, ReactElement } from 'react';
import { acceleratorToKeyGlyphs } from '#shared/settings/shortcuts/key-glyphs.ts';
import { CAPTURE_TOOL_SHORTCUTS, type ShortcutReferenceItem } from '#shared/settings/shortcuts/shortcut-reference.ts';
import type { CaptureTool } from '../document/capture-store';
import { DraftInput, MarkerInput, type ToolInputProps } from './draft-input';
import { FreehandInput } from './freehand-input';
import { Glyph, INK, Outline, Tile } from './tool-glyph';

interface ToolDescription<Tool> {
  /** Name of the tool's button in the dock. */
  label: string;
  /** Text of the tooltip, if it differs from the label. */
  tooltip?: string;
  /** Name in the menu and in the panel of the tool's layers, if it differs from the label. */
  title?: string;
  icon: ReactElement;
  /** Component that handles the pointer over the frame while the tool is active. */
  Input?: ComponentType<ToolInputProps<Tool>>;
}

/** Descriptions of all tools for the dock, the menu and the canvas, in the order of the menu. */
export const captureTools: { [Tool in CaptureTool]: ToolDescription<Tool> } = {
  pointer: {
    label: 'Cursor',
    icon: (
      <Glyph>
        <path d="m4 3.5 14.5 6-6.2 2.6L9.8 18.5Z" fill="currentColor" stroke="currentColor" strokeWidth="2" />
      </Glyph>
    ),
  },
  rectangle: { label: 'Rectangle', icon: <Outline radius={5} />, Input: DraftInput },
  circle: { label: 'Circle', icon: <Outline radius={9} />, Input: DraftInput },
  line: {
    label: 'Line',
    icon: (
      <Tile>
        <path d="m6.5 15.5 9-9" />
      </Tile>
    ),
    Input: DraftInput,
  },
  arrow: {
    label: 'Arrow',
    icon: (
      <Tile>
        <path d="m6.5 15.5 9-9M9.5 6.5h6v6" />
      </Tile>
    ),
    Input: DraftInput,
  },
  text: {
    label: 'Text',
    icon: (
      <Tile>
        <path d="M7 7h8m-4 0v8.5" />
      </Tile>
    ),
  },
  numbered: {
    label: 'Number stamp',
    tooltip: 'Numbered marker',
    title: 'Numbered Marker',
    icon: (
      <Tile radius={10}>
        <path d="m8.8 8.6 2.7-1.9v8.6" />
      </Tile>
    ),
    Input: MarkerInput,
  },
  image: {
    label: 'Image overlay',
    tooltip: 'Image',
    title: 'Image',
    icon: (
      <Tile>
        <path d="m5.5 15.5 3.3-4.5 2.8 3.4 1.9-1.9 3 3Z" fill={INK} strokeWidth="1.2" />
        <circle cx="14" cy="7.6" r="1.7" fill={INK} stroke="none" />
      </Tile>
    ),
    Input: DraftInput,
  },
  blur: {
    label: 'Blur overlay',
    tooltip: 'Blur',
    title: 'Blur',
    icon: (
      <Tile>
        <path d="M7.5 5.5H11V11H5.5V7.5a2 2 0 0 1 2-2ZM11 11h5.5v3.5a2 2 0 0 1-2 2H11Z" fill={INK} stroke="none" />
        <path d="M11 5.5h3.5a2 2 0 0 1 2 2V11H5.5v3.5a2 2 0 0 0 2 2H11Z" fill={INK} stroke="none" opacity="0.25" />
      </Tile>
    ),
    Input: DraftInput,
  },
  ocr: {
    label: 'Select text',
    title: 'Select Text',
    icon: (
      <Tile>
        <path d="M6.5 8.7h9m-9 4.6H12" />
      </Tile>
    ),
  },
  annotation: {
    label: 'Free draw',
    tooltip: 'Annotation',
    title: 'Draw',
    icon: (
      <Tile>
        <path d="m6.2 15.8.7-3.2 6.2-6.2a1.77 1.77 0 0 1 2.5 2.5l-6.2 6.2Z" strokeWidth="1.5" />
      </Tile>
    ),
    Input: FreehandInput,
  },
};

export const CAPTURE_TOOL_IDS = Object.keys(captureTools) as CaptureTool[];

/** Returns the shortcut of a tool as it is displayed, such as "R" or "⇧L". Some tools have none. */
export function shortcutOf(tool: CaptureTool): string | undefined {
  const shortcuts: { [Tool in CaptureTool]?: ShortcutReferenceItem } = CAPTURE_TOOL_SHORTCUTS;
  return acceleratorToKeyGlyphs(shortcuts[tool]?.accelerator ?? '').join('') || undefined;
}
