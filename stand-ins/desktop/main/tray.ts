import type { Tray as ElectronTray } from 'electron';
import type { DesktopTray } from '../desktop-records';
import { desktop } from '../desktop-state';
import type { Menu } from './menu';
import type { NativeImage } from './native-image';

/** An icon in the menu bar with a menu. */
export class Tray implements Pick<ElectronTray, 'destroy' | 'setToolTip'> {
  private readonly id = desktop.nextId();
  /**
   * Menu of the icon. Kept here to prevent its garbage collection, because the desktop only knows the ids of its items.
   */
  private menu: Menu | null = null;

  constructor(image: NativeImage) {
    const picture = { image: image.toDataURL(), isTemplateImage: image.isTemplateImage() };
    desktop.change('trays', [...desktop.state.trays, { id: this.id, toolTip: '', menu: [], ...picture }]);
  }

  private change(fields: Partial<DesktopTray>): void {
    desktop.change(
      'trays',
      desktop.state.trays.map((tray) => (tray.id === this.id ? { ...tray, ...fields } : tray)),
    );
  }

  setToolTip(toolTip: string): void {
    this.change({ toolTip });
  }
  setContextMenu(menu: Menu | null): void {
    this.menu = menu;
    this.change({ menu: this.menu?.describe() ?? [] });
  }

  destroy(): void {
    desktop.change(
      'trays',
      desktop.state.trays.filter(({ id }) => id !== this.id),
    );
  }
}
