/*
 * Measures how loud a microphone is and gives the result to React as a number. An effect starts
 * one measurement per device, label and enabled state, and its cleanup stops the previous one.
 * Opening the stream and resuming the audio context are asynchronous, so a stop can arrive
 * halfway.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { stopTracks } from '#page-services/media/stop-tracks';
import { createLevelFollower, levelOfSamples } from './microphone-level';
import { openLevelMeterStream } from './open-level-meter-stream';

const SAMPLE_COUNT = 256;

/** Starts to measure the loudness of a microphone. Returns a function that stops it. */
function measureMicrophone(id: string, label: string | undefined, publish: (level: number) => void): () => void {
  let isStopped = false;
  // Undoes what has been acquired so far. `stop` empties the list while reading it, so a second
  // call releases nothing twice.
  const releases: (() => void)[] = [];
  const stop = () => {
    isStopped = true;
    for (const release of releases.splice(0)) release();
  };

  const measure = async () => {
    const stream = await openLevelMeterStream(id, label);
    releases.push(() => stopTracks(stream));
    // A stop during the opening found no stream to release. Calling `stop` again releases the one
    // that has just been registered.
    if (isStopped) return stop();

    const context = new AudioContext({ latencyHint: 'interactive' });
    releases.push(() => void context.close().catch(() => {}));
    const analyser = new AnalyserNode(context, { fftSize: SAMPLE_COUNT, smoothingTimeConstant: 0.55 });
    const source = context.createMediaStreamSource(stream);
    source.connect(analyser);
    releases.push(() => source.disconnect());
    await context.resume();
    // A plain return is enough here, because everything was registered before the wait and `stop`
    // has already released it.
    if (isStopped) return;

    const samples = new Float32Array(SAMPLE_COUNT);
    const follow = createLevelFollower(publish);
    let frame = requestAnimationFrame(function next(nowMs) {
      analyser.getFloatTimeDomainData(samples);
      follow(levelOfSamples(samples), nowMs);
      frame = requestAnimationFrame(next);
    });
    // Reads `frame` only when it runs, so it cancels the latest request, not the first.
    releases.push(() => cancelAnimationFrame(frame));
  };

  measure().catch((error) => {
    // Must be read before `stop` sets the flag. An error after a deliberate stop is dropped, so it
    // can't reset the level of a newer measurement.
    const isCurrent = !isStopped;
    stop();
    if (!isCurrent) return;
    console.warn('Microphone level monitoring is unavailable:', error);
    publish(0);
  });
  return stop;
}

interface MicrophoneLevelOptions {
  deviceId: string | null;
  /** Name of the device in the operating system. */
  label: string | undefined;
  isEnabled: boolean;
}

/** Returns the loudness of the chosen microphone, from 0 to 1, and a function that stops the measurement. */
export function useMicrophoneLevel({ deviceId, label, isEnabled }: MicrophoneLevelOptions) {
  const [level, setLevel] = useState(0);
  const stopMeasuring = useRef<() => void>(undefined);

  useEffect(() => {
    if (!isEnabled || deviceId === null || !navigator.mediaDevices) return;
    const stopCurrent = measureMicrophone(deviceId, label, setLevel);
    stopMeasuring.current = stopCurrent;
    return stopCurrent;
  }, [deviceId, label, isEnabled]);

  const stop = useCallback(() => {
    stopMeasuring.current?.();
    setLevel(0);
  }, []);

  // The effect's cleanup leaves the last level in the state, so it is masked while nothing should
  // be measured.
  return { level: isEnabled && deviceId !== null ? level : 0, stop };
}
