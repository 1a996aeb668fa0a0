import type { PresetKind } from '#contracts/application/presets';

/** A preset as it is stored in the account, for all machines of the person. */
export interface RemotePreset {
  /** Id of the preset in the editor. */
  clientId: string;
  name: string;
  /** The preset in the editor's own format. */
  payload: unknown;
  /** Version of the payload's format; missing means 1. */
  schemaVersion?: number;
}

export interface StoredRemotePreset extends RemotePreset {
  sortOrder: number;
  updatedAt: string;
}

type RemoteResult<Value = void> = { ok: true; value: Value } | { ok: false; reason: 'unauthenticated' | 'error' };

const SCHEMA_VERSION = 1;

/** The user whose presets this page shows. An editor with unsaved work can stay open while another user signs in. */
let ownerId: string | null = null;
export const getPresetOwnerId = () => ownerId;

/** Calls the backend. Its large client is loaded at the first call. */
async function ask<Value>(
  question: (
    client: typeof import('../account/supabase-client'),
    userId: string,
  ) => PromiseLike<{ data: Value; error: unknown }>,
): Promise<RemoteResult<Value>> {
  try {
    const client = await import('../account/supabase-client');
    const userId = await client.getCurrentUserId();
    ownerId ??= userId;
    if (!userId || userId !== ownerId) return { ok: false, reason: 'unauthenticated' };
    const { data, error } = await question(client, userId);
    return error ? { ok: false, reason: 'error' } : { ok: true, value: data };
  } catch {
    return { ok: false, reason: 'error' };
  }
}

/** Lists the presets in the order in which the person sees them. */
export async function listUserPresets(kind: PresetKind): Promise<RemoteResult<StoredRemotePreset[]>> {
  const result = await ask(({ getSupabaseClient }, userId) =>
    getSupabaseClient()
      .from('user_presets')
      .select('client_id, name, payload, sort_order, schema_version, updated_at')
      .eq('user_id', userId)
      .eq('kind', kind)
      .order('sort_order', { ascending: true }),
  );
  if (!result.ok) return result;
  const rows = result.value ?? [];
  return {
    ok: true,
    value: rows.map(({ client_id, name, payload, sort_order, schema_version, updated_at }) => ({
      clientId: client_id,
      name,
      payload,
      sortOrder: sort_order,
      schemaVersion: schema_version,
      updatedAt: updated_at,
    })),
  };
}

/** Replaces all presets of this kind in the account. */
export const replaceUserPresets = (kind: PresetKind, presets: RemotePreset[]): Promise<RemoteResult> =>
  ask(({ getSupabaseClient }) =>
    getSupabaseClient().rpc('replace_user_presets', {
      p_kind: kind,
      p_presets: presets.map(({ clientId, name, payload, schemaVersion = SCHEMA_VERSION }) => ({
        clientId,
        name,
        payload,
        schemaVersion,
      })),
    }),
  );

/** Returns the id of the person's start-up preset, or null if none was ever stored. */
export async function getUserPresetStartupId(kind: PresetKind): Promise<RemoteResult<string | null>> {
  const result = await ask(({ getSupabaseClient }, userId) =>
    getSupabaseClient()
      .from('user_preset_preferences')
      .select('startup_client_id')
      .eq('user_id', userId)
      .eq('kind', kind)
      .maybeSingle(),
  );
  return result.ok ? { ok: true, value: result.value?.startup_client_id ?? null } : result;
}

export const setUserPresetStartupId = (kind: PresetKind, id: string): Promise<RemoteResult<unknown>> =>
  ask(({ getSupabaseClient }, userId) =>
    getSupabaseClient()
      .from('user_preset_preferences')
      .upsert({ user_id: userId, kind, startup_client_id: id }, { onConflict: 'user_id,kind' }),
  );

/** Returns when the newest preset was stored, or null if no preset has a time. */
export function maxRemoteUpdatedAtMs(presets: StoredRemotePreset[]): number | null {
  const times = presets.map(({ updatedAt }) => Date.parse(updatedAt)).filter(Number.isFinite);
  return times.length > 0 ? Math.max(...times) : null;
}

interface PresetLists {
  remoteCount: number;
  localCount: number;
  remoteUpdatedAtMs: number | null;
  localUpdatedAtMs: number | null;
}

/**
 * Decides whether this machine's or the account's list of presets replaces the other: the newer one, but never an empty
 * list of the account.
 */
export function decidePresetReconciliation(lists: PresetLists): 'apply-remote' | 'push-local' | 'none' {
  const { remoteCount, localCount, remoteUpdatedAtMs, localUpdatedAtMs } = lists;
  const isRemoteNewer = localUpdatedAtMs === null || (remoteUpdatedAtMs ?? 0) > localUpdatedAtMs;
  if (remoteCount > 0 && isRemoteNewer) return 'apply-remote';
  return localCount > 0 ? 'push-local' : 'none';
}
