import { expect, test } from 'vitest';
import { suggestEmailDomainCorrection } from './domain-suggestion';

test.each([
  [' Ada.B@GMIAL.com ', 'Ada.B@gmail.com'],
  ['ada@hotmal.com', 'ada@hotmail.com'],
  ['ada@outloook.con', 'ada@outlook.com'],
  // "aol.com" has a smaller edit distance, but "yahoo.com" is more common.
  ['ada@ahol.com', 'ada@yahoo.com'],
  ['ada@GMAIL.COM', null],
  ['ada@gmial.con', null],
  ['ada@example.org', null],
  ['ada@gmail.c', null],
  ['a da@gmial.com', null],
])('"%s" gives %s', (typed, meant) => {
  expect(suggestEmailDomainCorrection(typed)).toBe(meant);
});
