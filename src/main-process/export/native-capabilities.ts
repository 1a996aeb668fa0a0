import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import type { NativeExportCapabilities } from '#contracts/export/export-job';
import { isMac, platform } from '../platform';
import { hasHelper, runHelper } from '../programs/helper-programs';

/** Time limit for asking the native export helper what it supports. Every export waits for the answer. */
const PROBE_TIMEOUT_MS = 30_000;

/** What the native export helper supports, cached after the first request. A failed request is not cached. */
let capabilities: Promise<NativeExportCapabilities> | undefined;

function toCapabilities(answer: Record<string, unknown>): NativeExportCapabilities {
  const { version, supportedOutputModes: modes, reason } = answer;
  return {
    version: typeof version === 'string' ? version : 'unknown',
    platform: typeof answer.platform === 'string' ? answer.platform : platform(),
    available: Boolean(answer.available),
    supportsNativeExport: Boolean(answer.supportsNativeExport),
    supportsVideoToolbox: Boolean(answer.supportsVideoToolbox),
    supportsMetal: Boolean(answer.supportsMetal),
    supportedOutputModes: Array.isArray(modes) ? modes.filter((mode) => typeof mode === 'string') : [],
    ...(typeof reason === 'string' && { reason }),
  };
}

const unavailable = (version: string, reason: string) => toCapabilities({ version, reason });

async function probe(): Promise<NativeExportCapabilities> {
  if (!isMac()) return unavailable('unavailable', 'native_helper_requires_macos');
  if (!hasHelper('lumarek-export-helper')) return unavailable('missing', 'native_helper_binary_missing');
  const { stdout } = await runHelper('lumarek-export-helper', ['--capabilities'], { timeoutMs: PROBE_TIMEOUT_MS });
  const answer: unknown = JSON.parse(stdout);
  if (!isJsonObject(answer)) throw new Error(`The export helper's capabilities are no object: ${stdout.trim()}`);
  return toCapabilities(answer);
}

/** Returns what the native export helper supports. Never rejects. */
export function getNativeExportCapabilities(): Promise<NativeExportCapabilities> {
  capabilities ??= probe().catch((error) => {
    capabilities = undefined;
    return unavailable('error', messageOf(error));
  });
  return capabilities;
}
