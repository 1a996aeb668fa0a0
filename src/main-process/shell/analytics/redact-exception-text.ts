import { replaceEmailAddresses } from '../diagnostics/email-addresses';
import { replaceQuotedPaths } from '../diagnostics/quoted-paths';

/** The name of a field that holds a secret, also as the end of a longer one: `client_secret`. */
const secretName =
  '(?<![a-z0-9])(?:authorization|api[_-]?key|access[_-]?token|refresh[_-]?token|secret|password|cookie)';
const scheme = '(?:(?:bearer|basic)\\s+)?';

const quotedSecret = new RegExp(`(${secretName}["']?\\s*[=:]\\s*${scheme})(["'])(?:(?!\\2)[^\\\\]|\\\\[^])*\\2`, 'gi');
const unquotedSecret = new RegExp(`(${secretName}\\s*[=:]\\s*${scheme})[^\\s,;)}\\]]+`, 'gi');
const furtherCookies = /(cookie\s*[=:]\s*<redacted>)(?:;[ \t]*[^\s,;)}\]]+)+/gi;
const bearerToken = /\bbearer\s+[a-z0-9._~+/=-]+/gi;
/** A host ends where the next address of a list begins: without its scheme, that one would pass unseen. */
const webAddress =
  /https?:\/\/([^\s/?#@]+@)?([^\s/?#:]+?)(?=[\s/?#:]|https?:\/\/|$)(?::\d+)?(\/[^\s?#)]*)?(\?[^\s#)]*)?(#[^\s)]*)?/gi;
/** A folder's name may hold brackets and colons, so a path goes on up to the last slash of its line. */
const fileAddress = /file:\/\/\/(?:[^\r\n]*\/)?[^\r\n)\]}]*/gi;
const localPath = /(?:\/(?:Users|home|Volumes)\/(?:[^\r\n]*\/)?|[A-Za-z]:\\)[^\r\n:()[\]{}]*/g;

/**
 * Takes secrets, addresses and local paths out of an error text that leaves the machine. The order matters: each step
 * relies on the markers of those before it. Clipping comes last, so that it can't cut a secret in two and leave half.
 */
export function redactExceptionText(text: string, maxLength: number): string {
  const withoutSecretsAndAddresses = text
    .replace(quotedSecret, '$1$2<redacted>$2')
    .replace(unquotedSecret, '$1<redacted>')
    .replace(bearerToken, 'Bearer <redacted>')
    .replace(furtherCookies, '$1')
    .replace(webAddress, (address, user, host, path, query, fragment) =>
      user || path || query || fragment ? `https://${host}/<redacted>` : address,
    );
  const withoutPaths = replaceQuotedPaths(withoutSecretsAndAddresses, '<local-path>')
    .replace(fileAddress, 'file://<local-path>')
    .replace(localPath, '<local-path>');
  return replaceEmailAddresses(withoutPaths, '<email>')
    .replace(/[^\S\r\n]+/g, ' ')
    .trim()
    .slice(0, maxLength);
}
