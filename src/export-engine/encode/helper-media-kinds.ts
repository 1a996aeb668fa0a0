/** The media that the native export helper takes in one format only, with the extension of that format. */
export const HELPER_MEDIA_EXTENSIONS = { 'camera-video': 'mp4', 'voiceover-audio': 'm4a' } as const;
export type HelperMediaKind = keyof typeof HELPER_MEDIA_EXTENSIONS;
