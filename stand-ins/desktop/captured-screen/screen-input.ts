import { startProgram } from '../../start-program';
import type { KeyInput, Modifiers, PointerInput } from '../desktop-records';
import type { CapturedScreen } from './captured-screen';

export interface ScreenInput {
  pointer(input: PointerInput): void;
  key(input: KeyInput): void;
  close(): void;
}

const BUTTONS = { left: 1, middle: 2, right: 3 };
const PIXELS_A_NOTCH = 100;
/** When all key codes are in use, xdotool remaps a key for a moment. Programs need this long to notice. */
const BORROWED_KEY_MS = 20;

const KEY_NAMES: Record<string, string> = {
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  ArrowUp: 'Up',
  Backspace: 'BackSpace',
  Delete: 'Delete',
  End: 'End',
  Enter: 'Return',
  Escape: 'Escape',
  Home: 'Home',
  Insert: 'Insert',
  PageDown: 'Next',
  PageUp: 'Prior',
  Tab: 'Tab',
};

function keyName(key: string): string | null {
  if (/^F\d{1,2}$/.test(key)) return key;
  const [character, ...others] = key;
  if (character === undefined || others.length > 0) return KEY_NAMES[key] ?? null;
  return `U${character.codePointAt(0)!.toString(16).padStart(4, '0')}`;
}

/**
 * Returns the names of the held modifier keys. A printing key's character already includes Shift, so Shift isn't sent
 * again.
 */
const modifierNames = ({ control, alt, meta, shift }: Modifiers, isPrinting: boolean) =>
  [control && 'ctrl', alt && 'alt', meta && 'super', shift && !isPrinting && 'shift'].filter(Boolean);

/**
 * Maps a missing character to a free key permanently, because a busy program would notice a temporary mapping too late.
 */
const typeOnOwnKey = (name: string, stroke: string) =>
  `exec --sync sh -c "xmodmap -e 'keycode any = ${name} ${name}'; xdotool key --delay ${BORROWED_KEY_MS} ${stroke}"`;

/** Sends mouse and keyboard input to the programs on an X display. */
export function screenInput({
  display,
  pixelsPerPoint,
}: Pick<CapturedScreen, 'display' | 'pixelsPerPoint'>): ScreenInput {
  const xdotool = startProgram('xdotool', ['-'], {
    env: { ...process.env, DISPLAY: display },
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const commands = xdotool.stdin!;
  commands.on('error', () => {});
  const run = (command: string) => void commands.write(`${command}\n`);

  /** Sums up scrolled distances, since the wheel only turns in whole notches. */
  const turned = { x: 0, y: 0 };
  const turnWheel = (axis: 'x' | 'y', pixels: number, [back, forward]: [number, number]) => {
    turned[axis] += pixels;
    const notches = Math.trunc(turned[axis] / PIXELS_A_NOTCH);
    turned[axis] -= notches * PIXELS_A_NOTCH;
    if (notches !== 0) run(`click --delay 0 --repeat ${Math.abs(notches)} ${notches < 0 ? back : forward}`);
  };

  return {
    pointer({ type, x, y, button = 'left', deltaX = 0, deltaY = 0 }) {
      run(`mousemove ${Math.round(x * pixelsPerPoint)} ${Math.round(y * pixelsPerPoint)}`);
      if (type === 'down') run(`mousedown ${BUTTONS[button]}`);
      if (type === 'up') run(`mouseup ${BUTTONS[button]}`);
      if (type === 'wheel') {
        turnWheel('y', deltaY, [4, 5]);
        turnWheel('x', deltaX, [6, 7]);
      }
    },
    key({ type, key, modifiers = {} }) {
      const name = keyName(key);
      if (type !== 'down' || !name) return;
      const stroke = [...modifierNames(modifiers, key.length === 1), name].join('+');
      run(/^[\x20-\x7e]+$/.test(key) ? `key --delay 0 ${stroke}` : typeOnOwnKey(name, stroke));
    },
    close: () => xdotool.kill(),
  };
}
