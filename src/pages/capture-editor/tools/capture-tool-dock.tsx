/*
 * Draws the strip of tools and the global colour button, and keeps them in step with the editor
 * through store selectors. A click only calls the editor handle; the pressed state follows once
 * the store reports another active tool, so no button keeps a state of its own. Labels, icons and
 * shortcuts come from the shared tool table, which leaves only the order and the grouping to the
 * markup here.
 */
import { memo } from 'react';
import { useStore } from '#page-services/store';
import { DockCollapsible } from '#shared/dock-bar/dock-collapsible.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import type { CaptureTool } from '../document/capture-store';
import { captureTools, shortcutOf } from './capture-tools';
import { DockSlot } from './dock-slot';
import styles from './tool-dock.module.css';
import { ToolGroupButton } from './tool-group-button';

function ToolButton({ editor, tool }: { editor: CaptureEditorHandle; tool: CaptureTool }) {
  // Selects a boolean instead of the tool's id, so the result changes only for the button that is
  // left and the one that is chosen.
  const isActive = useStore(editor.store, ({ activeTool }) => activeTool === tool);
  // The tooltip falls back to the label: "blur" shows "Blur" while its accessible name stays "Blur
  // overlay", and "pointer" shows "Cursor" for both.
  const { label, tooltip = label, icon } = captureTools[tool];
  return (
    <DockSlot tooltip={tooltip} shortcut={shortcutOf(tool)} isActive={isActive}>
      <button
        type="button"
        className={styles.button}
        aria-label={label}
        aria-pressed={isActive}
        onClick={() => editor.selectTool(tool)}
      >
        {icon}
      </button>
    </DockSlot>
  );
}

function GlobalColorButton({ editor }: { editor: CaptureEditorHandle }) {
  const color = useStore(editor.store, ({ data }) => data.globalColor);
  const hasSelection = useStore(editor.store, ({ selectedLayers }) => selectedLayers.length > 0);
  // A selected layer overrides the panel flag. The button then looks unpressed even while
  // `isColorPanelOpen` is still true, and is pressed again when the selection becomes empty.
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

/** Strip of tools under the canvas, with a button for the colour of new layers. */
export const CaptureToolDock = memo(function CaptureToolDock({ editor }: { editor: CaptureEditorHandle }) {
  // Read here for the two group buttons, which take the active tool as a prop; the single buttons
  // subscribe for themselves.
  const activeTool = useStore(editor.store, (state) => state.activeTool);
  const hasOcrText = useStore(editor.view, (view) => view.hasOcrText);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the tools aren't part of a form
    <div className={styles.dock} role="group" aria-label="Tools">
      <div className={styles.strip}>
        <ToolButton editor={editor} tool="pointer" />
        <span className={styles.divider} />
        <ToolGroupButton tools={['rectangle', 'circle']} activeTool={activeTool} onSelect={editor.selectTool} />
        <ToolGroupButton tools={['line', 'arrow']} activeTool={activeTool} onSelect={editor.selectTool} />
        <ToolButton editor={editor} tool="text" />
        <ToolButton editor={editor} tool="image" />
        <ToolButton editor={editor} tool="annotation" />
        <ToolButton editor={editor} tool="numbered" />
        <ToolButton editor={editor} tool="blur" />
        <div className={styles.textSection}>
          <DockCollapsible expanded={hasOcrText} marginRight={0} gap={0}>
            <span className={styles.divider} />
            <ToolButton editor={editor} tool="ocr" />
          </DockCollapsible>
        </div>
      </div>
      <span className={styles.divider} />
      <GlobalColorButton editor={editor} />
    </div>
  );
});
