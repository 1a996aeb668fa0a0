import { createLatestWins } from '#page-services/latest-wins';
import { stopTracks } from '#page-services/media/stop-tracks';
import { getPageBridge } from '#page-services/page-bridge';

const openCamera = (deviceId: string) =>
  navigator.mediaDevices.getUserMedia({
    audio: false,
    video: {
      deviceId: { exact: deviceId },
      width: { ideal: 640, max: 640 },
      height: { ideal: 480, max: 480 },
      frameRate: { ideal: 30, max: 30 },
    },
  });

/** Shows the camera that the main process has selected. Returns a function that closes it. */
export function followCamera(video: HTMLVideoElement, onPlayingChange: (isPlaying: boolean) => void): () => void {
  const openings = createLatestWins();
  const release = () => {
    stopTracks(video.srcObject as MediaStream | null);
    video.srcObject = null;
    onPlayingChange(false);
  };

  const play = async (deviceId: string, isCurrent: () => boolean) => {
    const stream = await openCamera(deviceId);
    if (!isCurrent()) {
      stopTracks(stream);
      return;
    }
    video.srcObject = stream;
    // Closes the stream of an unplugged camera, whose last frame would stay visible.
    stream.getVideoTracks()[0]?.addEventListener('ended', () => isCurrent() && release());
    await video.play();
    if (isCurrent()) onPlayingChange(true);
  };

  const unsubscribe = getPageBridge().onCameraPreviewDevice((deviceId) => {
    const isCurrent = openings.begin();
    release();
    if (deviceId === null) return;
    play(deviceId, isCurrent).catch((error) => {
      // Ignores the error if another camera was selected in the meantime.
      if (!isCurrent()) return;
      console.error('[camera-preview] Failed to open camera:', error);
      release();
    });
  });
  return () => {
    unsubscribe();
    openings.cancel();
    release();
  };
}
