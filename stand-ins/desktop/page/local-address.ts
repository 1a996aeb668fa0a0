const LOOPBACK_ORIGIN = /^http:\/\/(?:127\.0\.0\.1|localhost):(\d+)(?=\/)/;

/**
 * The address of a server on the desktop's machine, as a path below the desktop page. A browser on another machine
 * reaches it there through the one port that is forwarded. Any other address stays as it is.
 */
export const throughDesktopPage = (address: string, pagePath: string): string =>
  address.replace(LOOPBACK_ORIGIN, `${pagePath}local/$1`);
