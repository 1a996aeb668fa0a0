/*
 * Checks letterOfKey against a table of keys from several keyboard layouts, covering typed Latin
 * letters, foreign letters and marks, punctuation, a digit key and Enter.
 */
import { expect, test } from 'vitest';
import { letterOfKey } from './letter-of-key';

test.each([
  ['R', 'KeyR', 'r'],
  ['p', 'KeyR', 'p'],
  ['к', 'KeyR', 'r'],
  ['Ρ', 'KeyR', 'r'],
  ['ㄱ', 'KeyR', 'r'],
  ['لا', 'KeyB', 'b'],
  ['\u0e37', 'KeyN', 'n'],
  ["'", 'KeyW', 'w'],
  [',', 'KeyM', ','],
  ["'", 'KeyQ', "'"],
  ['é', 'Digit2', 'é'],
  ['Enter', 'Enter', 'enter'],
])('"%s" of the key %s stands for "%s"', (key, code, letter) => {
  expect(letterOfKey({ key, code })).toBe(letter);
});
