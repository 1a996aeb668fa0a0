/** Loads the image library on first use, because loading it at the start would delay the first window. */
export const loadSharp = async () => (await import('sharp')).default;
