import { EventEmitter } from 'node:events';
import type { Tray as ElectronTray } from 'electron';
import type { DesktopTray } from '../desktop-records';
import { desktop } from '../desktop-state';
import type { Menu } from './menu';
import { NativeImage } from './native-image';

type TrayPart = Pick<
  ElectronTray,
  'destroy' | 'isDestroyed' | 'setToolTip' | 'setTitle' | 'getTitle' | 'popUpContextMenu'
>;

/** An icon in the menu bar. A click on it opens its menu, or is told to the application when it has none. */
export class Tray extends EventEmitter implements TrayPart {
  private readonly id = desktop.nextId();
  /** Kept alive here: the desktop knows its items by number only. */
  private menu: Menu | null = null;
  private readonly clicked = (id: number) => id === this.id && this.emit('click', {}, {}, {});

  constructor(image: NativeImage | string) {
    super();
    const picture = typeof image === 'string' ? NativeImage.fromPath(image) : image;
    const record = { id: this.id, toolTip: '', title: '', menu: [], ...describeImage(picture) };
    desktop.change('trays', [...desktop.state.trays, record]);
    desktop.on('trayClicked', this.clicked);
  }

  private change(fields: Partial<DesktopTray>): void {
    desktop.change(
      'trays',
      desktop.state.trays.map((tray) => (tray.id === this.id ? { ...tray, ...fields } : tray)),
    );
  }

  setImage(image: NativeImage | string): void {
    this.change(describeImage(typeof image === 'string' ? NativeImage.fromPath(image) : image));
  }
  setToolTip(toolTip: string): void {
    this.change({ toolTip });
  }
  setTitle(title: string): void {
    this.change({ title });
  }
  getTitle = () => desktop.state.trays.find(({ id }) => id === this.id)?.title ?? '';
  setContextMenu(menu: Menu | null): void {
    this.menu = menu;
    this.change({ menu: this.menu?.describe() ?? [] });
  }
  popUpContextMenu(): void {
    this.emit('click', {}, {}, {});
  }

  isDestroyed = () => !desktop.state.trays.some(({ id }) => id === this.id);
  destroy(): void {
    desktop.off('trayClicked', this.clicked);
    desktop.change(
      'trays',
      desktop.state.trays.filter(({ id }) => id !== this.id),
    );
  }
}

const describeImage = (image: NativeImage) => ({ image: image.toDataURL(), isTemplateImage: image.isTemplateImage() });
