import type { DesktopConnection } from '../desktop-connection';

interface Target {
  canvas: HTMLCanvasElement | null;
  newest: ImageBitmap | null;
  /**
   * Number of received pictures. A small picture can be decoded before an older, larger one, which must then be
   * dropped.
   */
  received: number;
  drawn: number;
}

/** Draws incoming pictures into the windows' canvases, without React. */
export class WindowPictures {
  private readonly targets = new Map<number, Target>();

  constructor(connection: DesktopConnection) {
    connection.onPicture((windowId, picture) => this.receive(windowId, picture));
  }

  /** Sets the canvas of a window; used as its `ref`. */
  attach(windowId: number, canvas: HTMLCanvasElement | null): void {
    const target = this.target(windowId);
    target.canvas = canvas;
    this.draw(target);
  }

  /** Frees the pictures of closed windows. */
  keepOnly(windowIds: number[]): void {
    for (const [id, { newest }] of this.targets) {
      if (windowIds.includes(id)) continue;
      newest?.close();
      this.targets.delete(id);
    }
  }

  private target(windowId: number): Target {
    const target = this.targets.get(windowId) ?? { canvas: null, newest: null, received: 0, drawn: 0 };
    this.targets.set(windowId, target);
    return target;
  }

  private async receive(windowId: number, picture: Uint8Array<ArrayBuffer>): Promise<void> {
    const target = this.target(windowId);
    target.received += 1;
    const order = target.received;
    const bitmap = await createImageBitmap(new Blob([picture]));
    if (order < target.drawn) return bitmap.close();
    target.drawn = order;
    target.newest?.close();
    target.newest = bitmap;
    this.draw(target);
  }

  private draw({ canvas, newest }: Target): void {
    if (!canvas || !newest) return;
    if (canvas.width !== newest.width) canvas.width = newest.width;
    if (canvas.height !== newest.height) canvas.height = newest.height;
    const context = canvas.getContext('2d')!;
    context.globalCompositeOperation = 'copy';
    context.drawImage(newest, 0, 0);
  }
}
