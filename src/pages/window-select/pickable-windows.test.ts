/*
 * Checks that the application's own windows are filtered by name, ignoring case and outer spaces,
 * while others are offered even without a name.
 */
import { expect, test } from 'vitest';
import { isPickableWindow } from './pickable-windows';

test.each([
  ['Lumarek', ' Recording Editor ', true],
  ['lumarek', 'Dock', false],
  ['Electron', 'Dashboard', true],
  ['Electron', 'Area selection', false],
  ['Notes', 'Dashboard', true],
  ['Notes', '', true],
])('of %s, the window "%s" is offered: %s', (owner, name, isOffered) => {
  expect(isPickableWindow({ id: 1, owner, name, x: 0, y: 0, width: 100, height: 100 })).toBe(isOffered);
});
