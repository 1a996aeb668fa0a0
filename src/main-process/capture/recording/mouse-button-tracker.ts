import type { CursorPoint } from '#contracts/capture/cursor-data';
import { ReportingHelper } from '../desktop/reporting-helper';

/** What a cursor sample says of the mouse buttons. Which one is held is known only while one is. */
export type ButtonState = Pick<CursorPoint, 'button' | 'controlKey'> & { pressed: boolean };

const helper = new ReportingHelper('lumarek-mouse-button-tracker', 'mouse-button-tracker');

/** Reports when a mouse button goes down or up. */
export function startMouseButtonTracking(onButtonChange: (state: ButtonState) => void): void {
  helper.start(({ pressed, button, controlKey }) => {
    if (typeof pressed !== 'boolean') return;
    onButtonChange({
      pressed,
      ...(pressed && typeof button === 'string' && { button }),
      ...(pressed && typeof controlKey === 'boolean' && { controlKey }),
    });
  });
}

export const stopMouseButtonTracking = () => helper.stop();
