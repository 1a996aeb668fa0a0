import { type BrowserWindow, type Display, screen } from 'electron';
import { isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { showWithoutFocus } from '../floating-window';
import { createSelectionOverlay, disableInput, enableInput, OVERLAY_IDLE_TEARDOWN_MS } from './selection-overlay';

const sendBounds = (overlay: BrowserWindow) => sendToPage(overlay.webContents, 'overlay-bounds', overlay.getBounds());

/**
 * Manages the overlays of one picker. Each display needs its own, because a window that spans several displays is drawn
 * on only one of them.
 */
export class PickerOverlays {
  private readonly byDisplay = new Map<number, BrowserWindow>();
  private isOpen = false;
  private idleTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly page: { route: string; title: string },
    private readonly events: {
      /** Called if the picker's last overlay closes unexpectedly, for instance because its page has crashed. */
      handleLost: () => void;
      handleClosed?: () => void;
    },
  ) {}

  get isShown(): boolean {
    return this.isOpen;
  }

  open(takesKeyboard: boolean): void {
    clearTimeout(this.idleTimer);
    this.isOpen = true;
    this.matchDisplays();
    for (const overlay of this.byDisplay.values()) {
      enableInput(overlay);
      // Shows the picker's overlay without the focus. It receives the first click anyway, and Escape is a global
      // shortcut of the dock.
      showWithoutFocus(overlay);
      if (!overlay.webContents.isLoading()) sendBounds(overlay);
    }
    if (takesKeyboard) {
      const overlay = this.byDisplay.get(screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).id);
      overlay?.focus();
      overlay?.webContents.focus();
    }
    services.shell.ensureDockIcon('picker-opened');
  }

  /** Hides the picker's overlays and keeps them for the next use. */
  hide(): void {
    this.isOpen = false;
    for (const overlay of this.byDisplay.values()) {
      disableInput(overlay);
      overlay.hide();
    }
    clearTimeout(this.idleTimer);
    if (this.byDisplay.size > 0) this.idleTimer = setTimeout(() => this.close(), OVERLAY_IDLE_TEARDOWN_MS);
  }

  close(): void {
    clearTimeout(this.idleTimer);
    this.isOpen = false;
    for (const displayId of [...this.byDisplay.keys()]) this.remove(displayId);
    this.events.handleClosed?.();
    services.shell.ensureDockIcon('picker-closed');
  }

  private matchDisplays(): void {
    const displays = screen.getAllDisplays();
    for (const displayId of [...this.byDisplay.keys()]) {
      if (!displays.some(({ id }) => id === displayId)) this.remove(displayId);
    }
    for (const display of displays) {
      const overlay = this.byDisplay.get(display.id);
      // Fits an existing overlay to its display, because the user may have rearranged the displays.
      if (overlay) overlay.setBounds(display.bounds, false);
      else this.byDisplay.set(display.id, this.create(display));
    }
  }

  private create(display: Display): BrowserWindow {
    const overlay = createSelectionOverlay(display, this.page);
    overlay.webContents.on('did-finish-load', () => sendBounds(overlay));
    overlay.once('closed', () => {
      if (this.byDisplay.get(display.id) !== overlay) return;
      this.byDisplay.delete(display.id);
      if (this.isOpen && this.byDisplay.size === 0) this.events.handleLost();
    });
    return overlay;
  }

  private remove(displayId: number): void {
    const overlay = this.byDisplay.get(displayId);
    this.byDisplay.delete(displayId);
    if (!isLiveWindow(overlay)) return;
    disableInput(overlay);
    overlay.close();
  }
}
