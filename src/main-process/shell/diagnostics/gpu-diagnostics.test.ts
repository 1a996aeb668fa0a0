/*
 * Feeds events to the Electron double and reads the module's two exports. The status is reassigned
 * in the module, and the import shows each new value because ES module imports are live bindings.
 */
import { expect, test } from 'vitest';
import { app } from '../../testing/electron-double';
import { gpuDiagnosticEvents, latestGpuFeatureStatus, startGpuDiagnostics } from './gpu-diagnostics';

test('the last 20 events of the graphics process are kept, and its latest state', () => {
  startGpuDiagnostics();
  expect(latestGpuFeatureStatus).toBeNull();
  app.gpuFeatureStatus = { webgl: 'enabled' };
  app.emit('gpu-info-update');
  expect(latestGpuFeatureStatus).toEqual({ webgl: 'enabled' });
  expect(gpuDiagnosticEvents).toEqual([{ atIso: expect.any(String), kind: 'info-update' }]);

  // The Utility process is filtered out by its type. The 20 GPU exits and the earlier info-update
  // make 21 events, so the info-update drops out and exit code 1 comes first.
  app.emit('child-process-gone', {}, { type: 'Utility', reason: 'crashed', exitCode: 1 });
  for (let exitCode = 1; exitCode <= 20; exitCode++) {
    app.emit('child-process-gone', {}, { type: 'GPU', reason: 'crashed', exitCode });
  }
  expect(gpuDiagnosticEvents).toHaveLength(20);
  expect(gpuDiagnosticEvents[0]).toMatchObject({ kind: 'process-gone', reason: 'crashed', exitCode: 1 });
});
