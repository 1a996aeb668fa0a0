import { useLayoutEffect, useMemo, useRef } from 'react';
import styles from './waveform-strip.module.css';

const BAR_PITCH_PX = 3;
/** Narrower blocks have no canvas. Each canvas is a compositing layer, and hundreds would make drags stutter. */
const CANVAS_FROM_PX = 48;

const countBars = (samples: Float32Array, widthPx: number): number =>
  Math.min(samples.length, Math.max(1, Math.floor(widthPx / BAR_PITCH_PX)));

const levelOf = (samples: Float32Array, bar: number, barCount: number): number => {
  const [first, end] = [bar, bar + 1].map((index) => Math.floor((index * samples.length) / barCount));
  return Math.max(...samples.subarray(first, end));
};

const opacityOf = (level: number): number => 0.16 + 0.18 * level ** 0.3;

function drawBars(canvas: HTMLCanvasElement, samples: Float32Array, { width, height }: DOMRectReadOnly): void {
  const context = canvas.getContext('2d');
  if (!context || width === 0 || height === 0) return;
  const ratio = Math.min(window.devicePixelRatio || 1, 2);
  const backingWidth = Math.max(1, Math.round(width * ratio));
  const backingHeight = Math.max(1, Math.round(height * ratio));
  if (canvas.width !== backingWidth) canvas.width = backingWidth;
  if (canvas.height !== backingHeight) canvas.height = backingHeight;
  context.clearRect(0, 0, backingWidth, backingHeight);

  const barCount = countBars(samples, width);
  context.fillStyle = '#ffffff';
  for (let bar = 0; bar < barCount; bar += 1) {
    const level = levelOf(samples, bar, barCount);
    const halfHeight = Math.max(2 * ratio, Math.sqrt(level) * 0.43 * backingHeight);
    context.globalAlpha = opacityOf(level);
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
    // Draws the waveform at once and after each change of its size. The observer reports at most once a frame, after
    // the layout and before the paint.
    const observer = new ResizeObserver(([entry]) => entry && drawBars(element, samples, entry.contentRect));
    observer.observe(element);
    return () => observer.disconnect();
  }, [samples]);
  return <canvas ref={canvas} className={styles.canvas} />;
}

/** Returns the bars as a CSS background, which is cheap for the few bars of a narrow block. */
function describeBars(samples: Float32Array, widthPx: number): string {
  const barCount = countBars(samples, widthPx);
  return Array.from({ length: barCount }, (_, bar) => {
    const level = levelOf(samples, bar, barCount);
    const color = `rgb(255 255 255 / ${opacityOf(level).toFixed(2)})`;
    const height = `max(4px, ${(86 * Math.sqrt(level)).toFixed(0)}%)`;
    const left = Math.round(((bar + 0.5) * widthPx) / barCount);
    // The background is as wide as its block, so that it begins on a whole pixel wherever the block lies.
    const line = `transparent ${left}px, ${color} ${left}px ${left + 1}px, transparent ${left + 1}px`;
    return `linear-gradient(90deg, ${line}) center / 100% ${height} no-repeat`;
  }).join(', ');
}

function NarrowWaveform({ samples, widthPx }: { samples: Float32Array; widthPx: number }) {
  const background = useMemo(() => describeBars(samples, widthPx), [samples, widthPx]);
  return <span className={styles.bars} style={{ background }} />;
}

interface WaveformStripProps {
  samples: Float32Array | null;
  /** Width of the strip in whole pixels. */
  widthPx: number;
}

/** Fills a block with one bar for each few samples, or with a faint pattern while there are none. */
export function WaveformStrip({ samples, widthPx }: WaveformStripProps) {
  let bars = <span className={styles.placeholder} />;
  if (samples?.length) {
    const isNarrow = widthPx < CANVAS_FROM_PX;
    bars = isNarrow ? <NarrowWaveform samples={samples} widthPx={widthPx} /> : <WaveformCanvas samples={samples} />;
  }
  return (
    <span className={styles.strip} aria-hidden>
      {bars}
    </span>
  );
}
