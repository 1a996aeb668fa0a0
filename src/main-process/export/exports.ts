import { app } from 'electron';
import { platform } from '../platform';
import type { ExportService } from '../services';

/** No export runs yet: no page is the runner of one. */
export const exports: ExportService = {
  isRunnerSender: () => false,
  ownsOutput: () => false,
  getNativeExportCapabilities: async () => ({
    version: app.getVersion(),
    platform: platform(),
    available: false,
    supportsNativeExport: false,
    supportsVideoToolbox: false,
    supportsMetal: false,
    supportedOutputModes: [],
    reason: 'This build has no native exporter.',
  }),
};
