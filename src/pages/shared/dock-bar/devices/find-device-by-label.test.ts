/*
 * Checks how device names are matched despite differences in case, bracketed additions, scripts
 * and Unicode composition.
 */
import { expect, test } from 'vitest';
import { findDeviceByLabel } from './find-device-by-label';

/**
 * The order matters: "USB Mic" is part of two names, and the earlier one wins. The blank label
 * must be skipped, or it would count as a partial match for "Headset".
 */
const devices = [
  'Default - MacBook Pro Microphone (Built-in)',
  'USB Mic Pro',
  'External USB Mic (2)',
  '',
  'Микрофон гарнитуры',
  '外付けマイク（USB）',
  'Jürgens Mikrofon',
].map((label) => ({ label }));

test.each([
  { wanted: 'External USB mic', found: 'External USB Mic (2)' },
  { wanted: 'MacBook Pro Microphone', found: 'Default - MacBook Pro Microphone (Built-in)' },
  { wanted: 'USB Mic', found: 'USB Mic Pro' },
  { wanted: 'Default (Built-in)', found: undefined },
  { wanted: 'Headset', found: undefined },
  { wanted: 'Микрофон гарнитуры', found: 'Микрофон гарнитуры' },
  { wanted: '外付けマイク', found: '外付けマイク（USB）' },
  { wanted: 'Ju\u0308rgens Mikrofon', found: 'Jürgens Mikrofon' },
  { wanted: 'Веб-камера', found: undefined },
])('the browser calls "$wanted" "$found"', ({ wanted, found }) => {
  expect(findDeviceByLabel(devices, wanted)?.label).toBe(found);
});
