import type { WebSocket } from 'ws';
import type { CapturedScreen } from '../captured-screen/captured-screen';
import { watchScreen } from '../captured-screen/screen-pictures';
import type { WindowPicture } from '../desktop-records';
import type { Desktop } from '../desktop-state';
import { binaryMessage } from './binary-message';
import { SCREEN } from './desktop-connection';

/**
 * Most pictures sent to a viewer without confirmation: one on its way while the other is decoded. More would wait in
 * network buffers and arrive late.
 */
const MOST_UNCONFIRMED = 2;

interface Viewer {
  /** Ids of the windows whose newest picture hasn't been sent to the viewer yet. */
  due: Set<number>;
  /** Number of pictures that were sent, but not yet shown. */
  unconfirmed: number;
}

/**
 * Sends pictures of the windows and of the X screen behind them to all viewers. Without viewers, no pictures are made.
 */
export class PictureFeed {
  private readonly viewers = new Map<WebSocket, Viewer>();
  private readonly newest = new Map<number, Uint8Array>();
  private stop: (() => void) | null = null;

  constructor(
    private readonly desktop: Desktop,
    private readonly screen: Pick<CapturedScreen, 'display' | 'width' | 'height'> | null,
  ) {}

  /** Adds a viewer. Returns a function that removes it. */
  sendTo(viewer: WebSocket): () => void {
    this.viewers.set(viewer, { due: new Set(this.newest.keys()), unconfirmed: 0 });
    this.stop ??= this.start();
    this.send(viewer);
    return () => {
      this.viewers.delete(viewer);
      if (this.viewers.size > 0) return;
      this.stop?.();
      this.stop = null;
      this.newest.clear();
    };
  }

  private start(): () => void {
    const receive = ({ windowId, file }: WindowPicture) => this.receive(windowId, file);
    const forgetClosed = (section: string) => {
      if (section !== 'windows') return;
      const open = new Set(this.desktop.state.windows.map(({ id }) => id));
      for (const id of this.newest.keys()) if (id !== SCREEN && !open.has(id)) this.newest.delete(id);
    };
    this.desktop.on('picture', receive);
    this.desktop.on('changed', forgetClosed);
    const stopWindows = this.desktop.watch();
    const stopScreen = this.screen && watchScreen(this.screen, (jpeg) => this.receive(SCREEN, jpeg));
    return () => {
      this.desktop.off('picture', receive);
      this.desktop.off('changed', forgetClosed);
      stopWindows();
      stopScreen?.();
    };
  }

  private receive(id: number, picture: Uint8Array): void {
    this.newest.set(id, picture);
    for (const [viewer, { due }] of this.viewers) {
      due.add(id);
      this.send(viewer);
    }
  }

  /** Called when a viewer has shown a picture and is ready for another. */
  confirm(socket: WebSocket): void {
    const viewer = this.viewers.get(socket);
    if (viewer) viewer.unconfirmed = Math.max(0, viewer.unconfirmed - 1);
    this.send(socket);
  }

  /** Sends the pictures that are due. A slow viewer skips some, but always gets the newest. */
  private send(socket: WebSocket): void {
    const viewer = this.viewers.get(socket);
    for (const id of viewer?.due ?? []) {
      if (!viewer || viewer.unconfirmed >= MOST_UNCONFIRMED) return;
      viewer.due.delete(id);
      const picture = this.newest.get(id);
      if (!picture) continue;
      viewer.unconfirmed += 1;
      socket.send(binaryMessage(id, picture));
    }
  }
}
