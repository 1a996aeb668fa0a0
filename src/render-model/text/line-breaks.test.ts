/*
 * Checks where texts in several scripts may break; joining the pieces with bars also exposes lost
 * or reordered characters.
 */
import { expect, test } from 'vitest';
import { splitAtLineBreaks } from './line-breaks';

test.each([
  ['well-known（really）!', 'well-known（really）!'],
  ['새로운!', '새로운!'],
  ['東京で「発表」した。', '東京|で|「発表」|した。'],
  ['我们，发布了iPhone！', '我们，|发布|了|iPhone！'],
  ['สวัสดีครับ', 'สวัสดี|ครับ'],
  ['100%です', '100%|です'],
])('"%s" may break as %s', (text, pieces) => {
  expect(splitAtLineBreaks(text).join('|')).toBe(pieces);
});
