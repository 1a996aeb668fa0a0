const LOOPBACK_ORIGIN = /^http:\/\/(?:127\.0\.0\.1|localhost):(\d+)(?=\/)/;

/**
 * Translates the address of a server on the desktop's machine into a path below the desktop page, so that a browser on
 * another machine reaches it through the one forwarded port. Other addresses are returned unchanged.
 */
export const throughDesktopPage = (address: string, pagePath: string): string =>
  address.replace(LOOPBACK_ORIGIN, `${pagePath}local/$1`);
