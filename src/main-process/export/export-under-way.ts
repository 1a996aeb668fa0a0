import type { WebContents } from 'electron';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpcEvent } from '../shell/ipc/register-ipc';
import { isAnyMediaExported } from './media-in-use';

/** Pages that are preparing the files of an export or a share, for which no job exists yet. */
const preparingPages = new Set<WebContents>();

/** Whether quitting the application would cancel an export, including that of a share. */
export const isExportUnderWay = (): boolean => preparingPages.size > 0 || isAnyMediaExported();

export const isExportPreparedByPage = (pageId: number): boolean => [...preparingPages].some(({ id }) => id === pageId);

export function registerExportPreparation(): void {
  registerIpcEvent('export:preparing', ({ sender: page }, isPreparing) => {
    if (isPreparing !== true) return void preparingPages.delete(page);
    if (preparingPages.has(page)) return;
    preparingPages.add(page);
    onPageEnd(page, () => preparingPages.delete(page));
  });
}
