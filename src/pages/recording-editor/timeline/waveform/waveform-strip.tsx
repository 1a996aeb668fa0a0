import { useLayoutEffect, useRef } from 'react';
import styles from './waveform-strip.module.css';

const BAR_PITCH_PX = 3;

function drawBars(canvas: HTMLCanvasElement, samples: Float32Array, { width, height }: DOMRectReadOnly): void {
  const context = canvas.getContext('2d');
  if (!context || width === 0 || height === 0) return;
  const ratio = Math.min(window.devicePixelRatio || 1, 2);
  const backingWidth = Math.max(1, Math.round(width * ratio));
  const backingHeight = Math.max(1, Math.round(height * ratio));
  if (canvas.width !== backingWidth) canvas.width = backingWidth;
  if (canvas.height !== backingHeight) canvas.height = backingHeight;
  context.clearRect(0, 0, backingWidth, backingHeight);

  const barCount = Math.min(samples.length, Math.max(1, Math.floor(width / BAR_PITCH_PX)));
  const firstSampleOf = (bar: number) => Math.floor((bar * samples.length) / barCount);
  context.fillStyle = '#ffffff';
  for (let bar = 0; bar < barCount; bar += 1) {
    const level = Math.max(...samples.subarray(firstSampleOf(bar), firstSampleOf(bar + 1)));
    const halfHeight = Math.max(2 * ratio, Math.sqrt(level) * 0.43 * backingHeight);
    context.globalAlpha = 0.16 + 0.18 * level ** 0.3;
    context.fillRect(
      Math.round(((bar + 0.5) * backingWidth) / barCount),
      Math.round(backingHeight / 2 - halfHeight),
      Math.max(1, Math.round(ratio)),
      Math.max(1, Math.round(2 * halfHeight)),
    );
  }
}

function WaveformCanvas({ samples }: { samples: Float32Array }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const element = canvas.current!;
    // An observer reports once when it starts and then at most once a frame, after layout and before the paint.
    const observer = new ResizeObserver(([entry]) => entry && drawBars(element, samples, entry.contentRect));
    observer.observe(element);
    return () => observer.disconnect();
  }, [samples]);
  return <canvas ref={canvas} className={styles.canvas} />;
}

/** Fills its block with one bar for each few samples, or with a faint pattern while there are none. */
export function WaveformStrip({ samples }: { samples: Float32Array | null }) {
  return (
    <span className={styles.strip} aria-hidden>
      {samples?.length ? <WaveformCanvas samples={samples} /> : <span className={styles.placeholder} />}
    </span>
  );
}
