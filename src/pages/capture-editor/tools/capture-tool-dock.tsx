import { memo } from 'react';
import { useStore } from '#page-services/store';
import { DockCollapsible } from '#shared/dock-bar/dock-collapsible.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { DockSlot } from './dock-slot';
import {
  DOCK_TOOL_OPTIONS,
  type DockToolOption,
  LINE_TOOL_OPTIONS,
  POINTER_TOOL,
  SELECT_TEXT_TOOL,
  SHAPE_TOOL_OPTIONS,
} from './dock-tools';
import styles from './tool-dock.module.css';
import { ToolGroupButton } from './tool-group-button';
import { toolIcons } from './tool-icons';

function ToolButton({ editor, tool }: { editor: CaptureEditorHandle; tool: DockToolOption }) {
  const isActive = useStore(editor.store, ({ activeTool }) => activeTool === tool.id);
  return (
    <DockSlot tooltip={tool.tooltipLabel ?? tool.label} shortcut={tool.shortcut} isActive={isActive}>
      <button
        type="button"
        className={styles.button}
        aria-label={tool.label}
        aria-pressed={isActive}
        onClick={() => editor.selectTool(tool.id)}
      >
        {toolIcons[tool.id]}
      </button>
    </DockSlot>
  );
}

function GlobalColorButton({ editor }: { editor: CaptureEditorHandle }) {
  const color = useStore(editor.store, ({ data }) => data.globalColor);
  const hasSelection = useStore(editor.store, ({ selectedLayers }) => selectedLayers.length > 0);
  const isOpen = useStore(editor.view, ({ isColorPanelOpen }) => isColorPanelOpen && !hasSelection);
  return (
    <div className={styles.strip} data-active={isOpen ? '' : undefined}>
      <DockSlot tooltip="Global color" isActive={isOpen}>
        <button
          type="button"
          className={styles.colorButton}
          aria-label="Global color"
          aria-pressed={isOpen}
          onClick={editor.toggleColorPanel}
        >
          <span className={styles.rainbow} style={{ color }} />
        </button>
      </DockSlot>
    </div>
  );
}

/** The strip of tools under the canvas, and the button of the colour that they draw with. */
export const CaptureToolDock = memo(function CaptureToolDock({ editor }: { editor: CaptureEditorHandle }) {
  const activeTool = useStore(editor.store, (state) => state.activeTool);
  const hasOcrText = useStore(editor.view, (view) => view.hasOcrText);
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
    <div className={styles.dock} role="group" aria-label="Tools">
      <div className={styles.strip}>
        <ToolButton editor={editor} tool={POINTER_TOOL} />
        <span className={styles.divider} />
        <ToolGroupButton options={SHAPE_TOOL_OPTIONS} activeTool={activeTool} onSelect={editor.selectTool} />
        <ToolGroupButton options={LINE_TOOL_OPTIONS} activeTool={activeTool} onSelect={editor.selectTool} />
        {DOCK_TOOL_OPTIONS.map((tool) => (
          <ToolButton key={tool.id} editor={editor} tool={tool} />
        ))}
        <div className={styles.textSection}>
          <DockCollapsible expanded={hasOcrText} marginRight={0} gap={0}>
            <span className={styles.divider} />
            <ToolButton editor={editor} tool={SELECT_TEXT_TOOL} />
          </DockCollapsible>
        </div>
      </div>
      <span className={styles.divider} />
      <GlobalColorButton editor={editor} />
    </div>
  );
});
