import './capture-preview-page.css';
import { LumarekLogo } from '#ui-kit/lumarek-logo';
import { PanelSurface } from '#ui-kit/panel-surface';
import { showPage } from '#ui-kit/show-page';

showPage(
  <PanelSurface tone="floating" className="card">
    <LumarekLogo size={32} />
  </PanelSurface>,
);
