import './dock-page.css';
import { useEffect, useState } from 'react';
import type { DockShortcutCommand } from '#contracts/dock';
import { getPageBridge } from '#page-services/page-bridge';
import { LumarekLogo } from '#ui-kit/lumarek-logo';
import { PanelSurface } from '#ui-kit/panel-surface';
import { showPage } from '#ui-kit/show-page';

function DockPage() {
  const [version, setVersion] = useState<string>();
  const [command, setCommand] = useState<DockShortcutCommand>();

  useEffect(() => {
    const bridge = getPageBridge();
    bridge.getAppVersion().then(setVersion);
    bridge.reportDockSurfaceMounted('dock');
    return bridge.onDockShortcutCommand(setCommand);
  }, []);

  return (
    <PanelSurface tone="floating" className="dock" role="status">
      <LumarekLogo size={22} />
      <strong>Lumarek {version}</strong>
      <span className={version ? 'connection connected' : 'connection'}>{version ? 'Connected' : 'Connecting…'}</span>
      {command && <span className="command">{command.replaceAll('-', ' ')}</span>}
    </PanelSurface>
  );
}

showPage(<DockPage />);
