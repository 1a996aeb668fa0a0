import { useState } from 'react';
import type { WaveformState } from './waveform-artifact';
import { type PreparedWaveform, prepareWaveform } from './waveform-samples';

const UNMEASURED_WIDTH_PX = 1024;

/** Prepares each waveform once, for the width that the timeline has at that time. Zooming doesn't repeat this. */
export function usePreparedWaveforms(contentWidth: number) {
  const [prepared] = useState(() => new WeakMap<object, PreparedWaveform | null>());
  return (state: WaveformState | undefined): PreparedWaveform | null => {
    if (state?.status !== 'ready') return null;
    if (!prepared.has(state.artifact)) {
      prepared.set(state.artifact, prepareWaveform(state, contentWidth || UNMEASURED_WIDTH_PX));
    }
    return prepared.get(state.artifact) ?? null;
  };
}
