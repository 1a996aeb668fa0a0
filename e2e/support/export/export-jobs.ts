/** Starts exports of given scenes in the running application, like the editor. */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { ExportEngine, ExportJobSnapshot, ExportTelemetrySummary } from '../../../src/contracts/export/export-job';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import { buildHiddenTempOutputPath } from '../../../src/contracts/export/hidden-temp-output-path';
import { until } from '../../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../../stand-ins/desktop/remote/remote-window';
import type { Lumarek, Machine } from '../machine';
import { describeForHelper } from './export-helper';

const EXPORT_LIMIT_MS = 240_000;

/**
 * This script runs in the application's page and collects the snapshots of each job under its id.
 * `waitForExport` first subscribes and starts its timer, and then checks the latest stored
 * snapshot. That check must come last: it may call `end` at once, which uses `stop` and `timer`.
 * It also catches a job that ended before the wait began and sends no more updates. The final
 * `null` gives the evaluation a plain result instead of a function.
 */
const FOLLOW_JOBS = `{
  globalThis.exportUpdates = {};
  pageBridge.onExportJobUpdate((snapshot) => (exportUpdates[snapshot.jobId] ??= []).push(snapshot));
  // Resolves when the export has reached this progress, or with null after a second. Polling more often would take more
  // time than some exports.
  globalThis.waitForExport = (jobId, progress) => new Promise((resolve) => {
    const end = (snapshot) => (stop(), clearTimeout(timer), resolve(snapshot));
    const check = (snapshot) =>
      snapshot.jobId === jobId && (snapshot.status !== 'running' || snapshot.progress >= progress) && end(snapshot);
    const stop = pageBridge.onExportJobUpdate(check);
    const timer = setTimeout(end, 1000, null);
    exportUpdates[jobId]?.slice(-1).forEach(check);
  });
  null;
}`;

/** Creates a folder whose files the application may read. */
export function makeMediaFolder(machine: Machine): string {
  const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
  mkdirSync(folder, { recursive: true });
  return folder;
}

/**
 * Controls exports through the same page bridge that the application's own pages use. Call
 * `follow` first, then `chooseOutput` for the target file, and then `start` or `complete` with the
 * same path.
 */
export class ExportJobs {
  private constructor(
    private readonly lumarek: Lumarek,
    private readonly page: RemoteWindow,
  ) {}

  static async follow(lumarek: Lumarek): Promise<ExportJobs> {
    const page = await lumarek.window('/dock');
    // The listener must be in place before a job starts, because snapshots sent earlier would be
    // missing from `exportUpdates`. The private constructor ensures that no instance exists
    // without it.
    await page.evaluate(FOLLOW_JOBS);
    return new ExportJobs(lumarek, page);
  }

  /** Chooses the file in the save dialog, which allows the application to write there. */
  async chooseOutput(finalPath: string): Promise<void> {
    // Starts to expect the dialog before the request that opens it, so that it can't be missed.
    // The request is awaited last, since it is answered after the choice in the dialog.
    const dialog = this.lumarek.desktop.expectDialog();
    const chosen = this.page.request('chooseExportOutputPath', 'mp4');
    await (await dialog).choosePaths(finalPath);
    await chosen;
  }

  /** Starts an export and returns the job's id. */
  async start(engine: ExportEngine, scene: ExportScene, finalPath: string): Promise<string> {
    // Both engines need this description, since the asset manifest and the duration come from it.
    // A manifest file is written for the native helper alone; for another engine, its path and
    // version are null.
    const manifest = describeForHelper(scene);
    const written =
      engine === 'native-helper'
        ? await this.page.request('exportWriteManifest', { manifestJson: JSON.stringify(manifest) })
        : null;
    // The temporary path is derived from the final one in the same way as in `startExportHelper`.
    // The plan's seconds become milliseconds, so 12.5 turns into 12500.
    const { jobId } = await this.page.request('exportStart', {
      engine,
      engineSelectionReason: 'scenario',
      manifestPath: written?.manifestPath ?? null,
      manifestVersion: written && manifest.manifestVersion,
      qualityPlan: null,
      scene,
      assetManifest: manifest.assetManifest,
      outputTarget: { kind: 'file', tempPath: buildHiddenTempOutputPath(finalPath), finalPath },
      croppedSize: null,
      durationMs: 1000 * manifest.videoPlan.durationSeconds,
    });
    return jobId;
  }

  cancel = (jobId: string) => this.page.request('exportCancel', jobId);

  listRunning = () => this.page.request('listExportJobs');

  /** Returns all states of the export so far. */
  updatesOf = (jobId: string) => this.page.evaluate(`exportUpdates['${jobId}']`) as Promise<ExportJobSnapshot[]>;

  /** Waits until the export has reached this progress or has ended. */
  untilProgress(jobId: string, progress: number): Promise<ExportJobSnapshot> {
    // The page answers null after a second without a result. The probe turns that into undefined,
    // so that a snapshot is the one result that counts as found.
    const probe = async () =>
      ((await this.page.evaluate(`waitForExport('${jobId}', ${progress})`)) as ExportJobSnapshot | null) ?? undefined;
    return until(`the export to reach ${progress} or end`, probe, EXPORT_LIMIT_MS);
  }

  /**
   * Asks for a progress of 2. As long as the reported progress stays below that, the wait ends
   * when the status is no longer `running`, be it by success, failure or cancellation.
   */
  untilEnd = (jobId: string) => this.untilProgress(jobId, 2);

  async complete(engine: ExportEngine, scene: ExportScene, finalPath: string): Promise<ExportJobSnapshot> {
    const end = await this.untilEnd(await this.start(engine, scene, finalPath));
    // A cancelled export throws here as well, because any final status other than `completed`
    // counts as a failure.
    if (end.status !== 'completed') throw new Error(`The export has failed: ${end.errorMessage ?? end.message}`);
    return end;
  }
}

/** Returns the renderers that an export has tried, in order. */
export const listTriedPaths = ({ telemetrySummary }: ExportJobSnapshot): string[] =>
  (telemetrySummary as ExportTelemetrySummary).events.flatMap(({ event, details }) => {
    // Two kinds of event give the same name, so an export that sends both lists it twice.
    if (event === 'worker_job_timing' || event === 'worker_job_fallback') return 'whole job';
    if (event === 'render_renderer_selected')
      return `${details.renderer}${details.usesVideoDecoder ? ' with decoder' : ''}`;
    // Events that say nothing about a renderer return an empty array, which `flatMap` drops from
    // the list.
    return details.reason === 'frame_decode_error' ? 'without decoder' : [];
  });
