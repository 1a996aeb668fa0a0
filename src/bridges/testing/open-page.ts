/*
 * Runs a real bridge script without Electron, so that tests can call the methods it publishes. The
 * script is bundled with esbuild, then run with a substitute for the `electron` module. An event
 * emitter carries the messages to the page: the script listens on it and `push` emits on it.
 * Messages from the page go to `sent`, and handlers set through `answer` supply the results of
 * requests.
 */
import { EventEmitter } from 'node:events';
import path from 'node:path';
import vm from 'node:vm';
import { buildSync } from 'esbuild';
import type { BridgeName } from '#contracts/channels/define';
import type { BridgeMembers } from '#contracts/page-bridge';

/**
 * Keeps each bundled script by bridge name, so that later pages of the same bridge skip the build.
 */
const scripts = new Map<BridgeName, string>();

function bundledScript(bridge: BridgeName): string {
  const built = scripts.get(bridge);
  if (built) return built;
  // Leaves `electron` as a `require` call, which the substitute answers at run time. Other imports
  // must end up in the bundle, because `requireModule` refuses their names.
  const { outputFiles } = buildSync({
    entryPoints: [path.resolve(import.meta.dirname, `../${bridge}-bridge.ts`)],
    bundle: true,
    write: false,
    format: 'cjs',
    platform: 'browser',
    external: ['electron'],
  });
  const script = outputFiles[0]!.text;
  scripts.set(bridge, script);
  return script;
}

/** Runs a bridge script in a simulated page, and records the messages that it sends. */
export function openPage<Bridge extends BridgeName>(bridge: Bridge) {
  const channels = new EventEmitter();
  /** Every message that the page has sent: its channel, then its arguments. */
  const sent: unknown[][] = [];
  const answers = new Map<string, (...args: unknown[]) => unknown>();
  const published = new Map<string, unknown>();

  const electron = {
    contextBridge: { exposeInMainWorld: (name: string, value: unknown) => published.set(name, value) },
    ipcRenderer: {
      on: (channel: string, listener: (...args: unknown[]) => void) => channels.on(channel, listener),
      off: (channel: string, listener: (...args: unknown[]) => void) => channels.off(channel, listener),
      removeAllListeners: (channel: string) => channels.removeAllListeners(channel),
      // Cloning fails for functions, as sending does in Electron, so a method that passes on a
      // click event or a callback throws here.
      send: (channel: string, ...args: unknown[]) => void sent.push([channel, ...structuredClone(args)]),
      invoke: async (channel: string, ...args: unknown[]) => {
        sent.push([channel, ...structuredClone(args)]);
        try {
          // A channel without a handler answers undefined.
          return structuredClone(await answers.get(channel)?.(...args));
        } catch (error) {
          // Repeats the wording of Electron's own error, including the "Error: " that the text
          // form of an error adds, so that the bridge has a real prefix to remove.
          throw new Error(`Error invoking remote method '${channel}': ${error}`);
        }
      },
    },
    webUtils: {
      getPathForFile: (file: { path?: string }) => {
        if (file.path === undefined) throw new TypeError('This is no file.');
        return file.path;
      },
    },
  };

  const requireModule = (name: string) => {
    if (name !== 'electron') throw new Error(`module not found: ${name}`);
    return electron;
  };
  // The wrapper hands the script its `require` as a parameter.
  vm.runInThisContext(`(function (require) { ${bundledScript(bridge)} })`)(requireModule);

  return {
    published,
    pageBridge: published.get('pageBridge') as BridgeMembers<Bridge>,
    sent,
    /** Sets the answer to a request, in place of the main process's handler. */
    answer: (channel: string, handler: (...args: unknown[]) => unknown) => answers.set(channel, handler),
    // The first value stands for Electron's event object, which the bridge must keep from the
    // page's callbacks.
    push: (channel: string, ...payload: unknown[]) => channels.emit(channel, { sender: {} }, ...payload),
  };
}
