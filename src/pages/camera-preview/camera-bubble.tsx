/*
 * Renders the video element for the camera preview and hands it to `followCamera`, which sets its
 * stream and reports whether it plays.
 */
import { useEffect, useRef, useState } from 'react';
import { hasPageBridge } from '#page-services/page-bridge';
import styles from './camera-bubble.module.css';
import { followCamera } from './follow-camera';

/** Mirrored preview of the camera that is selected in the dock. */
export function CameraBubble() {
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  // Returns the closing function as the cleanup, so unmounting turns the camera off. Without a
  // bridge, nothing is opened.
  useEffect(() => (hasPageBridge() ? followCamera(video.current!, setPlaying) : undefined), []);

  return (
    <video
      ref={video}
      className={styles.bubble}
      data-playing={isPlaying ? '' : undefined}
      aria-label="Camera preview"
      muted
      playsInline
    />
  );
}
