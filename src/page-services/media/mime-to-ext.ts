/** File extensions of media types that differ from the subtype. */
const EXTENSIONS = new Map([
  ['video/quicktime', 'mov'],
  ['audio/mp4', 'm4a'],
  ['audio/mpeg', 'mp3'],
  ['image/jpeg', 'jpg'],
]);

/** Returns a media type's file extension. Parameters are ignored, as in "video/webm;codecs=vp9". */
export function mimeToExt(mediaType: string): string {
  const type = mediaType.split(';')[0]!.trim();
  return EXTENSIONS.get(type) ?? (type.split('/')[1] || 'bin');
}
