/*
 * Combines a button that selects the shown tool with a chevron that opens a menu of the whole
 * group. The shown tool is derived at each render from the active tool and a remembered choice,
 * and supplies the label, icon and shortcut. Choosing from the menu updates the memory and selects
 * the tool in one step.
 */
import { Menu } from '@base-ui/react/menu';
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { CaptureTool } from '../document/capture-store';
import { captureTools, shortcutOf } from './capture-tools';
import { DockSlot } from './dock-slot';
import styles from './tool-dock.module.css';

interface ToolGroupButtonProps {
  /**
   * Has at least one entry, because the first one is shown until another is chosen.
   */
  tools: readonly [CaptureTool, ...CaptureTool[]];
  activeTool: CaptureTool;
  onSelect: (tool: CaptureTool) => void;
}

/** Button for related tools. It shows the active one, or else the one last chosen from its menu. */
export function ToolGroupButton({ tools, activeTool, onSelect }: ToolGroupButtonProps) {
  // Anchors the menu to the whole slot instead of the small chevron that opens it.
  const slot = useRef<HTMLDivElement>(null);
  const [remembered, setRemembered] = useState(tools[0]);
  // Kept here and not inside the menu, because the tooltip has to give way while the menu is open.
  const [isOpen, setOpen] = useState(false);
  const { trigger, finalFocus } = useTriggerFocusReturn();
  // For line and arrow with arrow remembered: if text is active, arrow is shown unpressed; if line
  // is active, line is shown pressed. The memory stays at arrow, so going back to text shows arrow
  // again.
  const shown = tools.includes(activeTool) ? activeTool : remembered;
  const isActive = shown === activeTool;
  const { label, icon } = captureTools[shown];

  return (
    <Menu.Root modal={false} open={isOpen} onOpenChange={setOpen}>
      <DockSlot ref={slot} tooltip={isOpen ? null : label} shortcut={shortcutOf(shown)} isActive={isActive}>
        <button
          type="button"
          className={styles.groupButton}
          aria-label={label}
          aria-pressed={isActive}
          onClick={() => onSelect(shown)}
        >
          {icon}
        </button>
        <Menu.Trigger ref={trigger} className={styles.chevron} aria-label={`Choose ${label} tool`}>
          <ChevronDown size={12} strokeWidth={3} aria-hidden />
        </Menu.Trigger>
      </DockSlot>
      <Menu.Portal>
        <Menu.Positioner anchor={slot} side="top" sideOffset={10} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup render={<PanelSurface tone="floating" />} className={styles.menu} finalFocus={finalFocus}>
            {tools.map((tool) => (
              <Menu.Item
                key={tool}
                className={styles.menuItem}
                aria-label={captureTools[tool].label}
                data-active={tool === shown ? '' : undefined}
                onClick={() => {
                  // Without this, the button would fall back to the earlier choice as soon as a
                  // tool outside the group becomes active.
                  setRemembered(tool);
                  onSelect(tool);
                }}
              >
                {captureTools[tool].icon}
                {captureTools[tool].label}
                <kbd>{shortcutOf(tool)}</kbd>
              </Menu.Item>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
