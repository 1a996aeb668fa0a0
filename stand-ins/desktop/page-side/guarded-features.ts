/** Replaces features of the browser that need the application's permission, such as the camera. */
import { desktopRequestOf, openDesktopStream } from './desktop-stream';
import { provideEyeDropper } from './eye-dropper';
import type { MainProcess } from './main-process';

/**
 * Browsers use this error name for a denied permission, so a page's usual error handling
 * recognises it.
 */
const refusal = (message: string) => new DOMException(message, 'NotAllowedError');

/**
 * Throws on refusal instead of returning false, so a caller that awaits it stops before it reaches
 * the guarded feature.
 */
async function demand(mainProcess: MainProcess, name: string, mediaTypes?: ('audio' | 'video')[]): Promise<void> {
  const isGranted = await mainProcess.ask({ kind: 'permission', name, ...(mediaTypes && { mediaTypes }) });
  if (!isGranted) throw refusal('Permission denied');
}

function guardMedia(mainProcess: MainProcess): void {
  const devices = navigator.mediaDevices;
  // Browsers leave `mediaDevices` out in insecure contexts; then there is nothing to guard.
  if (!devices) return;
  // Bound before the replacement, because the native method fails without its receiver and the new
  // one has to reach the original.
  const getUserMedia = devices.getUserMedia.bind(devices);
  devices.getUserMedia = async (constraints) => {
    // Lists only the requested kinds: `{ audio: false, video: {} }` gives `['video']`, since an
    // empty object is truthy.
    const mediaTypes = (['audio', 'video'] as const).filter((type) => constraints?.[type]);
    await demand(mainProcess, 'media', mediaTypes);
    const desktopRequest = desktopRequestOf(constraints);
    return desktopRequest ? openDesktopStream(mainProcess, desktopRequest) : getUserMedia(constraints);
  };
  const getDisplayMedia = devices.getDisplayMedia.bind(devices);
  devices.getDisplayMedia = async (options) => {
    await demand(mainProcess, 'display-capture');
    return getDisplayMedia(options);
  };
}

function guardClipboard(mainProcess: MainProcess): void {
  if (!navigator.clipboard) return;
  navigator.clipboard.readText = async () => {
    await demand(mainProcess, 'clipboard-read');
    return (await mainProcess.ask({ kind: 'read clipboard' })) as string;
  };
  navigator.clipboard.writeText = async (text) => {
    await demand(mainProcess, 'clipboard-sanitized-write');
    await mainProcess.ask({ kind: 'write clipboard', text: String(text) });
  };
  // Permission comes first, so a refused page learns only of the refusal, and a permitted one
  // learns that just text is supported.
  navigator.clipboard.read = async () => {
    await demand(mainProcess, 'clipboard-read');
    throw refusal('Only text can be read from the clipboard.');
  };
  navigator.clipboard.write = async () => {
    await demand(mainProcess, 'clipboard-sanitized-write');
    throw refusal('Only text can be written to the clipboard.');
  };
}

function guardNewWindows(mainProcess: MainProcess): void {
  const askToOpen = (url: string, frameName: string, features = '') =>
    mainProcess.post(['open window', url, frameName, features]);
  window.open = (url, frameName = '_blank', features = '') => {
    // Resolves a relative URL here, where the document's base is known. A missing or empty one
    // becomes `about:blank`.
    askToOpen(url ? new URL(url, document.baseURI).href : 'about:blank', frameName, features);
    // The page gets no handle to the new window, the same result as for a blocked popup.
    return null;
  };
  // Listens in the bubbling phase on `window`, after handlers on the elements, so
  // `defaultPrevented` shows whether the page dealt with the click. `closest` finds the link when
  // the click hit something inside it. Links without a target, or with `_self`, navigate normally.
  window.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    if (event.defaultPrevented || !link?.href || !link.target || link.target === '_self') return;
    event.preventDefault();
    askToOpen(link.href, link.target);
  });
}

/** Makes `close()` work in a page. The browser ignores it in windows that no script opened. */
function provideClose(mainProcess: MainProcess): void {
  window.close = () => mainProcess.post(['close window']);
}

export function guardFeatures(mainProcess: MainProcess): void {
  guardMedia(mainProcess);
  guardClipboard(mainProcess);
  guardNewWindows(mainProcess);
  provideClose(mainProcess);
  provideEyeDropper(mainProcess);
}
