/** Uses shares like a person, and creates shares on the local service before a scenario starts. */
import { randomUUID } from 'node:crypto';
import { DAY_MS, type Share } from '../../stand-ins/cloud/share-service/share-records';
import type { ShareService } from '../../stand-ins/cloud/share-service/share-service';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek } from './machine';

/**
 * Passed to `until` as the limit for the link to appear after the form is sent, in milliseconds
 * (90 seconds).
 */
export const SHARE_LIMIT_MS = 90_000;
/**
 * Finds the button by its neighbour: the element right after it must carry `data-export-trigger`.
 * The label plays no part in the match.
 */
export const SHARE_BUTTON = { css: 'button:has(+ [data-export-trigger])' };
export const SHARE_FORM_BUTTON = { css: '[aria-label="Share video"] [data-primary]' };

/**
 * Opens the library through the status menu. The tray must exist before its "Dashboard" entry can
 * be chosen, so that wait comes first.
 */
export async function openLibrary(lumarek: Lumarek): Promise<RemoteWindow> {
  await lumarek.desktop.until('the status menu', () => lumarek.desktop.state.trays.length > 0);
  await lumarek.desktop.statusMenu('Dashboard');
  const library = await lumarek.window('/library');
  await library.waitUntilShown();
  return library;
}

/** Clicks "Share" in the open form. Returns the link once it is shown. */
export async function submitShare({ desktop }: Lumarek, editor: RemoteWindow): Promise<string> {
  const copy = { role: 'button', name: 'Copy shared link' };
  await editor.click(SHARE_FORM_BUTTON);
  await editor.waitFor({ text: 'Sharing...' });
  // A count of 0 becomes undefined, which keeps `until` waiting. The copy button stands for the
  // link, as it is what the next step needs.
  await until('the link', async () => (await editor.count(copy)) || undefined, SHARE_LIMIT_MS);
  await editor.click(copy);
  await editor.waitFor({ role: 'button', name: 'Copied shared link' });
  return desktop.until('the link to be copied', () => desktop.state.clipboard.text);
}

export async function downloadShare(publicUrl: string): Promise<Buffer> {
  const response = await fetch(`${publicUrl}/video.mp4`);
  // `fetch` also resolves for statuses such as 404, so without this check an error page would be
  // returned as the video.
  if (!response.ok) throw new Error(`The video behind ${publicUrl} is refused with status ${response.status}.`);
  return Buffer.from(await response.arrayBuffer());
}

/** Adds a live share without a video. It is older than all existing ones. */
export function seedShare({ records }: ShareService, ownerId: string, fields: Partial<Share>): Share {
  const output = { sizeBytes: 48_300_000, durationMs: 154_000, checksumSha256: '', width: 1920, height: 1080 };
  const version = {
    id: randomUUID(),
    title: '',
    expiryDays: 30,
    uploadSessionId: '',
    output: { ...output, mimeType: 'video/mp4' as const },
  };
  // The first share gets a creation time one day ago, and the fourth one day and three seconds
  // ago. `fields` comes last and replaces any default, so a caller that passes other `versions`
  // must also pass a matching `currentVersionId`.
  const share: Share = {
    id: randomUUID(),
    slug: randomUUID(),
    ownerId,
    sourceProjectId: randomUUID(),
    title: 'Untitled',
    visibility: 'public',
    viewers: [],
    createdAtMs: Date.now() - DAY_MS - records.shares.length * 1000,
    expiresAtMs: Date.now() + 29 * DAY_MS,
    revokedAtMs: null,
    currentVersionId: version.id,
    versions: [version],
    ...fields,
  };
  records.shares.push(share);
  return share;
}
