/** The package has no types. This is the part of it that we use. */
declare module 'signalsmith-stretch' {
  interface StretchNode extends AudioWorkletNode {
    configure(options: { preset: 'default' | 'cheaper'; splitComputation: boolean }): Promise<void>;
    addBuffers(channels: Float32Array[], transfer: Transferable[]): Promise<number>;
    schedule(change: { active: boolean; output: number; input: number; rate: number }): Promise<unknown>;
  }

  const createStretchNode: {
    (context: BaseAudioContext, options: AudioWorkletNodeOptions): Promise<StretchNode>;
    /** The script of its worklet. */
    moduleUrl?: string;
  };
  export default createStretchNode;
}

declare module 'signalsmith-stretch?url' {
  const url: string;
  export default url;
}
