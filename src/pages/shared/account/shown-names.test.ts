/*
 * Checks with plain values how the shown names and initials are derived and how a full name is
 * split.
 */
import { expect, test } from 'vitest';
import { getAvatarInitials, shownNamesOf, splitFullName } from './shown-names';

// "4.2" contains no letters, so its initials fall back to "GU". The letter "𝒜" takes two UTF-16
// units, and plain indexing would cut it in half.
test.each([
  ['ada@example.org', null, null, ['ada', '', 'AD']],
  ['4.2@example.org', null, null, ['4.2', '', 'GU']],
  ['ada@example.org', '𝒜da', 'king', ['𝒜da', 'king', '𝒜K']],
  [null, null, null, ['Guest', 'User', 'GU']],
])('%s with the names %s and %s', (email, firstName, lastName, shown) => {
  const names = shownNamesOf({ loggedIn: email !== null, email, firstName, lastName, avatarDataUrl: null });
  expect([names.firstName, names.lastName, getAvatarInitials(names)]).toEqual(shown);
});

test('all words after the first are the last name', () => {
  expect(splitFullName(' Ada  King of\tLovelace ')).toEqual({ firstName: 'Ada', lastName: 'King of Lovelace' });
  expect(splitFullName('Ada')).toEqual({ firstName: 'Ada', lastName: '' });
});
