import type { WebContents } from 'electron';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpcEvent } from '../shell/ipc/register-ipc';
import { isAnyMediaExported } from './media-in-use';

/** The pages that still write the files of an export or a share, for which there is no job yet. */
const preparingPages = new Set<WebContents>();

/** Whether an export, or that of a share, would end if the application did. */
export const isExportUnderWay = (): boolean => preparingPages.size > 0 || isAnyMediaExported();

export const isPreparedBy = (pageId: number): boolean => [...preparingPages].some(({ id }) => id === pageId);

export function registerExportPreparation(): void {
  registerIpcEvent('export:preparing', ({ sender: page }, isPreparing) => {
    if (isPreparing !== true) return void preparingPages.delete(page);
    if (preparingPages.has(page)) return;
    preparingPages.add(page);
    onPageEnd(page, () => preparingPages.delete(page));
  });
}
