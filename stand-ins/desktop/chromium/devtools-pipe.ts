/*
 * Turns a pair of streams into commands that return promises and events that reach listeners. A
 * session adds its own id to each command and hands it to the pipe, which numbers it, writes it
 * and keeps the promise's callbacks in `waiting` until a reply with the same number arrives.
 * Messages without a number are events and go to the session they name, or to the browser's
 * session if they name none. An id must have been passed to `session()` before its commands are
 * sent or its events delivered, and `forget` undoes that.
 */
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

interface Reply {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface Waiting {
  method: string;
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Debugging session with one target of the browser: a page, a worker, or the browser itself. */
export class DevToolsSession {
  /**
   * Lifts Node's limit of ten listeners for an event, above which it prints a warning.
   */
  private readonly events = new EventEmitter().setMaxListeners(0);

  constructor(
    private readonly pipe: DevToolsPipe,
    readonly id: string | undefined,
  ) {}

  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.pipe.send(method, params[0], this.id) as Promise<Commands[Method]['returnType']>;
  }

  /** Sends a command whose failure doesn't matter, because its target may close. */
  attempt<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']): void {
    // Without this handler, Node would by default end the process on the unhandled rejection.
    this.send(method, ...params).catch(() => {});
  }

  on<Name extends keyof Events>(event: Name, listener: (...params: Events[Name]) => void): void {
    this.events.on(event, listener);
  }

  off<Name extends keyof Events>(event: Name, listener: (...params: Events[Name]) => void): void {
    this.events.off(event, listener);
  }

  /** Called for each event of this debugging session. */
  receive(event: string, params: unknown): void {
    this.events.emit(event, params);
  }
}

export class ClosedPageError extends Error {}

const closedPage = (method: string) => new ClosedPageError(`${method}: the page has been closed.`);

/** Speaks the browser's debugging protocol: JSON messages, each followed by a zero byte. */
export class DevToolsPipe {
  readonly browser = new DevToolsSession(this, undefined);
  private readonly sessions = new Map<string, DevToolsSession>();
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private unfinished: Buffer[] = [];
  /**
   * Once this is set, `send` rejects with it instead of writing to a browser that can't answer.
   */
  private closed: Error | null = null;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.read(chunk));
    // Ignores write errors, which occur once the browser has ended.
    output.on('error', () => {});
    input.on('error', () => {});
    input.on('close', () => this.close(new Error('The browser has ended.')));
  }

  session(id: string): DevToolsSession {
    let session = this.sessions.get(id);
    if (!session) {
      session = new DevToolsSession(this, id);
      this.sessions.set(id, session);
    }
    return session;
  }

  /** Rejects a closed target's open commands, since the browser doesn't answer all of them. */
  forget(session: DevToolsSession): void {
    // From here on, `send` rejects for this session and its late events are dropped. The browser's
    // session has no id and isn't in the map.
    if (session.id) this.sessions.delete(session.id);
    for (const [id, { method, sessionId, reject }] of this.waiting) {
      if (sessionId !== session.id) continue;
      this.waiting.delete(id);
      reject(closedPage(method));
    }
  }

  send(method: string, params: unknown, sessionId: string | undefined): Promise<unknown> {
    if (this.closed) return Promise.reject(this.closed);
    if (sessionId !== undefined && !this.sessions.has(sessionId)) return Promise.reject(closedPage(method));
    this.lastId += 1;
    const id = this.lastId;
    // JSON leaves out an undefined `sessionId`, which addresses the browser itself. It also
    // escapes zero characters in strings, so the zero byte can only mean the end.
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    // The callbacks are stored before this method returns, so no reply can be read earlier.
    return new Promise((resolve, reject) => this.waiting.set(id, { method, sessionId, resolve, reject }));
  }

  private close(reason: Error): void {
    this.closed = reason;
    for (const { reject } of this.waiting.values()) reject(reason);
    this.waiting.clear();
  }

  /**
   * Splits the stream at zero bytes, wherever the chunks break. After `{"id":1` and then `}\0{"i`,
   * the first chunk waits whole, the second completes it at `end` 1, and `{"i` waits from `start`
   * 2. Bytes are joined before decoding, so a character split between chunks stays intact.
   */
  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.unfinished.push(chunk.subarray(start, end));
      const message = this.unfinished.length === 1 ? this.unfinished[0]! : Buffer.concat(this.unfinished);
      this.unfinished = [];
      start = end + 1;
      this.receive(JSON.parse(message.toString()) as Reply);
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start));
  }

  private receive({ id, method, params, result, error, sessionId }: Reply): void {
    if (id !== undefined) {
      // The call is undefined if `forget` has already rejected it. Its late reply is then ignored.
      const call = this.waiting.get(id);
      this.waiting.delete(id);
      if (error) call?.reject(new Error(`${call.method}: ${error.message}`));
      else call?.resolve(result);
    } else if (method) {
      const session = sessionId ? this.sessions.get(sessionId) : this.browser;
      session?.receive(method, params);
    }
  }
}
