/** Runs in every page before the page's own scripts, and starts the bridge script. */
import type { PageSettings } from '../bridge/messages';
import { translateAddresses } from './address-translation';
import { ignoreBrowserPointer } from './browser-pointer';
import { contextBridge } from './context-bridge';
import { receiveDesktopPicture } from './desktop-stream';
import { guardFeatures } from './guarded-features';
import { IpcRenderer } from './ipc-renderer';
import { followKeys, keptLastKey } from './kept-keys';
import { MainProcess } from './main-process';
import { reportTitle } from './page-title';
import { rememberPickedFiles, webUtils } from './picked-files';
import { reportCursor } from './pointer-cursor';
import { followCopies, paste } from './shared-clipboard';
import { followDesktopFocus, setWindowFocus } from './window-focus';

/**
 * The parameters stand in for the names that a CommonJS module expects around it.
 */
type BridgeScript = (
  require: (name: string) => unknown,
  module: { exports: object },
  exports: object,
  process: object,
) => void;

export function startPage(settings: PageSettings, bridgeScript: BridgeScript | null): void {
  // Comes before the frame check, because embedded frames load the application's addresses too.
  // They get nothing else from here: no connection, guards or bridge.
  translateAddresses(settings);
  if (window !== window.top) return;
  followDesktopFocus(settings.isFocused);
  followKeys();
  ignoreBrowserPointer();

  // The callback uses `ipcRenderer`, which is declared further down. That works because socket
  // messages arrive only after this function has returned.
  const mainProcess = new MainProcess(settings.socketUrl, (message, copy) => {
    switch (message[0]) {
      case 'push':
        // Each call of `copy` decodes the message anew, which gives every further listener its own
        // arguments.
        return ipcRenderer.deliver(message[1], message[2], () => copy()[2] as unknown[]);
      case 'focus':
        return setWindowFocus(message[1]);
      case 'files':
        rememberPickedFiles(message[2]);
        // Posted after the files are remembered, so the page can already look up their paths when
        // the main process hears of it. `message[1]` goes back unchanged to identify the request.
        return mainProcess.post(['done', message[1]]);
      case 'paste':
        paste(message[2]);
        return mainProcess.post(['done', message[1]]);
      case 'desktop picture':
        return receiveDesktopPicture(message[1], message[2]);
      case 'key kept?':
        return mainProcess.post(['done', message[1], keptLastKey()]);
    }
  });
  const ipcRenderer = new IpcRenderer(mainProcess);
  guardFeatures(mainProcess);
  followCopies((text) => mainProcess.post(['copied', text]));
  reportTitle((title) => mainProcess.post(['title', title]));
  reportCursor((name) => mainProcess.post(['cursor', name]));

  // The bridge script starts last, when the patches and the connection exist. Without one, the
  // page still keeps all of them.
  if (!bridgeScript) return;
  const electron = { contextBridge, ipcRenderer, webUtils };
  const require = (name: string) => {
    if (name === 'electron' || name === 'electron/renderer') return electron;
    // Only the two `electron` names resolve; any other module fails here with its name in the
    // error.
    throw new Error(`module not found: ${name}`);
  };
  const { platform, versions } = settings;
  const process = { platform, versions, type: 'renderer', sandboxed: true, contextIsolated: true, env: {}, argv: [] };
  const module = { exports: {} };
  // `exports` and `module.exports` begin as the same object, as in CommonJS. Nothing reads them
  // afterwards: a script has its effect through `contextBridge` and `ipcRenderer`.
  bridgeScript(require, module, module.exports, process);
}

export { translateAddresses };
