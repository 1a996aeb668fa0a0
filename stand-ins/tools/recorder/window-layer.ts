import { closeSync, ftruncateSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Transformer } from '@napi-rs/image';
import type { Rectangle } from '../../desktop/desktop-records';
import type { DesktopConnection } from '../../desktop/page/desktop-connection';
import { capturedWindows, drawWindows } from '../application-windows';
import { connectDesktop } from '../connect-desktop';
import { toScreenPixels } from '../screen-geometry';
import type { SystemState } from '../system-state';

const HEAD_LENGTH = 12;
/**
 * Pause between two pictures of the application's windows. It is short, so that strokes drawn on the screen look
 * smooth.
 */
const REST_MS = 15;

/** Writes the application's windows over a recorded part of the screen to a file, which the recording program reads. */
export class WindowLayer {
  readonly file: number;
  private readonly size: { width: number; height: number };
  private side = 0;

  constructor(
    private readonly system: SystemState,
    private readonly area: Rectangle,
  ) {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-layer-'));
    this.file = openSync(path.join(folder, 'layer'), 'w+');
    // Deletes the folder at once, because the file stays usable as long as it is open.
    rmSync(folder, { recursive: true });
    this.size = toScreenPixels(system, area);
    ftruncateSync(this.file, HEAD_LENGTH + 2 * this.sideLength);
    this.writeHead();
  }

  private get sideLength(): number {
    return this.size.width * this.size.height * 4;
  }

  private writeHead(): void {
    writeSync(this.file, new Uint32Array([this.side, this.size.width, this.size.height]), 0, HEAD_LENGTH, 0);
  }

  /** Updates the picture of the application's windows at every change while the desktop runs. */
  async follow(): Promise<void> {
    const desktop = await connectDesktop(this.system);
    while (desktop.isOpen) {
      const windows = capturedWindows(desktop.state(), this.area);
      if (windows.length > 0) await this.draw(windows, desktop);
      else if (this.side !== 0) {
        this.side = 0;
        this.writeHead();
      }
      await wait(REST_MS);
    }
    closeSync(this.file);
  }

  private async draw(windows: Parameters<typeof drawWindows>[1], desktop: DesktopConnection): Promise<void> {
    const { width, height } = this.size;
    const image = Transformer.fromRgbaPixels(Buffer.alloc(this.sideLength), width, height);
    await drawWindows(image, windows, { area: this.area, system: this.system, desktop });
    const nextSide = this.side === 1 ? 2 : 1;
    writeSync(this.file, await image.rawPixels(), 0, this.sideLength, HEAD_LENGTH + (nextSide - 1) * this.sideLength);
    this.side = nextSide;
    this.writeHead();
  }
}
