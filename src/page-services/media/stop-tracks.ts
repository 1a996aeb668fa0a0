/** Lets go of the camera, the microphone or the screen behind a stream. */
export function stopTracks(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
