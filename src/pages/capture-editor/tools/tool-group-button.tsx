import { Menu } from '@base-ui/react/menu';
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { CaptureTool } from '../document/capture-editor-reducer';
import { DockSlot } from './dock-slot';
import type { DockToolGroup } from './dock-tools';
import styles from './tool-dock.module.css';
import { toolIcons } from './tool-icons';

interface ToolGroupButtonProps {
  options: DockToolGroup;
  activeTool: CaptureTool;
  onSelect: (tool: CaptureTool) => void;
}

/** Related tools behind one button, which shows the active one or else the one last chosen from its menu. */
export function ToolGroupButton({ options, activeTool, onSelect }: ToolGroupButtonProps) {
  const slot = useRef<HTMLDivElement>(null);
  const [remembered, setRemembered] = useState(options[0]);
  const [isOpen, setOpen] = useState(false);
  const shown = options.find(({ id }) => id === activeTool) ?? remembered;
  const isActive = shown.id === activeTool;

  return (
    <Menu.Root modal={false} open={isOpen} onOpenChange={setOpen}>
      <DockSlot ref={slot} tooltip={isOpen ? null : shown.label} shortcut={shown.shortcut} isActive={isActive}>
        <button
          type="button"
          className={styles.groupButton}
          aria-label={shown.label}
          aria-pressed={isActive}
          onClick={() => onSelect(shown.id)}
        >
          {toolIcons[shown.id]}
        </button>
        <Menu.Trigger className={styles.chevron} aria-label={`Choose ${shown.label} tool`}>
          <ChevronDown size={12} strokeWidth={3} aria-hidden />
        </Menu.Trigger>
      </DockSlot>
      <Menu.Portal>
        <Menu.Positioner anchor={slot} side="top" sideOffset={10} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup render={<PanelSurface tone="floating" />} className={styles.menu}>
            {options.map((option) => (
              <Menu.Item
                key={option.id}
                className={styles.menuItem}
                aria-label={option.label}
                data-active={option === shown ? '' : undefined}
                onClick={() => {
                  setRemembered(option);
                  onSelect(option.id);
                }}
              >
                {toolIcons[option.id]}
                {option.label}
                <kbd>{option.shortcut}</kbd>
              </Menu.Item>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
