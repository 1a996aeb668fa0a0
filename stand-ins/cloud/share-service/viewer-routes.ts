/**
 * The page behind a shared link. A viewer of a private share confirms an e-mail address with a link from the local
 * mailbox.
 */
import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import type { Answer, Call } from '../http-service';
import { escapeHtml, webPage } from '../web-page';
import { type Routes, type ShareContext, success } from './share-context';
import { currentVersionOf, type Share, stateOf } from './share-records';

const COOKIE = 'share_viewer';
const PLAYER_STYLE = `<style>body { max-width: 960px; margin-top: 6vh; overflow-wrap: anywhere; }
video { width: 100%; max-height: 78vh; margin-top: 16px; border-radius: 10px; background: #000; }</style>`;

/**
 * The status follows the spread, because webPage sets 200 and the later property wins.
 */
const notAvailable = (): Answer => ({
  ...webPage('This video is not available', '<p>Its link has been disabled, has expired or never existed.</p>'),
  status: 404,
});

/**
 * Both arguments go into the HTML unescaped, so pass only a share's own slug and fixed text.
 */
const askForAddress = (slug: string, note: string): Answer => ({
  ...webPage(
    'This video is private',
    `<p>${note}</p><form class="card" action="/v/${slug}/request-link">
<input name="email" type="email" required placeholder="Your address" aria-label="Your address"><button>Send me a link</button></form>`,
  ),
  status: 403,
});

/**
 * Answers with the whole video or with one range. For 1000 bytes, "bytes=200-" gives start 200 and
 * end 999, so status 206 and a length of 800. Other forms, such as "bytes=-500" or several ranges,
 * don't match and get the whole file with status 200.
 */
function sendVideo({ headers }: Call, filePath: string, sizeBytes: number): Answer {
  const [range, first = '0', last] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? '') ?? [];
  // The end is inclusive and limited to the last byte. An open range has an empty "last", which
  // falls back to the size and is then limited too.
  const [start, end] = [Number(first), Math.min(last ? Number(last) : sizeBytes, sizeBytes - 1)];
  // Applies to a start beyond the end of the file, such as 1000 of 1000 bytes, and to a reversed
  // range.
  if (start > end) return { status: 416 };
  return {
    status: range ? 206 : 200,
    body: createReadStream(filePath, { start, end }),
    headers: {
      'Content-Type': 'video/mp4',
      'Content-Length': `${end - start + 1}`,
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-store',
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${sizeBytes}` }),
    },
  };
}

export function viewerRoutes(context: ShareContext): Routes {
  /** E-mail addresses by sign-in code (valid once) and by cookie (valid as long as the service runs). */
  const codes = new Map<string | null, string>();
  // The key types admit null and undefined because lookups pass on a missing query value or cookie
  // as it is. Keys are random UUIDs, so such a lookup finds nothing.
  const cookies = new Map<string | undefined, string>();

  function issue(keys: Map<unknown, string>, email: string): string {
    const key = randomUUID();
    keys.set(key, email);
    return key;
  }

  // Pending, revoked and expired shares are treated like unknown slugs, so a viewer can't tell
  // them apart.
  const findLiveShare = (slug: string | undefined) =>
    context.records.shares.find((share) => share.slug === slug && stateOf(share) === 'ready');

  // The owner counts as listed without being among the viewers. The comparison is exact, and an
  // undefined address matches no viewer.
  const isListed = (share: Share, email: string | undefined) =>
    share.viewers.some((viewer) => viewer === email) ||
    context.backend.accounts.list().some((user) => user.id === share.ownerId && user.email === email);

  // The cookie only proves an address. The list is consulted on each request, so a viewer who is
  // taken off it loses access despite the cookie.
  function mayWatch({ headers }: Call, share: Share): boolean {
    const cookie = new RegExp(`${COOKIE}=([\\w-]+)`).exec(headers.cookie ?? '')?.[1];
    return share.visibility === 'public' || isListed(share, cookies.get(cookie));
  }

  return {
    // Creates a sign-in code for the browser. The request contains a refresh token, too, but using it here would revoke
    // the application's own sign-in.
    'POST /api/v1/auth/web-handoff': (call) => success({ code: issue(codes, context.ownerOf(call).email) }),

    'GET /v/*': (call, slug) => {
      const share = findLiveShare(slug);
      if (!share) return notAvailable();
      const code = call.query.get('handoff');
      const email = codes.get(code);
      // Trades the code for a cookie and redirects to the plain link, so that reloading doesn't
      // present the used code again. An unknown or used code falls through to the normal check.
      if (email) {
        codes.delete(code);
        const cookie = `${COOKIE}=${issue(cookies, email)}; HttpOnly; SameSite=Lax`;
        return { status: 303, headers: { Location: `${context.origin}/v/${slug}`, 'Set-Cookie': cookie } };
      }
      if (!mayWatch(call, share)) return askForAddress(share.slug, 'Only the people on its list can watch it.');
      // The relative address resolves against /v/: on the page /v/abc, "abc/video.mp4" becomes
      // /v/abc/video.mp4.
      return webPage(share.title, `${PLAYER_STYLE}<video controls src="${escapeHtml(share.slug)}/video.mp4"></video>`);
    },

    'GET /v/*/request-link': ({ query }, slug) => {
      const share = findLiveShare(slug);
      if (!share) return notAvailable();
      const to = query.get('email')?.trim().toLowerCase() ?? '';
      if (isListed(share, to)) {
        const link = `${context.publicUrlOf(share)}?handoff=${issue(codes, to)}`;
        context.backend.signIn.outbox.push({ to, subject: `Watch ${share.title}`, link, sentAtMs: Date.now() });
      }
      // The answer is the same whether or not a link was sent, so it doesn't reveal who is on the
      // list.
      return askForAddress(share.slug, 'If that address is on the list, a link is in its mailbox.');
    },

    'GET /v/*/video.mp4': (call, slug) => {
      const share = findLiveShare(slug);
      if (!share || !mayWatch(call, share)) return { status: share ? 403 : 404 };
      // A live share has a current version id, since stateOf reports "pending" without one. The
      // announced size serves as file size because joinParts compared the two before publishing.
      const { id, output } = currentVersionOf(share)!;
      return sendVideo(call, context.objectPath(share.id, `${id}.mp4`), output.sizeBytes);
    },
  };
}
