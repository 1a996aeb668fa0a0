/** Runs a module as Electron's utility processes do: `node utility-host.js <module> [arguments]`. */
import { EventEmitter } from 'node:events';
import Module from 'node:module';
import { pathToFileURL } from 'node:url';
import { openRequest } from '../main/open-request';

const parentPort = Object.assign(new EventEmitter(), { postMessage: (message: object) => void process.send!(message) });
// Keeps messages until the module adds its first listener.
parentPort.once('newListener', () => process.on('message', (data) => parentPort.emit('message', { data, ports: [] })));
Object.assign(process, { parentPort });
process.on('disconnect', () => process.exit());
// Ignores Ctrl-C, which reaches every process in the terminal, because the application decides whether it quits.
process.on('SIGINT', () => {});

const modules = new Map<string, unknown>([['electron', { net: { request: openRequest } }]]);
// Replaces the speech engine by a simple one. A scenario leaves this variable empty to test the real engine.
if (process.env.LUMAREK_SPEECH_ENGINE) {
  modules.set('sherpa-onnx-node', await import(pathToFileURL(process.env.LUMAREK_SPEECH_ENGINE).href));
}
const loader = Module as unknown as { _load(request: string, ...rest: unknown[]): unknown };
const load = loader._load;
loader._load = (request, ...rest) => modules.get(request) ?? load.call(Module, request, ...rest);

process.argv.splice(1, 1);
await import(pathToFileURL(process.argv[1]!).href);
