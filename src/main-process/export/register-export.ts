import { provideServices } from '../services';
import { registerExportDestination } from './export-destination';
import { registerExportManifests } from './export-manifests';
import { registerExportOutputs } from './export-output';
import { exports } from './exports';
import { registerFileStore } from './file-store';

/** Provides this area's services to the others and answers its channels. */
export function registerExport(): void {
  provideServices({ exports });
  registerExportDestination();
  registerExportManifests();
  registerExportOutputs();
  registerFileStore();
}
