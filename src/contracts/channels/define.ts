/** The role that the main process gives a window when it creates it. */
export type TrustedWindowRole = 'app' | 'auth' | 'permissions' | 'export';

export const everyRole = ['app', 'auth', 'permissions', 'export'] as const;

/** The page-bridge scripts. The main bridge carries every member; the others name theirs. */
export type BridgeName = 'main' | 'auth' | 'permissions' | 'export';

// biome-ignore lint/suspicious/noExplicitAny: any function is a signature here; its users read its own types.
type Signature = (...args: any[]) => unknown;

/** A message from a page to the main process: a request with one answer, or one way. */
export interface IncomingChannel {
  /** The name of its method on `pageBridge`. */
  readonly member: string;
  readonly roles: readonly TrustedWindowRole[];
  /** The method as a page calls it, without the promise around the answer. */
  readonly call: Signature;
  readonly oneWay?: true;
  /** Narrow bridges that list the method too. */
  readonly alsoOn?: readonly BridgeName[];
  /** Names under which the arguments travel as one record, instead of one after another. */
  readonly record?: readonly string[];
  /** Stands in for arguments that the page leaves out. */
  readonly defaults?: readonly unknown[];
}

/** A message from the main process to pages. */
export interface PushChannel {
  /** The name of its `on…` subscription on `pageBridge`. */
  readonly member: string;
  /** The callback that a page subscribes. */
  readonly call: Signature;
  readonly alsoOn?: readonly BridgeName[];
}

/** States a type inside a table of plain values. Nothing exists at run time. */
export const typed = <Type>(): Type => undefined as Type;

export const defineIncoming = <const Table extends Record<string, IncomingChannel>>(table: Table): Table => table;
export const definePushes = <const Table extends Record<string, PushChannel>>(table: Table): Table => table;
