/*
 * Checks how file paths become addresses and how those become URLs for playback. The cases
 * concentrate on characters with a meaning in URLs, since an unescaped `#` or `?` would cut the
 * file name short.
 */
import { expect, test } from 'vitest';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import { toLocalAssetUrl, toPlaybackMediaUrl } from './local-asset-url';

test('a file path becomes an address whose path is the whole file name', () => {
  const cases: [path: string, url: string][] = [
    ['/Users/me/Clip#2.mov', 'lumarek-file:///Users/me/Clip%232.mov'],
    ['/Users/me/Ready?.mov', 'lumarek-file:///Users/me/Ready%3F.mov'],
    ['/tmp/a b 100%.png', 'lumarek-file:///tmp/a%20b%20100%25.png'],
    ['/Users/me/In\\Out.lumarek/a.png', 'lumarek-file:///Users/me/In%5COut.lumarek/a.png'],
    ['C:\\Users\\me\\a.png', 'lumarek-file:///C:/Users/me/a.png'],
  ];
  for (const [path, url] of cases) expect(toLocalAssetUrl(path)).toBe(url);
});

// Covers an application's own files, relative paths and texts that already are addresses.
test('what is no file of a person stays as it is', () => {
  for (const text of ['/Applications/App.app/icon.png', 'media/clip.mov', 'https://a.test/x?y#z', 'blob:null/1']) {
    expect(toLocalAssetUrl(text)).toBe(text);
  }
});

test('a revision makes another address of the same file', () => {
  expect(toLocalAssetUrl('/tmp/a?.png', 3)).toBe('lumarek-file:///tmp/a%3F.png?revision=3');
  // An address that already has a query gets the revision after `&`, and revision 0 adds nothing.
  expect(toLocalAssetUrl('lumarek-file:///tmp/a.png?x=1', 3)).toBe('lumarek-file:///tmp/a.png?x=1&revision=3');
  expect(toLocalAssetUrl('/tmp/a.png', 0)).toBe('lumarek-file:///tmp/a.png');
});

test('a video element plays the very file that an address names', async () => {
  installFakePageBridge({ getMediaServerOrigin: () => ({ origin: 'http://127.0.0.1:5000', token: 't1' }) });
  // Reading the parameter decodes it once, so the path matches only if `%`, `&`, `?` and `#` were
  // neither left bare nor escaped twice.
  const path = '/Users/me/50% & more/Ready?#1.mov';
  const { searchParams } = new URL(await toPlaybackMediaUrl(toLocalAssetUrl(path)));
  expect(searchParams.get('path')).toBe(path);
  expect(searchParams.get('token')).toBe('t1');
  expect(await toPlaybackMediaUrl('blob:null/1')).toBe('blob:null/1');
});
