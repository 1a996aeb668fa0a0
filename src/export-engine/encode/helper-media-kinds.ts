/** File extensions of media that the native export helper reads in only one format. */
export const HELPER_MEDIA_EXTENSIONS = { 'camera-video': 'mp4', 'voiceover-audio': 'm4a' } as const;
export type HelperMediaKind = keyof typeof HELPER_MEDIA_EXTENSIONS;
