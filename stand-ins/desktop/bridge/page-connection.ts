import type { WebSocket } from 'ws';
import type { ClipboardContent } from '../desktop-records';
import { decodeValue, encodeValue } from './cloned-values';
import type { PageMessage, PickedFile, RuntimeMessage } from './messages';

/**
 * Time to wait for a loaded page's WebSocket, which opens late on a busy machine. A page whose policy forbids the
 * connection never opens one.
 */
const LINE_LIMIT_MS = 5000;

/** Copies received bytes into an `ArrayBuffer` of their own, as a page would send it. */
export function ownMemory(data: Buffer): ArrayBuffer {
  const isAlone = data.byteOffset === 0 && data.buffer.byteLength === data.byteLength;
  return (isAlone ? data.buffer : data.buffer.slice(data.byteOffset, data.byteOffset + data.byteLength)) as ArrayBuffer;
}

/** Connection to one document of a page. After a reload or a navigation, answers to the old document are dropped. */
export class PageDocument {
  private text = '';
  private blocks: ArrayBuffer[] = [];
  private missingBlocks = 0;
  /** Functions that close what the document has opened in this process, by id. */
  private readonly resources = new Map<number, () => void>();

  constructor(
    private readonly socket: WebSocket,
    private readonly receive: (message: PageMessage, document: PageDocument) => void,
  ) {
    socket.on('message', (data: Buffer, isBinary) => this.readFrame(data, isBinary));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      for (const id of this.resources.keys()) this.release(id);
    });
  }

  get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN;
  }

  /** Calls `release` when the document closes, unless the resource was released before. */
  hold(id: number, release: () => void): void {
    this.resources.set(id, release);
    if (!this.isOpen) this.release(id);
  }

  release(id: number): void {
    this.resources.get(id)?.();
    this.resources.delete(id);
  }

  /** Encodes the message at once, so the caller may change its values afterwards. */
  send(message: RuntimeMessage): void {
    this.sendEncoded(encodeMessage(message));
  }

  sendEncoded(frames: readonly (string | Uint8Array)[]): void {
    if (!this.isOpen) return;
    for (const frame of frames) this.socket.send(frame);
  }

  close(): void {
    this.socket.terminate();
  }

  private readFrame(data: Buffer, isBinary: boolean): void {
    if (isBinary) {
      this.blocks.push(ownMemory(data));
      this.missingBlocks -= 1;
    } else {
      const lineEnd = data.indexOf('\n');
      this.missingBlocks = Number(data.toString('latin1', 0, lineEnd));
      this.text = data.toString('utf8', lineEnd + 1);
      this.blocks = [];
    }
    if (this.missingBlocks === 0) this.receive(decodeValue(this.text, this.blocks) as PageMessage, this);
  }
}

function encodeMessage(message: RuntimeMessage): (string | Uint8Array)[] {
  const { text, blocks } = encodeValue(message);
  return [`${blocks.length}\n${text}`, ...blocks.map((block) => block.slice())];
}

/** Connection to a page, across reloads and navigations. */
export class PageConnection {
  private document: PageDocument | null = null;
  private isExpectingDocument = false;
  private lineTimer: NodeJS.Timeout | undefined;
  /** Messages for a document whose socket isn't open yet, or whose window is still changing. */
  private waiting: (string | Uint8Array)[][] = [];
  private heldBy = 0;
  private lastNoticeId = 0;
  private readonly notices = new Map<number, (answer: boolean) => void>();

  constructor(
    private readonly receive: (message: PageMessage, document: PageDocument) => void,
    /** Creates the first message to every new document of the page. */
    private readonly greet: () => RuntimeMessage,
  ) {}

  accept(socket: WebSocket): void {
    this.stopExpecting();
    this.document?.close();
    this.document = new PageDocument(socket, (message, document) => {
      if (message[0] === 'done') this.settleNotice(message[1], message[2]);
      else this.receive(message, document);
    });
    this.document.send(this.greet());
    this.flush();
  }

  /** Called when a navigation starts. Later messages are kept for the new document. */
  expectDocument(): void {
    clearTimeout(this.lineTimer);
    this.isExpectingDocument = true;
  }

  documentLoaded(): void {
    if (!this.isExpectingDocument) return;
    clearTimeout(this.lineTimer);
    this.lineTimer = setTimeout(() => {
      this.stopExpecting();
      this.flush();
    }, LINE_LIMIT_MS).unref();
  }

  private stopExpecting(): void {
    clearTimeout(this.lineTimer);
    this.isExpectingDocument = false;
  }

  private get isWaiting(): boolean {
    return this.heldBy > 0 || (this.isExpectingDocument && !this.document?.isOpen);
  }

  send(message: RuntimeMessage): void {
    const frames = encodeMessage(message);
    if (this.isWaiting || this.waiting.length > 0) {
      this.waiting.push(frames);
    } else {
      this.document?.sendEncoded(frames);
    }
  }

  /** Sends the paths of chosen or dropped files to the page, and resolves once the page has them. */
  async announceFiles(files: PickedFile[]): Promise<void> {
    await this.notify((noticeId) => ['files', noticeId, files]);
  }

  async paste(content: ClipboardContent): Promise<void> {
    await this.notify((noticeId) => ['paste', noticeId, content]);
  }

  keptLastKey(): Promise<boolean> {
    return this.notify((noticeId) => ['key kept?', noticeId]);
  }

  private async notify(message: (noticeId: number) => RuntimeMessage): Promise<boolean> {
    if (!this.document) return false;
    this.lastNoticeId += 1;
    const noticeId = this.lastNoticeId;
    const answer = new Promise<boolean>((resolve) => this.notices.set(noticeId, resolve));
    this.send(message(noticeId));
    return answer;
  }

  private settleNotice(noticeId: number, answer = false): void {
    this.notices.get(noticeId)?.(answer);
    this.notices.delete(noticeId);
  }

  /** Delays messages to a page until the page has noticed an earlier change of its window. */
  async holdUntil(change: Promise<unknown>): Promise<void> {
    this.heldBy += 1;
    await change.catch(() => {});
    this.heldBy -= 1;
    this.flush();
  }

  close(): void {
    this.stopExpecting();
    this.document?.close();
    this.document = null;
    this.waiting = [];
    for (const noticeId of this.notices.keys()) this.settleNotice(noticeId);
  }

  private flush(): void {
    if (this.isWaiting) return;
    const waiting = this.waiting;
    this.waiting = [];
    for (const frames of waiting) this.document?.sendEncoded(frames);
  }
}
