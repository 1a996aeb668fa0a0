/** The role that the main process gives a window when it creates it. */
export type TrustedWindowRole = 'app' | 'auth' | 'permissions' | 'export';

export const everyRole = { roles: ['app', 'auth', 'permissions', 'export'] } as const;

/** The page-bridge scripts: one for the application's own windows, a narrow one for each other role. */
export type BridgeName = 'main' | 'auth' | 'permissions' | 'export';

// biome-ignore lint/suspicious/noExplicitAny: any function is a signature here; its users read its own types.
type AnySignature = (...args: any[]) => unknown;

/** How a method is called. Only the compiler knows the signature; the program knows how many arguments it takes. */
export interface Call<Signature extends AnySignature = AnySignature> {
  readonly parameterCount: number;
  readonly signature?: Signature;
}

type ParameterCount<Signature extends AnySignature> = Required<Parameters<Signature>>['length'];

/** `signature<(jobId: string) => ExportJob>(1)`: the number is that of the parameters. */
export function signature<Signature extends AnySignature>(
  ...parameterCount: ParameterCount<Signature> extends 0 ? [] : [ParameterCount<Signature>]
): Call<Signature> {
  return { parameterCount: parameterCount[0] ?? 0 };
}

/** A message from a page to the main process: a request with one answer, or one way. */
export interface IncomingChannel {
  /** The name of its method on `pageBridge`. A message without one is sent by the bridge itself. */
  readonly member?: string;
  /** The method as a page calls it, without the promise around the answer. */
  readonly call: Call;
  /** The windows that may call. Only the application's own (`app`) if absent. */
  readonly roles?: readonly TrustedWindowRole[];
  /** The bridges that carry the method. Only the main bridge if absent. */
  readonly bridges?: readonly BridgeName[];
  readonly oneWay?: true;
  /** Names under which the arguments travel as one record, instead of one after another. */
  readonly record?: readonly string[];
  /** Stands in for arguments that the page leaves out. */
  readonly defaults?: readonly unknown[];
}

/** A message from the main process to pages. */
export interface PushChannel {
  /** The name of its `on…` subscription on `pageBridge`. A push without one is answered by the bridge itself. */
  readonly member?: string;
  /** The callback that a page subscribes. */
  readonly call: Call;
  readonly bridges?: readonly BridgeName[];
}

export const isOnBridge = ({ bridges = ['main'] }: IncomingChannel | PushChannel, bridge: BridgeName): boolean =>
  bridges.includes(bridge);

export const defineIncoming = <const Table extends Record<string, IncomingChannel>>(table: Table): Table => table;
export const definePushes = <const Table extends Record<string, PushChannel>>(table: Table): Table => table;
