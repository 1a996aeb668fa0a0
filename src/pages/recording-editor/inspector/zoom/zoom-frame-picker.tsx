/*
 * Lets the user aim a zoom at a point of a still frame. A hidden video element loads the source,
 * seeks to the wanted time and, once the seek is done, is drawn through the crop onto a canvas.
 * Pointer and key input become fractions of that picture from 0 to 1 and go to `onChange`. The
 * picker doesn't store the centre: the marker follows the `center` that the parent passes back.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { CropRegion, Point, Size } from '#contracts/base/geometry';
import type { SourceTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { arrowDirections } from '#ui-kit/arrow-keys.ts';
import { usePointerDrag } from '#ui-kit/pointer/pointer-drag.ts';
import type { Editor } from '../../editor/editor';
import styles from './zoom.module.css';

const LONGER_SIDE_PX = 520;
/**
 * A fraction of the picture's side, so a key press moves the centre by 2% of the width or height.
 */
const KEY_STEP = 0.02;

interface ZoomFramePickerProps {
  videoSrc: string | undefined;
  frameTime: SourceTime;
  cropRegion: CropRegion | null;
  /** Size of the video after the crop. The picker has the same aspect ratio, so that fractions apply to both. */
  videoSize: Size;
  center: Point;
  onChange: (center: Point) => void;
  onBeginDrag: Editor['beginDrag'];
}

/** Draws one frame with a video element of its own, so that the preview doesn't have to seek. */
function useFrame({ videoSrc, frameTime, cropRegion }: ZoomFramePickerProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Stays null until the metadata has loaded. Setting it triggers the effect that seeks, which
  // needs the duration.
  const [video, setVideo] = useState<HTMLVideoElement | null>(null);
  const [status, setStatus] = useState<'loading' | 'shown' | 'unavailable'>('loading');

  // An effect event sees the current crop without being a dependency of the loading effect.
  // Otherwise each new crop would load the video again.
  const draw = useEffectEvent((source: HTMLVideoElement) => {
    const context = canvas.current?.getContext('2d');
    const { videoWidth, videoHeight } = source;
    if (!context || videoWidth === 0) return setStatus('unavailable');
    const { x, y, width, height } = cropRegion ?? FULL_CROP_REGION;
    // The crop is in fractions of the video: an `x` of 0.25 in a video 1920 pixels wide starts at
    // pixel 480.
    const area = [x * videoWidth, y * videoHeight, width * videoWidth, height * videoHeight] as const;
    context.drawImage(source, ...area, 0, 0, context.canvas.width, context.canvas.height);
    setStatus('shown');
  });

  useEffect(() => {
    if (!videoSrc) return setStatus('unavailable');
    const element = Object.assign(document.createElement('video'), {
      muted: true,
      preload: 'auto',
      crossOrigin: 'anonymous',
    });
    const listening = new AbortController();
    // The controller itself serves as the options object, because `addEventListener` reads its
    // `signal`. One abort then removes all three listeners.
    element.addEventListener('loadedmetadata', () => setVideo(element), listening);
    element.addEventListener('seeked', () => draw(element), listening);
    element.addEventListener('error', () => setStatus('unavailable'), listening);
    // Set last, so that the listeners and `crossOrigin` are in place when loading starts.
    element.src = videoSrc;
    return () => {
      // Listeners go first, so that emptying the element can't report an error or draw. Removing
      // the source and calling `load` then makes the element let go of the media.
      listening.abort();
      setVideo(null);
      element.removeAttribute('src');
      element.load();
    };
  }, [videoSrc]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new crop needs a seek, which draws the frame again.
  useEffect(() => {
    // Stays just short of the end: with a duration of 10, a time of 12 becomes 9.99. An unknown
    // duration (NaN) falls back to the time itself, so 3 becomes 2.99.
    if (video) video.currentTime = Math.max(0, Math.min(frameTime, (video.duration || frameTime) - 0.01));
  }, [video, frameTime, cropRegion]);

  return { canvas, status };
}

/**
 * Shows a frame from the time of the zoom. The user picks the zoom's centre in it with the pointer or the arrow keys.
 */
export function ZoomFramePicker(props: ZoomFramePickerProps) {
  const { videoSize, center } = props;
  const { canvas, status } = useFrame(props);
  const startDrag = usePointerDrag();
  // For 1920 by 1080 the scale is 520 / 1920, which gives a height of 292.5, rounded up to 293 for
  // the canvas.
  const scale = LONGER_SIDE_PX / Math.max(videoSize.width, videoSize.height);
  const moveTo = (x: number, y: number) => props.onChange({ x: clamp(x, 0, 1), y: clamp(y, 0, 1) });

  function handlePress(press: PointerEvent<HTMLElement>): void {
    if (press.button !== 0) return;
    // Measured once per press, so the whole drag is relative to where the picker was at its start.
    const { left, top, width, height } = press.currentTarget.getBoundingClientRect();
    const follow = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      moveTo((clientX - left) / width, (clientY - top) / height);
    // Begun before the first `follow`, so that the jump to the pressed point is part of the drag.
    // A release ends it with true, Escape with false.
    const endEdits = props.onBeginDrag();
    follow(press);
    startDrag(press, {
      onMove: (_travel, event) => follow(event),
      onRelease: () => endEdits(true),
      onEscape: () => endEdits(false),
      onEnd: () => endEdits(false),
    });
  }

  function handleKey(event: KeyboardEvent): void {
    const direction = arrowDirections[event.key];
    if (!direction) return;
    // Keeps the arrow keys from scrolling and from reaching handlers further up. Other keys have
    // returned above and work as usual.
    event.preventDefault();
    event.stopPropagation();
    moveTo(center.x + direction.x * KEY_STEP, center.y + direction.y * KEY_STEP);
  }

  return (
    <button
      type="button"
      className={styles.picker}
      aria-label="Zoom frame"
      onPointerDown={handlePress}
      onKeyDown={handleKey}
    >
      <canvas ref={canvas} width={Math.ceil(videoSize.width * scale)} height={Math.ceil(videoSize.height * scale)} />
      {status === 'unavailable' && <span className={styles.unavailable}>Frame unavailable</span>}
      <span
        className={styles.marker}
        style={{ left: `${100 * clamp(center.x, 0, 1)}%`, top: `${100 * clamp(center.y, 0, 1)}%` }}
      />
    </button>
  );
}
