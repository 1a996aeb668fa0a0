import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { EditorKind } from '#contracts/editing/editor-launch';
import type { DashboardReceiptMetadata } from '#contracts/library/dashboard';
import { isMac } from '../../platform';
import { probePngDimensions } from '../../png-file';
import { runTool } from '../../programs/run-tool';

const PROBE_TIMEOUT_MS = 5000;

/** Reads a property from the system's index. Null for a file that isn't indexed. */
async function probeMacMetadataNumber(filePath: string, key: string): Promise<number | null> {
  if (!isMac()) return null;
  const args = ['-raw', '-name', key, filePath];
  const value = Number(await runTool('/usr/bin/mdls', args, { timeoutMs: PROBE_TIMEOUT_MS }).catch(() => ''));
  return Number.isFinite(value) && value > 0 ? value : null;
}

async function probeRecordingMetadata(filePath: string): Promise<Partial<DashboardReceiptMetadata>> {
  const keys = ['kMDItemPixelWidth', 'kMDItemPixelHeight', 'kMDItemDurationSeconds'];
  const [width, height, seconds] = await Promise.all(keys.map((key) => probeMacMetadataNumber(filePath, key)));
  return {
    ...(width && height && { width: Math.round(width), height: Math.round(height) }),
    ...(seconds && { durationMs: Math.round(seconds * 1000) }),
  };
}

export async function getDashboardReceiptMetadata(
  filePath: string,
  kind: EditorKind,
): Promise<DashboardReceiptMetadata> {
  const stats = await stat(filePath);
  if (!stats.isFile()) throw new Error('Receipt path must be a file.');
  const format = path.extname(filePath).slice(1).toUpperCase() || (kind === 'capture' ? 'PNG' : 'VIDEO');
  const details = await (kind === 'capture' ? probePngDimensions(filePath) : probeRecordingMetadata(filePath));
  return { sizeBytes: stats.size, format, ...details };
}
