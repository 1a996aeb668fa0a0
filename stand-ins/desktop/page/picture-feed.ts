import type { WebSocket } from 'ws';
import type { CapturedScreen } from '../captured-screen/captured-screen';
import { watchScreen } from '../captured-screen/screen-pictures';
import type { WindowPicture } from '../desktop-records';
import type { Desktop } from '../desktop-state';

const SCREEN = 0;

interface Viewer {
  /** Windows of which it has not seen the newest picture. */
  due: Set<number>;
  isSending: boolean;
}

/** Sends the pictures of the windows and of the captured screen to everybody who watches, and makes none otherwise. */
export class PictureFeed {
  private readonly viewers = new Map<WebSocket, Viewer>();
  private readonly newest = new Map<number, Uint8Array>();
  private stop: (() => void) | null = null;

  constructor(
    private readonly desktop: Desktop,
    private readonly screen: Pick<CapturedScreen, 'display' | 'width' | 'height'> | null,
  ) {}

  /** Returns the way to end it. */
  sendTo(viewer: WebSocket): () => void {
    this.viewers.set(viewer, { due: new Set(this.newest.keys()), isSending: false });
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
    const receive = ({ windowId, png }: WindowPicture) => this.receive(windowId, png);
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

  /** One picture at a time, so that a slow viewer skips pictures and always gets the newest. */
  private send(socket: WebSocket): void {
    const viewer = this.viewers.get(socket);
    const id = [...(viewer?.due ?? [])].find((id) => this.newest.has(id));
    if (!viewer || viewer.isSending || id === undefined) return;
    viewer.due.delete(id);
    viewer.isSending = true;
    const head = Buffer.alloc(4);
    head.writeUInt32BE(id);
    socket.send(Buffer.concat([head, this.newest.get(id)!]), () => {
      viewer.isSending = false;
      this.send(socket);
    });
  }
}
