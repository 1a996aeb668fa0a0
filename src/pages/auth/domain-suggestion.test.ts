import { expect, test } from 'vitest';
import { suggestEmailDomainCorrection } from './domain-suggestion';

test.each([
  [' Ada.B@GMIAL.com ', 'Ada.B@gmail.com'],
  ['ada@hotmal.com', 'ada@hotmail.com'],
  ['ada@outloook.con', 'ada@outlook.com'],
  // One step from "aol.com", but two from a domain that more people have.
  ['ada@ahol.com', 'ada@yahoo.com'],
  ['ada@GMAIL.COM', null],
  ['ada@gmial.con', null],
  ['ada@example.org', null],
  ['ada@gmail.c', null],
  ['a da@gmial.com', null],
])('"%s" gives %s', (typed, meant) => {
  expect(suggestEmailDomainCorrection(typed)).toBe(meant);
});
