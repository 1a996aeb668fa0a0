/** Role that the main process assigns to each window. It decides which channels the window may use. */
export type TrustedWindowRole = 'app' | 'auth' | 'permissions' | 'export';

export const everyRole = { roles: ['app', 'auth', 'permissions', 'export'] } as const;

/** Names of the bridge scripts: one for the application's windows, and a smaller one for each other role. */
export type BridgeName = 'main' | 'auth' | 'permissions' | 'export';

// biome-ignore lint/suspicious/noExplicitAny: any function is a signature here; its users read its own types.
type AnySignature = (...args: any[]) => unknown;

/** A function's type and its number of parameters. The type exists only for the compiler. */
export interface Call<Signature extends AnySignature = AnySignature> {
  readonly parameterCount: number;
  readonly signature?: Signature;
}

type ParameterCount<Signature extends AnySignature> = Required<Parameters<Signature>>['length'];

/** Declares a function's type and its number of parameters, such as `signature<(jobId: string) => ExportJob>(1)`. */
export function signature<Signature extends AnySignature>(
  ...parameterCount: ParameterCount<Signature> extends 0 ? [] : [ParameterCount<Signature>]
): Call<Signature> {
  return { parameterCount: parameterCount[0] ?? 0 };
}

/** A message from a page to the main process: a request with an answer, or a one-way message. */
export interface IncomingChannel {
  /** Name of the method on `pageBridge`. Without one, only the bridge script sends the message. */
  readonly member?: string;
  /** Signature of the method, without the promise around its result. */
  readonly call: Call;
  /** Roles of the windows that may send the message; by default only `app`, the application's own windows. */
  readonly roles?: readonly TrustedWindowRole[];
  /** Bridges that have the method; by default only the main bridge. */
  readonly bridges?: readonly BridgeName[];
  readonly oneWay?: true;
  /** Field names, if the arguments are sent as one record instead of a list. */
  readonly record?: readonly string[];
  /** Values for arguments that the page leaves out. */
  readonly defaults?: readonly unknown[];
}

/** A message from the main process to pages. */
export interface PushChannel {
  /**
   * Name of the `on…` method on `pageBridge` that listens to the message. Without one, only the bridge script handles
   * it.
   */
  readonly member?: string;
  /** Signature of the subscriber's callback. */
  readonly call: Call;
  readonly bridges?: readonly BridgeName[];
}

export const isOnBridge = ({ bridges = ['main'] }: IncomingChannel | PushChannel, bridge: BridgeName): boolean =>
  bridges.includes(bridge);

export const defineIncoming = <const Table extends Record<string, IncomingChannel>>(table: Table): Table => table;
export const definePushes = <const Table extends Record<string, PushChannel>>(table: Table): Table => table;
