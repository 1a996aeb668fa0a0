import './dock-page.css';
import { useEffect, useState } from 'react';
import type { DockShortcutCommand } from '#contracts/dock';
import { getPageBridge } from '#page-services/page-bridge';
import { Logo } from '#ui-kit/logo';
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
    <div className="dock panel" role="status">
      <Logo size={22} />
      <strong>Lumarek {version}</strong>
      <span className={version ? 'connection connected' : 'connection'}>{version ? 'Connected' : 'Connecting…'}</span>
      {command && <span className="quiet">{command.replaceAll('-', ' ')}</span>}
    </div>
  );
}

showPage(<DockPage />);
