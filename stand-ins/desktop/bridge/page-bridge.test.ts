/*
 * Exercises the bridge between a page and the main process of one sample application that all
 * tests here share. Each test passes `sample.run` a function that opens a window, registers
 * `ipcMain` handlers or listeners, and drives `pageBridge` through `inPage`. It returns plain
 * results, which are compared outside. Main-process registrations aren't tied to a window, so
 * tests use distinct channels for them or remove them.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../testing/sample-application';

let sample: SampleApplication;

beforeAll(async () => {
  sample = await startSample();
});
afterAll(endSamples);

test('values arrive as they were at the call, in both directions', async () => {
  const result = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow();
    const received: unknown[] = [];
    ipcMain.handle('echo', (_event, ...values) => {
      received.push(...values);
      return values;
    });
    const inThePage = await inPage(window, async () => {
      const memory = new Uint8Array([1, 2, 3, 4]);
      const record = { absent: undefined, nothing: null, numbers: [Number.NaN, -Infinity], at: new Date(5) };
      const answer = pageBridge.request('echo', record, memory.subarray(1, 3), memory.buffer);
      // Both changes come after the call but before its answer. If the request encoded its
      // arguments later, the bytes would arrive as 9s and `numbers` with a third entry.
      memory.fill(9);
      record.numbers.push(7);
      const [back, view, buffer] = (await answer) as [typeof record, Uint8Array, ArrayBuffer];
      // The view covers two of four bytes, and its copy must have a buffer of just 2: the memory
      // around a view doesn't travel with it.
      return [
        'absent' in back && back.absent === undefined && back.nothing === null,
        Number.isNaN(back.numbers[0]) && back.numbers.length === 2 && back.at.getTime() === 5,
        view instanceof Uint8Array && [...view].join() === '2,3' && view.buffer.byteLength === 2,
        buffer instanceof ArrayBuffer && [...new Uint8Array(buffer)].join() === '1,2,3,4',
      ];
    });
    ipcMain.removeHandler('echo');
    window.destroy();
    return { inThePage, received };
  });
  expect(result.inThePage).toEqual([true, true, true, true]);
  // `toStrictEqual` also tells a property that is undefined from one that is missing, which
  // `toEqual` would let pass.
  expect(result.received).toStrictEqual([
    { absent: undefined, nothing: null, numbers: [Number.NaN, -Infinity], at: new Date(5) },
    new Uint8Array([2, 3]),
    new Uint8Array([1, 2, 3, 4]).buffer,
  ]);
});

test('a page hears of refusals in the runtime’s words', async () => {
  const messages = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow();
    ipcMain.handle('refuse', () => {
      throw new RangeError('too far');
    });
    // This handler succeeds, but its result can't be cloned, so the failure arises only when the
    // answer is sent.
    ipcMain.handle('answer with a function', () => () => 1);
    const texts = await inPage(window, () => {
      // A call that unexpectedly succeeds yields its value as text, so it shows up in the
      // comparison below.
      const failure = (call: () => Promise<unknown>) => call().then(String, (error: Error) => error.message);
      return Promise.all([
        failure(() => pageBridge.request('refuse')),
        failure(() => pageBridge.request('unknown')),
        failure(() => pageBridge.request('answer with a function')),
        failure(() => pageBridge.request('refuse', () => 1)),
      ]);
    });
    window.destroy();
    return texts;
  });
  // The last message has no prefix and doesn't say "too far": the function among the arguments
  // can't be cloned, so the request fails before the handler runs. It must reject rather than
  // throw, or `failure` couldn't catch it.
  expect(messages).toEqual([
    "Error invoking remote method 'refuse': RangeError: too far",
    "Error invoking remote method 'unknown': Error: No handler registered for 'unknown'",
    "Error invoking remote method 'answer with a function': Error: An object could not be cloned.",
    'An object could not be cloned.',
  ]);
});

test('thousands of messages and requests arrive in the order in which they were sent, also past a failing listener', async () => {
  const result = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow();
    const order: number[] = [];
    const failures: string[] = [];
    // Collects the listener's error, which would otherwise end the process.
    process.on('uncaughtException', ({ message }) => failures.push(message));
    ipcMain.on('count', (_event, value: number) => {
      // Pushed before the throw, so 10 is still counted.
      order.push(value);
      if (value === 10) throw new Error('listener failed');
    });
    ipcMain.handle('counted', (_event, value: number) => order.push(value));
    await inPage(window, async () => {
      // Sends 0 to 9,998 without waiting. The request with 9,999 is the 10,000th value and also
      // the barrier: once it is answered, all earlier messages must have been handled.
      for (let value = 0; value < 9_999; value += 1) pageBridge.post('count', value);
      await pageBridge.request('counted', 9_999);
    });
    process.removeAllListeners('uncaughtException');
    window.destroy();
    return { isInOrder: order.every((value, index) => value === index), count: order.length, failures };
  });
  expect(result).toEqual({ isInOrder: true, count: 10_000, failures: ['listener failed'] });
});

test('a push reaches each listener with values of its own, and none that has unsubscribed', async () => {
  const heard = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow();
    await inPage(window, () => {
      const spoil = (record: unknown) => {
        (record as { name: string }).name += ' spoilt';
      };
      // Registered first, so a record shared between listeners would reach the next one as "first
      // spoilt".
      pageBridge.listen('update', spoil);
      pageBridge.listen('update', (record) => pageBridge.post('heard', record));
      const unsubscribe = pageBridge.listen('update', () => pageBridge.post('heard', 'too late'));
      unsubscribe();
      // A second call must do nothing, in particular not remove another listener.
      unsubscribe();
    });
    const answers: unknown[] = [];
    const done = new Promise<void>((resolve) => {
      // `push` returns the new length, so this resolves at the second answer. Had the third
      // listener stayed, "too late" would be among the first two.
      ipcMain.on('heard', (_event, value) => answers.push(value) === 2 && resolve());
    });
    window.webContents.send('update', { name: 'first' });
    window.webContents.send('update', { name: 'second' });
    await done;
    window.destroy();
    return answers;
  });
  expect(heard).toEqual([{ name: 'first' }, { name: 'second' }]);
});

test.each(['by a header', 'in the page'])(
  'the bridge works on a page of another loopback server that sets its policy %s',
  async (place) => {
    // Inline scripts may run, but connections are limited to the page's own origin, which doesn't
    // include a socket on another port.
    const policy = "default-src 'self'; connect-src 'self'; script-src 'unsafe-inline'";
    const server = createServer((_request, response) => {
      response.setHeader('content-type', 'text/html');
      if (place === 'by a header') response.setHeader('content-security-policy', policy);
      // The element is present in both cases; the header case adds the same policy to the
      // response.
      response.end(
        `<!doctype html><meta http-equiv="content-security-policy" content="${policy}"><body>Sign in</body>`,
      );
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/auth`;
    const answer = await sample.run(async ({ electron: { BrowserWindow, ipcMain }, folder, inPage }, url) => {
      // `handleOnce` drops the handler after one request, so the second case can register the
      // channel again.
      ipcMain.handleOnce('where', (event) => event.senderFrame?.url);
      const window = new BrowserWindow({ webPreferences: { preload: `${folder}/bridge.cjs` } });
      await window.loadURL(url);
      const result = await inPage(window, () => pageBridge.request('where'));
      window.destroy();
      return result;
    }, address);
    // Connections kept alive would otherwise hold the server open after `close`.
    server.closeAllConnections();
    server.close();
    expect(answer).toBe(address);
  },
);

test('only the message of an error crosses the bridge, and no prototype', async () => {
  const seen = await sample.run(async ({ openWindow, inPage }) => {
    const window = await openWindow();
    const result = await inPage(window, async () => {
      class Point {
        /**
         * An own field, which is copied. `length` sits on the prototype and must be gone from the
         * copy.
         */
        x = 1;
        length() {}
      }
      // The copy keeps "too far" but loses `code`, and its name falls back from "RangeError" to
      // "Error".
      const error = Object.assign(new RangeError('too far'), { code: 7 });
      const [point, copy] = pageBridge.echo([new Point(), error]);
      return [point.x, typeof point.length, copy.name, copy.message, typeof copy.code];
    });
    window.destroy();
    return result;
  });
  expect(seen).toEqual([1, 'undefined', 'Error', 'too far', 'undefined']);
});

test('a reload starts the bridge afresh', async () => {
  const result = await sample.run(async ({ electron: { ipcMain }, openWindow, inPage }) => {
    const window = await openWindow();
    let answerLate = () => {};
    ipcMain.handle('late', () => new Promise<void>((resolve) => (answerLate = resolve)));
    await inPage(window, () => {
      void pageBridge.request('late');
      pageBridge.listen('update', () => pageBridge.post('stale'));
    });
    const stale: unknown[] = [];
    ipcMain.on('stale', () => stale.push('stale'));
    // Listens before the reload starts, so the event can't be missed.
    const loaded = new Promise<void>((resolve) => window.webContents.once('did-finish-load', () => resolve()));
    window.reload();
    await loaded;
    // The answer and the push both come after the reload. The new document has neither the pending
    // request nor the `update` listener, so nothing may be posted to `stale`.
    answerLate();
    window.webContents.send('update');
    ipcMain.handle('ping', () => 'pong');
    // Messages keep their order, so a stale post would have arrived before this answer.
    const answer = await inPage(window, () => pageBridge.request('ping'));
    window.destroy();
    return { answer, stale };
  });
  expect(result).toEqual({ answer: 'pong', stale: [] });
});
