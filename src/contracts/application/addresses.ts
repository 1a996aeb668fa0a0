/** The origin from which a packaged application loads its pages. */
export const APP_SCHEME_ORIGIN = 'lumarek-app://bundle';
