import type { CursorPoint } from '#contracts/capture/cursor-data';
import { ReportingHelper } from '../desktop/reporting-helper';

/** State of the mouse buttons in a cursor sample. `button` is only known while a button is pressed. */
export type ButtonState = Pick<CursorPoint, 'button' | 'controlKey'> & { pressed: boolean };

const helper = new ReportingHelper('lumarek-mouse-button-tracker', 'mouse-button-tracker');

/** Reports each press and release of a mouse button. */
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
