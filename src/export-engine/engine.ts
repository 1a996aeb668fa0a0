/** Entry point of the export engine for pages. Import it dynamically, because it is large. */
export { encodeVideoWithZooms, executeVideoExport } from './run/execute-video-export';
export {
  clearVideoEncoderSourceCaches,
  prepareVideoEncoderCameraSources,
  prepareVideoEncoderForSource,
} from './runtime/prepared-sources';
export { resetVideoEncoderRuntime } from './runtime/reset-runtime';
export { warmupExportWorkerRuntime, warmupVideoEncoder } from './sessions/warm-up';
