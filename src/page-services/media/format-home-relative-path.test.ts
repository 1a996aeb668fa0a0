/*
 * Checks that a path is shortened only where it begins with a named home folder, so a bare
 * `/Users/` stays as it is.
 */
import { expect, test } from 'vitest';
import { formatHomeRelativePath } from './format-home-relative-path';

test('only a leading home folder is shortened', () => {
  const cases: [path: string, shown: string][] = [
    ['/Users/ann/Movies', '~/Movies'],
    ['/Users/ann', '~'],
    ['/Users/', '/Users/'],
    ['/private/Users/ann/x', '/private/Users/ann/x'],
    ['/Volumes/Media/Clips', '/Volumes/Media/Clips'],
  ];
  for (const [path, shown] of cases) expect(formatHomeRelativePath(path)).toBe(shown);
});
