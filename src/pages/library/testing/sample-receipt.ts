/*
 * Builds a receipt for tests in which the id also serves as title and file name; `changes` come
 * last and therefore override any default.
 */
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { inDays } from '#shared/sharing/testing/sample-shares.ts';

export const sampleReceipt = (id: string, changes: Partial<DashboardReceipt> = {}): DashboardReceipt => ({
  id,
  kind: 'capture',
  filePath: `/Users/ada/Desktop/${id}`,
  thumbnailPath: null,
  title: id,
  createdAtIso: inDays(0),
  ...changes,
});
