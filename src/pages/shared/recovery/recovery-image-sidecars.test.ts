/*
 * Checks how images held in the page's memory are replaced by file URLs, using a fake bridge in
 * place of the main process. Two of the tests build file paths from the byte count, so the
 * expected URLs show which image was written. Sharing one cache between the calls of a test
 * reveals what is reused, tried again or forgotten.
 */
import { expect, test } from 'vitest';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { persistRecoveryImageSidecars, type RecoverySidecarCache } from './recovery-image-sidecars';

test('images of the page become files of the recovery session, each once', async () => {
  const main = installFakePageBridge({
    // The `#` would start a fragment in a URL, so it proves that paths are escaped: 5 bytes of
    // JPEG become `/tmp/5#.jpg` and then `5%23.jpg`.
    writeEditorRecoverySidecar: ({ data, extension }) => ({ filePath: `/tmp/${data.byteLength}#.${extension}` }),
  });
  // The parameter after the semicolon must not keep the type from being recognized.
  const photo = URL.createObjectURL(new Blob(['12345'], { type: 'image/jpeg; quality=1' }));
  // Has no type, so its file gets the extension `png`.
  const unnamed = URL.createObjectURL(new Blob(['1234567']));
  // `recent` and `caption` hold the same URL outside the picture fields and must keep it. The
  // `lumarek-file:` URL already names a file and must stay too.
  const state = {
    layers: [{ src: photo, x: 1 }, { src: photo }, { src: 'lumarek-file:///tmp/kept.png' }],
    background: { backgroundUploadUrl: 'data:image/webp;base64,AAAA', wallpaperUploadUrl: unnamed, color: null },
    recent: [photo],
    caption: photo,
  };
  const cache: RecoverySidecarCache = new Map();
  const stored = await persistRecoveryImageSidecars(state, 'session', cache);

  expect(stored).toEqual({
    layers: [
      { src: 'lumarek-file:///tmp/5%23.jpg', x: 1 },
      { src: 'lumarek-file:///tmp/5%23.jpg' },
      { src: 'lumarek-file:///tmp/kept.png' },
    ],
    background: {
      backgroundUploadUrl: 'lumarek-file:///tmp/3%23.webp',
      wallpaperUploadUrl: 'lumarek-file:///tmp/7%23.png',
      color: null,
    },
    recent: [photo],
    caption: photo,
  });
  // Three different images make three writes in total: `photo` is stored once although two layers
  // use it, and this second run is answered from the cache.
  await persistRecoveryImageSidecars(state, 'session', cache);
  expect(main.callsOf('writeEditorRecoverySidecar')).toHaveLength(3);
});

test('an image that could not be stored is tried again', async () => {
  let isDiskFull = true;
  installFakePageBridge({
    writeEditorRecoverySidecar: () => {
      if (isDiskFull) throw new Error('The disk is full');
      return { filePath: '/tmp/a.png' };
    },
  });
  const state = { src: 'data:image/png;base64,AAAA' };
  const cache: RecoverySidecarCache = new Map();
  // The rejected promise must not stay in the cache, or the next call with the same cache would
  // fail again.
  await expect(persistRecoveryImageSidecars(state, 'session', cache)).rejects.toThrow('The disk is full');
  isDiskFull = false;
  expect(await persistRecoveryImageSidecars(state, 'session', cache)).toEqual({ src: 'lumarek-file:///tmp/a.png' });
});

test('an image without room is left blank and tried again, and one that was removed is forgotten', async () => {
  // Each write lowers the count, so the first image gets a path and the second gets null.
  let room = 1;
  const main = installFakePageBridge({
    writeEditorRecoverySidecar: ({ data }) => ({ filePath: room-- > 0 ? `/tmp/${data.byteLength}.png` : null }),
  });
  // Four base64 characters decode to 3 bytes and eight to 6, which gives the names `3.png` and
  // `6.png`.
  const [first, second] = ['data:image/png;base64,AAAA', 'data:image/png;base64,AAAAAAAA'];
  const cache: RecoverySidecarCache = new Map();
  const store = (...urls: (string | undefined)[]) =>
    persistRecoveryImageSidecars(
      urls.map((src) => ({ src })),
      'session',
      cache,
    );
  expect(await store(first, second)).toEqual([{ src: 'lumarek-file:///tmp/3.png' }, { src: '' }]);
  room = 2;
  // `second` was not cached for lack of room, so it is written now. `first` is missing from this
  // state and thereby leaves the cache.
  expect(await store(second)).toEqual([{ src: 'lumarek-file:///tmp/6.png' }]);
  await store(first, second);
  // Two writes in the first run, one for `second` in the next and one for the forgotten `first` in
  // the last make 4.
  expect(main.callsOf('writeEditorRecoverySidecar')).toHaveLength(4);
});
