/*
 * Renders the dropdown menu of the app, from which the user starts a recording or a capture,
 * uploads a video, opens a project or reaches an external page. The two dock entries go through
 * the page bridge, the others through imported helpers. Nothing is kept here: the one value read
 * is the preferred shortcut style, and it changes the labels alone.
 */
import { Menu } from '@base-ui/react/menu';
import type { ReactNode } from 'react';
import { getPageBridge } from '#page-services/page-bridge';
import { useAppPreferences } from '#page-services/preferences/use-app-preferences';
import { CONTACT_URL, FEEDBACK_URL, openExternalLink } from '#page-services/window/external-links';
import { uploadVideo } from '#page-services/window/upload-video';
import { CaptureIcon, RecordIcon } from '#shared/dock-bar/icons/dock-icons.tsx';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { AppMenuButton } from '#ui-kit/menus/app-menu-button.tsx';
import menuStyles from '#ui-kit/menus/app-menu-dropdown.module.css';
import { stacking } from '#ui-kit/stacking.ts';
import { chooseAndOpenProject } from '../projects/choose-and-open-project';

interface LibraryAppMenuRowProps {
  label: string;
  icon?: ReactNode;
  /**
   * Text at the end of the row. The row shows it but doesn't listen for the keys.
   */
  shortcut?: string;
  onSelect: () => void;
}

/**
 * Rows with an icon get a fixed height of 42 px, while the others keep the height from the
 * stylesheet.
 */
const LibraryAppMenuRow = ({ label, icon, shortcut, onSelect }: LibraryAppMenuRowProps) => (
  <Menu.Item className={menuStyles.item} style={icon ? { height: 42 } : undefined} onClick={() => onSelect()}>
    {icon}
    {label}
    {shortcut && <span className={menuStyles.mark}>{shortcut}</span>}
  </Menu.Item>
);

export function LibraryAppMenu() {
  const { globalShortcutStyle } = useAppPreferences().preferences;
  // With the style 'command', digit 1 gives "⌘⇧1". Any other style gives "⌥⇧1".
  const formatDockShortcutLabel = (digit: number) => `${globalShortcutStyle === 'command' ? '⌘' : '⌥'}⇧${digit}`;
  // Takes the mode while rendering and returns the click handler, so the bridge isn't called
  // before the click.
  const openDock = (mode: 'record' | 'capture') => () => void getPageBridge().dashboardOpenDock(mode);
  // The menu isn't modal, so the page behind it can still be used while it is open. The portal
  // takes the popup out of the sidebar's element, which is why it needs its own z-index.
  return (
    <Menu.Root modal={false}>
      <Menu.Trigger render={<AppMenuButton app="clip" />} />
      <Menu.Portal>
        <Menu.Positioner align="end" sideOffset={10} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup render={<PanelSurface tone="floating" />} className={menuStyles.menu}>
            <LibraryAppMenuRow
              label="Record"
              icon={<RecordIcon size={20} />}
              shortcut={formatDockShortcutLabel(1)}
              onSelect={openDock('record')}
            />
            <LibraryAppMenuRow
              label="Capture"
              icon={<CaptureIcon size={20} />}
              shortcut={formatDockShortcutLabel(2)}
              onSelect={openDock('capture')}
            />
            <Menu.Separator className={menuStyles.separator} />
            <LibraryAppMenuRow label="Upload Video" onSelect={uploadVideo} />
            <LibraryAppMenuRow label="Open Project" onSelect={chooseAndOpenProject} />
            <Menu.Separator className={menuStyles.separator} />
            <LibraryAppMenuRow label="Contact" onSelect={() => openExternalLink(CONTACT_URL)} />
            <LibraryAppMenuRow label="Feedback" onSelect={() => openExternalLink(FEEDBACK_URL)} />
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}
