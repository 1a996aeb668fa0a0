/*
 * Downloads and runs the speech model in a process of its own. A thread would not be enough: the engine crashes its
 * whole process if the model is damaged or the thread ends at the wrong moment.
 */
import { createRequire } from 'node:module';
import type { Net } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import { createParakeetRunner } from './parakeet-runner';
import { ALREADY_IN_PROGRESS, type WorkerMessage, type WorkerOrder } from './worker-protocol';

const { parentPort } = process;
if (!parentPort) throw new Error('Transcript worker requires a parent port');

const post = (message: WorkerMessage) => parentPort.postMessage(message);
// Loaded with `require`, because a utility process has only a few of Electron's modules.
const { net }: { net: Net } = createRequire(import.meta.url)('electron');
const transcribeWavPaths = createParakeetRunner(
  JSON.parse(process.argv.at(-1)!),
  (isLoading) => post({ type: 'loading', isLoading }),
  (options) => net.request(options),
);
let running: AbortController | null = null;

async function run(wavPaths: readonly string[]): Promise<void> {
  if (running) return post({ type: 'error', error: ALREADY_IN_PROGRESS });
  running = new AbortController();
  const { signal } = running;
  post({ type: 'progress', progress: { phase: 'starting' } });
  try {
    const transcript = await transcribeWavPaths(wavPaths, (progress) => post({ type: 'progress', progress }), signal);
    post({ type: 'result', data: new TextEncoder().encode(JSON.stringify(transcript)) });
  } catch (error) {
    post({ type: 'error', error: messageOf(error), cancelled: signal.aborted });
  } finally {
    running = null;
  }
}

parentPort.on('message', ({ data }: { data: WorkerOrder }) => {
  if (data.type === 'cancel') running?.abort();
  else void run(data.wavPaths);
});
