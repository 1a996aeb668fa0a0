import type { Page } from 'playwright';
import type { Point } from '../../../stand-ins/desktop/desktop-records';
import { until } from '../../../stand-ins/desktop/remote/deadline';
import type { ElementQuery } from '../../../stand-ins/desktop/remote/element-query';
import type { RemoteWindow } from '../../../stand-ins/desktop/remote/remote-window';
import type { Lumarek } from '../machine';

/**
 * A person who uses the desktop page in a browser. All mouse and keyboard input goes through this browser; the
 * application's windows are only asked for positions and content.
 */
export class Person {
  constructor(
    readonly page: Page,
    private readonly lumarek: Lumarek,
  ) {}

  /** Moves the pointer. The page scales the desktop to fit its viewport. */
  private async pointAt({ x, y }: Point, steps = 1): Promise<void> {
    const stage = (await this.page.locator('.stage').boundingBox())!;
    const scale = stage.width / this.lumarek.desktop.state.displays[0]!.bounds.width;
    await this.page.mouse.move(stage.x + x * scale, stage.y + y * scale, { steps });
  }

  async hover(window: RemoteWindow, query: ElementQuery): Promise<void> {
    await window.waitUntilShown();
    await until('the window to take the mouse', async () => {
      const place = await window.place(query);
      await this.pointAt({ x: place.x + 1, y: place.y });
      await this.pointAt(place);
      return window.record.takesMouse || undefined;
    });
  }

  async click(window: RemoteWindow, query: ElementQuery): Promise<void> {
    await this.hover(window, query);
    await this.page.mouse.down();
    await this.page.mouse.up();
  }

  async drag(from: Point, to: Point): Promise<void> {
    await this.pointAt(from);
    await this.page.mouse.down();
    await this.pointAt(to, 6);
    await this.page.mouse.up();
  }

  async chooseFromStatusMenu(item: string): Promise<void> {
    await this.page.locator('button.tray').click();
    await this.page.getByRole('menuitem', { name: item }).click();
  }

  /** Runs `ask`, which opens a save dialog, and types a name into it. */
  async saveAs(name: string, ask: () => Promise<void>): Promise<void> {
    const dialog = this.lumarek.desktop.expectDialog();
    await ask();
    await dialog;
    await this.page.getByLabel('Save as').fill(name);
    await this.page.locator('.chooser [type=submit]').click();
  }
}
