/*
 * Renders a narrow strip in a browser and reads the heights of its bars back from the CSS
 * background.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { WaveformStrip } from './waveform-strip';

test('a narrow strip shows the loudest sample of each bar, and silence as dots', async () => {
  const samples = new Float32Array(1000);
  // 30 px give 10 bars of 100 samples each, so sample 250 belongs to the third bar. Silent bars
  // have 0%, which leaves the minimum of 4px.
  samples[250] = 1;
  const { container } = await render(
    <div style={{ position: 'relative', width: 30, height: 100 }}>
      <WaveformStrip samples={samples} widthPx={30} />
    </div>,
  );
  const { background } = container.querySelector<HTMLElement>('[aria-hidden] > *')!.style;
  const heights = [...background.matchAll(/max\(4px, (\d+)%\)/g)].map(([, percent]) => Number(percent));
  expect(heights).toEqual([0, 0, 86, 0, 0, 0, 0, 0, 0, 0]);
});
