/** Whether a video that the user has picked can be heard. */
export async function hasSound(video: Blob): Promise<boolean> {
  // The container library is as large as the rest of the page, so it comes with the first such video.
  const { ALL_FORMATS, BlobSource, Input } = await import('mediabunny');
  const input = new Input({ source: new BlobSource(video), formats: ALL_FORMATS });
  try {
    return (await input.getPrimaryAudioTrack()) !== null;
  } catch {
    return false;
  } finally {
    input.dispose();
  }
}
