/** A built-in wallpaper: the picture for pickers and the one for drawing, as paths below the pages' root. */
interface WallpaperCatalogueEntry {
  id: string;
  thumb: string;
  full: string;
}

/**
 * The order sets the ids: the entry at index 2 becomes `mac-3`. New names belong at the end,
 * because inserting or removing one earlier shifts the id of each wallpaper after it. A stem is
 * used unchanged for both files, so the full picture's name also contains its "thumb" ending.
 */
const macStems = [
  '1-Ventura-Light-thumb',
  '2-Ventura-Dark-thumb',
  '3-Tahoe-Light-6K-thumb',
  '4-Tahoe-Dark-6K-thumb',
  '5-Sequoia-Light-thumbnail',
  '6-Sequoia-Dark-thumbnail',
  '7-0-Color-Day-thumbnails',
  '8-0-Color-Night-thumbnails',
  '9-Light-thumbnail',
  '10-Dark-thumbnail',
  '11-Sonoma-Light-thumb',
  '12-Sonoma-Dark-thumb',
  '13-Tahoe-Beach-Day-thumb',
  '14-Tahoe-Beach-Dusk-thumb',
  '15-14-Day-Thumb',
  '16-14-Night-Thumb',
  '17-15-Day-thumb',
  '18-15-Night-thumb',
  '19-0-Day-thumbnail',
  '20-0-Night-thumbnail',
];

/**
 * These ids come from the name, not the position, so reordering is harmless to them, but renaming
 * an entry changes its id and both paths.
 */
const libraryNames = [
  'blue-ridge',
  'summer-field',
  'open-sky',
  'moonlit-peak',
  'red-sand',
  'green-grain',
  'sand-wash',
  'lavender-haze',
  'watercolor-peaks',
  'sandstone',
  'abstract-glow',
  'starfield',
  'black-slate',
];

export const MAC_WALLPAPERS: readonly WallpaperCatalogueEntry[] = macStems.map((stem, index) => ({
  id: `mac-${index + 1}`,
  thumb: `/wallpapers/mac/thumbs/${stem}.jpg`,
  full: `/wallpapers/mac/${stem}.webp`,
}));

/**
 * The first entry has no separate thumbnail; both paths point to the same file.
 */
export const CUSTOM_WALLPAPERS: readonly WallpaperCatalogueEntry[] = [
  { id: 'custom-1', thumb: '/wallpapers/custom/1-c-gradient.webp', full: '/wallpapers/custom/1-c-gradient.webp' },
  ...libraryNames.map((name) => ({
    id: `library-${name}`,
    thumb: `/wallpapers/library/thumbs/${name}.webp`,
    full: `/wallpapers/library/${name}.webp`,
  })),
];
