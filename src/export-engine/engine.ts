/** What pages call of the export engine. It is large: an editor loads it only when it needs it. */
export { encodeVideoWithZooms, executeVideoExport } from './run/execute-video-export';
export {
  clearVideoEncoderSourceCaches,
  prepareVideoEncoderCameraSources,
  prepareVideoEncoderForSource,
} from './runtime/prepared-sources';
export { resetVideoEncoderRuntime } from './runtime/reset-runtime';
export { warmupExportWorkerRuntime, warmupVideoEncoder } from './sessions/warm-up';
