/*
 * Exchanges encoded messages with the main process over one WebSocket and matches answers to calls
 * by number. Outgoing calls get a number and leave through `post`; incoming frames are gathered
 * until a message is complete, then either settle a call or go to the listener. In both
 * directions, a text frame announces how many binary frames follow it.
 */
import { decodeValue, encodeValue } from '../bridge/cloned-values';
import type { PageMessage, PageQuestion, RuntimeMessage } from '../bridge/messages';

interface Call {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

type Listener = (message: RuntimeMessage, copy: () => RuntimeMessage) => void;

/** The page's connection to the main process. Messages stay in order, and a message's bytes follow its text. */
export class MainProcess {
  private readonly socket: WebSocket;
  private readonly calls = new Map<number, Call>();
  /**
   * Frames posted before the socket opens. Null from then on, which makes `post` send directly.
   */
  private waiting: (string | Uint8Array<ArrayBuffer>)[] | null = [];
  private lastCallId = 0;
  private text = '';
  private blocks: ArrayBuffer[] = [];
  private missingBlocks = 0;

  constructor(
    address: string,
    private readonly listener: Listener,
  ) {
    this.socket = new WebSocket(address);
    // With the default, `Blob`, the bytes could only be read asynchronously, after later frames
    // had arrived.
    this.socket.binaryType = 'arraybuffer';
    this.socket.onopen = () => {
      for (const frame of this.waiting ?? []) this.socket.send(frame);
      this.waiting = null;
    };
    this.socket.onmessage = ({ data }) => this.readFrame(data);
  }

  /** Encodes the message at once, so the caller may change its values afterwards. */
  post(message: PageMessage): void {
    const { text, blocks } = encodeValue(message);
    const head = `${blocks.length}\n${text}`;
    if (this.waiting) {
      // Copies the blocks, because they are sent later and the caller may change its bytes until
      // then.
      this.waiting.push(head, ...blocks.map((block) => block.slice()));
    } else {
      this.socket.send(head);
      for (const block of blocks as Uint8Array<ArrayBuffer>[]) this.socket.send(block);
    }
  }

  async invoke(channel: string, args: unknown[]): Promise<unknown> {
    return this.call((callId) => ['invoke', callId, channel, args]);
  }

  async ask(question: PageQuestion): Promise<unknown> {
    return this.call((callId) => ['ask', callId, question]);
  }

  private call(message: (callId: number) => PageMessage): Promise<unknown> {
    this.lastCallId += 1;
    const callId = this.lastCallId;
    this.post(message(callId));
    // Registering after the post is early enough: an answer arrives in a later task, and the
    // executor runs at once.
    return new Promise((resolve, reject) => this.calls.set(callId, { resolve, reject }));
  }

  private readFrame(frame: string | ArrayBuffer): void {
    if (typeof frame === 'string') {
      // Splits at the first line break only; later ones belong to the text. `2\nabc` stores `abc`
      // and waits for two binary frames, whereas `0\nabc` is complete at once.
      const lineEnd = frame.indexOf('\n');
      this.missingBlocks = Number(frame.slice(0, lineEnd));
      this.text = frame.slice(lineEnd + 1);
      this.blocks = [];
    } else {
      this.blocks.push(frame);
      this.missingBlocks -= 1;
    }
    if (this.missingBlocks === 0) this.receive(this.text, this.blocks);
  }

  private receive(text: string, blocks: ArrayBuffer[]): void {
    const message = decodeValue(text, blocks) as RuntimeMessage;
    if (message[0] !== 'answer' && message[0] !== 'failure') {
      this.listener(
        message,
        () =>
          decodeValue(
            text,
            blocks.map((block) => block.slice()),
          ) as RuntimeMessage,
      );
      return;
    }
    const [kind, callId, value] = message;
    const call = this.calls.get(callId);
    // Forgets the call before settling it, so a repeated answer finds nothing and is ignored.
    this.calls.delete(callId);
    if (kind === 'answer') call?.resolve(value);
    else call?.reject(new Error(value as string));
  }
}
