import { app, BrowserWindow, type WebContents } from 'electron';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { isJsonObject } from '#contracts/base/json';
import { services } from '../../services';
import { assertPresetKind } from '../ipc/argument-validators';
import { registerIpc, sendToPage } from '../ipc/register-ipc';
import { isRevision, PresetCacheStore } from './preset-cache-store';

let activePresetCacheStore: PresetCacheStore | null = null;
/**
 * The account whose presets each page shows. An editor with unsaved work can stay open after a sign-out, and its
 * presets must not replace those of the next account.
 */
const userIdOfPage = new WeakMap<WebContents, string>();

/** Returns the preset store of the signed-in account. */
function getActivePresetCacheStore(page: WebContents): PresetCacheStore {
  const userId = services.account.getVerifiedUserId();
  if ((userIdOfPage.get(page) ?? userId) !== userId)
    throw new Error('This window holds the presets of another account.');
  userIdOfPage.set(page, userId);
  if (activePresetCacheStore?.userId !== userId) {
    activePresetCacheStore = new PresetCacheStore(app.getPath('userData'), userId);
  }
  return activePresetCacheStore;
}

/** Drops the cached presets of the signed-in account. Call this after deleting their file, or it is written again. */
export function dropActivePresetCacheStore(): void {
  activePresetCacheStore = null;
}

/**
 * Sends changed presets to the other windows that show the same account. The page that made the change already has
 * them.
 */
function broadcastPresetCacheChanged(snapshot: PresetCacheSnapshot, writer: WebContents): void {
  const userId = userIdOfPage.get(writer);
  for (const window of BrowserWindow.getAllWindows()) {
    if (window.isDestroyed() || window.webContents === writer) continue;
    const isOfAccount = (userIdOfPage.get(window.webContents) ?? userId) === userId;
    if (isOfAccount) sendToPage(window.webContents, 'preset-cache:updated', snapshot);
  }
}

export function registerPresetCacheService(): void {
  registerIpc('preset-cache:get', (event, kind) => getActivePresetCacheStore(event.sender).get(assertPresetKind(kind)));

  registerIpc(
    'preset-cache:replace',
    (event, kindArgument, baseRevision, records, localUpdatedAtMs, startupPresetId) => {
      const kind = assertPresetKind(kindArgument);
      if (!isRevision(baseRevision)) throw new Error('Preset cache base revision must be a non-negative integer.');
      if (!Array.isArray(records)) throw new Error('Preset cache records must be an array.');
      const result = getActivePresetCacheStore(event.sender).replace({
        kind,
        baseRevision,
        records,
        localUpdatedAtMs: typeof localUpdatedAtMs === 'number' ? localUpdatedAtMs : null,
        startupPresetId: typeof startupPresetId === 'string' ? startupPresetId : undefined,
      });
      if (result.ok) broadcastPresetCacheChanged(result.snapshot, event.sender);
      return result;
    },
  );

  registerIpc('preset-cache:import-legacy', (event, entry) => {
    if (!isJsonObject(entry)) throw new Error('Legacy preset import must be an object.');
    const { importId, records, localUpdatedAtMs, startupPresetId } = entry;
    if (typeof importId !== 'string' || !importId.trim())
      throw new Error('Legacy preset import requires an import id.');
    const kind = assertPresetKind(entry.kind);
    const result = getActivePresetCacheStore(event.sender).importLegacy({
      importId,
      kind,
      records: Array.isArray(records) ? records : undefined,
      localUpdatedAtMs: typeof localUpdatedAtMs === 'number' ? localUpdatedAtMs : null,
      startupPresetId: typeof startupPresetId === 'string' ? startupPresetId : undefined,
    });
    broadcastPresetCacheChanged(result.snapshot, event.sender);
    return result;
  });
}
