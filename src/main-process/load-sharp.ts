/** The library for pictures. It takes longer to load than the first window may wait, so nothing imports it at the start. */
export const loadSharp = async () => (await import('sharp')).default;
