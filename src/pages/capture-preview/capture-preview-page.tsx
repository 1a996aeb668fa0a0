import './capture-preview-page.css';
import { Logo } from '#ui-kit/logo';
import { showPage } from '#ui-kit/show-page';

showPage(
  <div className="card panel">
    <Logo size={32} />
  </div>,
);
