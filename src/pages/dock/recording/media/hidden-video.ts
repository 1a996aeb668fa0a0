/** Plays a stream in a video element that isn't part of the page. */
export class HiddenVideo {
  readonly element = document.createElement('video');
  private nextFrame = 0;
  private hasBegun = false;

  /** `onFrame` is called for each frame with its time, until `end` is called. */
  constructor(stream: MediaStream, onFrame?: VideoFrameRequestCallback) {
    const { element } = this;
    Object.assign(element, { muted: true, playsInline: true, autoplay: true, srcObject: stream });
    const handleFrame: VideoFrameRequestCallback = (now, metadata) => {
      this.nextFrame = element.requestVideoFrameCallback(handleFrame);
      onFrame?.(now, metadata);
    };
    const begin = () => {
      if (this.hasBegun) return;
      this.hasBegun = true;
      element.play().catch(() => {});
      if (onFrame) this.nextFrame = element.requestVideoFrameCallback(handleFrame);
    };
    element.addEventListener('loadedmetadata', begin);
    element.addEventListener('loadeddata', begin);
  }

  end(): void {
    this.hasBegun = true;
    this.element.cancelVideoFrameCallback(this.nextFrame);
    this.element.pause();
    this.element.srcObject = null;
  }
}
