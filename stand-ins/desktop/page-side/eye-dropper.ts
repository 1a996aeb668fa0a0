import type { MainProcess } from './main-process';

/** Replaces the browser's `EyeDropper`, which can't see the desktop, by one that picks any colour on it. */
export function provideEyeDropper(mainProcess: MainProcess): void {
  class EyeDropper {
    async open({ signal }: { signal?: AbortSignal } = {}): Promise<{ sRGBHex: string }> {
      const cancel = () => new DOMException('The user canceled the selection.', 'AbortError');
      if (signal?.aborted) throw cancel();
      const stop = () => mainProcess.post(['stop picking']);
      signal?.addEventListener('abort', stop, { once: true });
      const color = await mainProcess.ask({ kind: 'pick color' });
      signal?.removeEventListener('abort', stop);
      if (typeof color !== 'string') throw cancel();
      return { sRGBHex: color };
    }
  }
  Object.defineProperty(window, 'EyeDropper', { value: EyeDropper, writable: true, configurable: true });
}
