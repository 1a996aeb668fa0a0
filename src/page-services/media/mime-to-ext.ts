/** The types whose usual extension is not their subtype. */
const EXTENSIONS = new Map([
  ['video/quicktime', 'mov'],
  ['audio/mp4', 'm4a'],
  ['audio/mpeg', 'mp3'],
  ['image/jpeg', 'jpg'],
]);

/** The file extension for a media type. Parameters, as in a recorder's "video/webm;codecs=vp9", don't count. */
export function mimeToExt(mediaType: string): string {
  const type = mediaType.split(';')[0]!.trim();
  return EXTENSIONS.get(type) ?? (type.split('/')[1] || 'bin');
}
