/** Types for the used part of the package, which has none. */
declare module 'signalsmith-stretch' {
  interface StretchNode extends AudioWorkletNode {
    configure(options: { preset: 'default' | 'cheaper'; splitComputation: boolean }): Promise<void>;
    addBuffers(channels: Float32Array[], transfer: Transferable[]): Promise<number>;
    schedule(change: { active: boolean; output: number; input: number; rate: number }): Promise<unknown>;
  }

  const createStretchNode: {
    (context: BaseAudioContext, options: AudioWorkletNodeOptions): Promise<StretchNode>;
    /** URL of the package's worklet script. */
    moduleUrl?: string;
  };
  export default createStretchNode;
}

declare module 'signalsmith-stretch?url' {
  const url: string;
  export default url;
}
