/*
 * Checks the rules for wallpapers that need no canvas: which addresses count as the desktop's
 * picture, which part of a picture is shown, which defaults replace unknown values, and how the
 * cache key of a raster is composed. Each function is called directly with plain values.
 */
import { expect, test } from 'vitest';
import { hexToRgba, normalizeHexColor } from '../base/colors';
import { normalizeFontFamily } from '../text/text-fonts';
import { getCoverSourceRect } from './wallpaper-cover';
import { wallpaperEffectsCacheKey } from './wallpaper-effects';
import { wallpaperBackgroundRasterKey } from './wallpaper-rasters';
import { getWallpaperFullUrl, isDesktopWallpaperAssetUrl, isDesktopWallpaperBackground } from './wallpapers';

// The name must follow the start, a slash or a hyphen, so `17-desktop-wallpaper` counts and
// `my_desktop-wallpaper` doesn't. After the extension, only a query or a fragment may follow.
test.each([
  ['lumarek-file:///assets/17-desktop-wallpaper.PNG?v=2', true],
  ['desktop-wallpaper.jpeg', true],
  ['/assets/my_desktop-wallpaper.png', false],
  ['/assets/desktop-wallpaper.png.txt', false],
  ['', false],
])('the address %s is the imported desktop wallpaper: %s', (url, expected) => {
  expect(isDesktopWallpaperAssetUrl(url)).toBe(expected);
  // A stated source outranks the file name, so even a matching address isn't the desktop's
  // wallpaper here.
  expect(isDesktopWallpaperBackground({ wallpaperUploadUrl: url, wallpaperUploadSource: 'custom' })).toBe(false);
});

// Sizes are the picture's width and height, then the frame's. In the last case, scale 3 is limited
// to 2, which gives a window of 500; focus -1 becomes 0, and the missing vertical focus is the
// middle: (1000 - 500) / 2 = 250.
test.each([
  ['a wide picture is cut at its sides', [2000, 1000, 1000, 1000], null, [500, 0, 1000, 1000]],
  ['a picture of the same shape is shown whole', [1920, 1080, 960, 540], null, [0, 0, 1920, 1080]],
  [
    'the focus moves the window to a corner',
    [1000, 1000, 10, 10],
    { scale: 2, focalX: 1, focalY: 1 },
    [500, 500, 500, 500],
  ],
  ['values out of range are brought back', [1000, 1000, 10, 10], { scale: 3, focalX: -1 }, [0, 250, 500, 500]],
] as const)('%s', (_, [imageWidth, imageHeight, width, height], transform, expected) => {
  const { sx, sy, sw, sh } = getCoverSourceRect(
    { width: imageWidth, height: imageHeight },
    { width, height },
    transform,
  );
  expect([sx, sy, sw, sh]).toEqual(expected);
});

test('colours, fonts and wallpapers that nobody knows get their defaults', () => {
  // Spaces are trimmed and three digits doubled. Five digits are no colour.
  expect([' #abc ', '12345', null].map((color) => normalizeHexColor(color))).toEqual(['#AABBCC', '#161616', '#161616']);
  // The opacity is a percentage, limited to 100; an unreadable colour becomes white.
  expect([hexToRgba('ff0000', 150), hexToRgba('no colour', 50)]).toEqual([
    'rgba(255, 0, 0, 1)',
    'rgba(255, 255, 255, 0.5)',
  ]);
  expect([normalizeFontFamily('Georgia'), normalizeFontFamily('inter')]).toEqual(['Georgia', 'Inter']);
  expect([getWallpaperFullUrl('custom-1'), getWallpaperFullUrl('mac-99')]) //
    .toEqual(['/wallpapers/custom/1-c-gradient.webp', null]);
});

test('the key of a raster names everything that changes the picture', () => {
  const background = {
    type: 'gradient',
    color: '#111111',
    secondaryColor: '#222222',
    gradientAngle: 45,
    pattern: 'none',
    patternOpacity: 0.1,
    gradientStops: [
      { color: '#000000', position: 0 },
      { color: '#FFFFFF', position: 100 },
    ],
    wallpaperTransform: { scale: 1.5, focalX: 0, focalY: 1 },
    effects: {
      noise: { enabled: true, amount: 30, seed: 7 },
      dither: { enabled: false, amount: 50 },
      blur: { enabled: true, amount: 50 },
    },
  } as const;
  // The width 99.6 is rounded to 100. Dither is switched off and left out, and blur comes before
  // noise although the settings list it last.
  expect(wallpaperBackgroundRasterKey(background, 99.6, 50, '/a.webp')).toBe(
    '/a.webp~gradient~#111111~#222222~45~#000000:0|#FFFFFF:100~1.5:0:1~blur:50::0,noise:30::7~100~50',
  );
  // Changing the amount of a disabled effect must not cause a new render.
  expect(wallpaperEffectsCacheKey({ blur: { enabled: false, amount: 1 } })).toBe('');
});
