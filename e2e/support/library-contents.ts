/** Adds recent files and projects to a machine before the application starts. */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { DashboardReceipt } from '../../src/contracts/library/dashboard';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import type { Machine } from './machine';

/**
 * The id belongs to the account made from LOCAL_ACCOUNT in this machine's own cloud, so it differs
 * from machine to machine if the backend assigns it.
 */
export const ownerIdOf = ({ cloud }: Machine) =>
  cloud.backend.accounts.ensure(LOCAL_ACCOUNT.email, LOCAL_ACCOUNT.names).id;

/**
 * Creates missing parent folders first and replaces a file of the same name.
 */
export function writeFileIn(folder: string, name: string, content: Buffer | string): string {
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, name), content);
  return path.join(folder, name);
}

/** Adds recent files, the newest first. */
export function seedRecents(machine: Machine, filePaths: string[]): void {
  const receipts = filePaths.map((filePath, index): DashboardReceipt => {
    const { name, ext } = path.parse(filePath);
    // The comparison is exact: any extension other than ".png", even ".PNG", counts as a recording
    // and gets no thumbnail.
    const kind = ext === '.png' ? 'capture' : 'recording';
    // Spaces the times one minute apart, so that the order of the paths survives sorting by time:
    // index 0 is now, index 2 is two minutes ago.
    const createdAtIso = new Date(Date.now() - index * 60_000).toISOString();
    return {
      id: `recent-${index}`,
      kind,
      filePath,
      thumbnailPath: kind === 'capture' ? filePath : null,
      title: name,
      createdAtIso,
    };
  });
  // Replaces the whole list, so a second call drops the receipts of the first.
  writeFileIn(machine.userData, 'receipts.json', JSON.stringify(receipts));
}
