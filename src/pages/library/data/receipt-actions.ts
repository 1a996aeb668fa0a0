/*
 * Keeps the store's receipts and a short-lived list cache in step while receipts are deleted,
 * renamed, edited or received. Local changes pass through `show`, which writes both places,
 * whereas `read` takes the list from the cache and stores it.
 */
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { getPageBridge } from '#page-services/page-bridge';
import type { LibraryActionResult, LibraryStore } from './library-state';
import { ListCache } from './list-cache';

export function createReceiptActions(store: LibraryStore) {
  const bridge = getPageBridge();
  const receiptsListCache = new ListCache(() => bridge.dashboardReceiptsList());
  const currentReceipts = () => store.getState().receipts ?? [];

  function show(receipts: DashboardReceipt[]): void {
    // Ignores changes before the list is loaded, because they would cache an incomplete list.
    if (store.getState().receipts === null) return;
    // Priming also makes a running read fetch again, so its older answer can't undo this change.
    receiptsListCache.prime(receipts);
    store.update({ receipts });
  }

  const replace = (receipt: DashboardReceipt) =>
    show(currentReceipts().map((each) => (each.id === receipt.id ? receipt : each)));

  async function remove({ id }: DashboardReceipt): Promise<LibraryActionResult> {
    const reply = await bridge.dashboardDeleteReceipt(id);
    if (!reply.ok) return { ok: false, message: reply.error || "Couldn't delete this item." };
    show(currentReceipts().filter((receipt) => receipt.id !== id));
    return reply;
  }

  async function read(force: boolean): Promise<void> {
    // After a failed read, the receipts in the store at that moment stay. If none were loaded yet,
    // the list becomes empty instead of null, and `show` accepts changes from then on.
    store.update({ receipts: await receiptsListCache.read(force).catch(currentReceipts) });
  }

  return {
    remove,
    read,
    /** Handles a changed local file. Reloads the list too, because files may have been added or deleted. */
    receive(receipt: DashboardReceipt): void {
      replace(receipt);
      // Forced, because `replace` has just renewed the cache and a plain read would return that
      // list.
      void read(true);
    },
    async rename(receipt: DashboardReceipt, title: string): Promise<LibraryActionResult> {
      replace({ ...receipt, title });
      const reply = await bridge.dashboardRenameReceipt(receipt.id, title);
      // The new title is already visible, so a refusal puts the given receipt back.
      replace(reply.ok ? reply.receipt : receipt);
      return reply.ok ? reply : { ok: false, message: reply.error || "Couldn't rename." };
    },
    async confirmAndRemove(receipt: DashboardReceipt): Promise<void> {
      if (!confirm(`Delete "${receipt.title}" locally?`)) return;
      const result = await remove(receipt);
      if (!result.ok) alert(result.message);
    },
    async edit({ id }: DashboardReceipt): Promise<void> {
      const reply = await bridge.dashboardEditReceipt(id);
      if ('error' in reply) alert(reply.error || "Couldn't open this item for editing.");
    },
  };
}
