/*
 * Checks that an accelerator's text and the key press meant to trigger it come out as the same
 * normalised string, and that malformed accelerators give null.
 */
import { beforeEach, expect, test } from 'vitest';
import { parseAccelerator, pressedKeys } from './accelerator';

// `CmdOrCtrl` stands for meta only with this value; otherwise it becomes control.
beforeEach(() => {
  process.env.LUMAREK_PLATFORM = 'darwin';
});

test.each([
  ['Alt+Shift+4', { code: 'Digit4', modifiers: { shift: true, alt: true } }],
  ['CmdOrCtrl+Shift+=', { code: 'Equal', modifiers: { meta: true, shift: true } }],
  ['Command+Shift+L', { code: 'KeyL', modifiers: { meta: true, shift: true, control: false } }],
  ['Escape', { code: 'Escape' }],
])('%s is pressed by its keys', (accelerator, press) => {
  expect(parseAccelerator(accelerator)).toBe(pressedKeys({ type: 'down', key: '', ...press }));
});

test.each(['', 'Alt+', 'Hyper+A', 'Alt+Shift', 'A+B', 'F25'])('%j is no accelerator', (accelerator) => {
  expect(parseAccelerator(accelerator)).toBeNull();
});
