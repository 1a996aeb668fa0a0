/*
 * Checks fixed pairs of final and temporary paths, covering both kinds of separator, a name that
 * already starts with a dot, and a bare file name.
 */
import { expect, test } from 'vitest';
import { buildHiddenTempOutputPath } from './hidden-temp-output-path';

test('an unfinished export lies hidden beside its final path', () => {
  // After a `/`, a backslash belongs to the name, so `In\Out.mp4` gets its dot before `In`.
  const cases: [finalPath: string, hiddenPath: string][] = [
    ['/Users/me/Movies/Clip.mp4', '/Users/me/Movies/.Clip.mp4.exporting'],
    ['/Users/me/a\\b/Clip.mp4', '/Users/me/a\\b/.Clip.mp4.exporting'],
    ['/Users/me/In\\Out.mp4', '/Users/me/.In\\Out.mp4.exporting'],
    ['/Users/me/.x', '/Users/me/.x.exporting'],
    ['/Clip.mp4', '/.Clip.mp4.exporting'],
    ['Clip.mp4', '.Clip.mp4.exporting'],
    ['C:\\Videos\\Clip.mp4', 'C:\\Videos\\.Clip.mp4.exporting'],
  ];
  for (const [finalPath, hiddenPath] of cases) expect(buildHiddenTempOutputPath(finalPath)).toBe(hiddenPath);
});
