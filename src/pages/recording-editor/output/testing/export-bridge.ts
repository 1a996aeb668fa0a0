/*
 * Provides the fake main process for export tests, with answers that let a start succeed until a
 * test replaces some of them.
 */
import type { NativeExportCapabilities } from '#contracts/export/export-job';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';

/**
 * Lists both output modes, so neither MP4 nor GIF is refused. Tests spread this object and change
 * single fields.
 */
export const CAPABLE_HELPER: NativeExportCapabilities = {
  version: '1',
  platform: 'darwin',
  available: true,
  supportsNativeExport: true,
  supportsVideoToolbox: false,
  supportsMetal: false,
  supportedOutputModes: ['mp4', 'animated-gif'],
};

/** Installs a fake main process with a native helper. Every export gets the job id "job". */
export const installExportBridge = (answers: BridgeAnswers = {}) =>
  installFakePageBridge({
    chooseExportOutputPath: (format) => `/tmp/Demo.${format}`,
    exportGetCapabilities: () => CAPABLE_HELPER,
    // The fixed path lets a test recognise the manifest among the deleted files.
    exportWriteManifest: () => ({ manifestPath: '/tmp/manifest.json' }),
    exportAppendManifest: () => {},
    exportHashManifest: () => 'hash',
    exportStart: () => ({ jobId: 'job' }),
    exportCancel: () => {},
    listExportJobs: () => [],
    deleteFilePath: () => {},
    revealPath: () => {},
    showRecordingExportCompleteNotification: () => {},
    ...answers,
  });
