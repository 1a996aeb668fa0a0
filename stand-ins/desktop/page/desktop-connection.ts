import type { DesktopState } from '../desktop-records';
import type { DesktopActions } from './desktop-actions';

export type ActionName = keyof DesktopActions;
type Arguments<Name extends ActionName> = Parameters<DesktopActions[Name]>;
type Answer<Name extends ActionName> = Awaited<ReturnType<DesktopActions[Name]>>;

export interface ActionCall {
  id: number;
  action: string;
  args: unknown[];
}

/** First four bytes of a binary message: one of these constants, or the id of the window whose picture follows. */
export const SCREEN = 0;
export const SOUND = 0xffffffff;

/** A viewer sends this after each picture that it has shown. */
export const PICTURE_SHOWN = 'shown';

/** Text messages from the server. */
export type ServerMessage =
  | { kind: 'state'; state: DesktopState }
  | { kind: 'changed'; section: keyof DesktopState; value: never }
  | { kind: 'answer'; id: number; value?: unknown; error?: string };

type Picture = Uint8Array<ArrayBuffer>;
/** Shows a picture. The desktop sends further pictures once the promise has settled. */
type PictureHandler = (windowId: number, picture: Picture) => void | Promise<void>;

interface Waiting {
  resolve: (value: never) => void;
  reject: (error: Error) => void;
}

/** A connection to the desktop, used by its page in a browser and by tests in Node.js. */
export class DesktopConnection {
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Set<() => void>();
  private lastId = 0;
  private current: DesktopState;
  /** Pictures that arrived before a handler was set: the newest of each window. */
  private readonly earlyPictures = new Map<number, Picture>();
  private showPicture: PictureHandler = (windowId, picture) => void this.earlyPictures.set(windowId, picture);
  onSound: (samples: Int16Array) => void = () => {};

  /** Opens a connection. Resolves once the complete state of the desktop has arrived. */
  static open(socket: WebSocket): Promise<DesktopConnection> {
    socket.binaryType = 'arraybuffer';
    return new Promise((resolve, reject) => {
      socket.onclose = ({ reason }) => reject(new Error(`The desktop refused the connection. ${reason}`));
      socket.onmessage = ({ data }) => {
        const message: ServerMessage = JSON.parse(data);
        if (message.kind === 'state') resolve(new DesktopConnection(socket, message.state));
      };
    });
  }

  private constructor(
    private readonly socket: WebSocket,
    state: DesktopState,
  ) {
    this.current = state;
    socket.onmessage = ({ data }) => (typeof data === 'string' ? this.receive(JSON.parse(data)) : this.show(data));
    socket.onclose = () => {
      for (const { reject } of this.waiting.values()) reject(new Error('The desktop has closed.'));
      this.waiting.clear();
      this.announce();
    };
  }

  get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN;
  }

  /** Returns the desktop's state. Each change creates a new record and keeps its unchanged sections. */
  readonly state = (): DesktopState => this.current;

  /** Calls the listener after each change, and when the connection ends. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  call<Name extends ActionName>(action: Name, ...args: Arguments<Name>): Promise<Answer<Name>> {
    if (!this.isOpen) return Promise.reject(new Error(`"${action}" can't be sent: the desktop has closed.`));
    this.lastId += 1;
    const call: ActionCall = { id: this.lastId, action, args };
    this.socket.send(JSON.stringify(call));
    return new Promise((resolve, reject) => this.waiting.set(call.id, { resolve, reject }));
  }

  onPicture(handler: PictureHandler): void {
    this.showPicture = handler;
    for (const [windowId, picture] of this.earlyPictures) void handler(windowId, picture);
    this.earlyPictures.clear();
  }

  close(): void {
    this.socket.close();
  }

  private receive(message: ServerMessage): void {
    if (message.kind === 'changed') {
      this.current = { ...this.current, [message.section]: message.value };
      // Calls no listeners for the pointer, which changes constantly. The page that moves it knows its position.
      if (message.section !== 'pointer') this.announce();
    }
    if (message.kind === 'answer') {
      const waiting = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if (message.error === undefined) waiting?.resolve(message.value as never);
      else waiting?.reject(new Error(message.error));
    }
  }

  private async show(data: ArrayBuffer): Promise<void> {
    const id = new DataView(data).getUint32(0);
    if (id === SOUND) return this.onSound(new Int16Array(data, 4));
    try {
      await this.showPicture(id, new Uint8Array(data, 4));
    } finally {
      if (this.isOpen) this.socket.send(PICTURE_SHOWN);
    }
  }

  private announce(): void {
    for (const listener of this.listeners) listener();
  }
}
