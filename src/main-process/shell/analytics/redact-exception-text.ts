import { replaceEmailAddresses } from '../diagnostics/email-addresses';
import { replaceQuotedPaths } from '../diagnostics/quoted-paths';

/** Names of fields with a secret, also as the end of a longer name, such as `client_secret`. */
const secretName =
  '(?<![a-z0-9])(?:authorization|api[_-]?key|access[_-]?token|refresh[_-]?token|secret|password|cookie)';
const scheme = '(?:(?:bearer|basic)\\s+)?';

const quotedSecret = new RegExp(`(${secretName}["']?\\s*[=:]\\s*${scheme})(["'])(?:(?!\\2)[^\\\\]|\\\\[^])*\\2`, 'gi');
const unquotedSecret = new RegExp(`(${secretName}\\s*[=:]\\s*${scheme})[^\\s,;)}\\]]+`, 'gi');
const furtherCookies = /(cookie\s*[=:]\s*<redacted>)(?:;[ \t]*[^\s,;)}\]]+)+/gi;
const bearerToken = /\bbearer\s+[a-z0-9._~+/=-]+/gi;
/**
 * A web address. The host ends at the start of another address in a list, which would otherwise not be recognised
 * without its scheme.
 */
const webAddress =
  /https?:\/\/([^\s/?#@]+@)?([^\s/?#:]+?)(?=[\s/?#:]|https?:\/\/|$)(?::\d+)?(\/[^\s?#)]*)?(\?[^\s#)]*)?(#[^\s)]*)?/gi;
/** A file URL. Folder names can contain brackets and colons, so it continues until the last slash of its line. */
const fileAddress = /file:\/\/\/(?:[^\r\n]*\/)?[^\r\n)\]}]*/gi;
const localPath = /(?:\/(?:Users|home|Volumes)\/(?:[^\r\n]*\/)?|[A-Za-z]:\\)[^\r\n:()[\]{}]*/g;

/**
 * Removes secrets, addresses and local paths from an error text before it is sent. The order of the steps matters,
 * because each relies on the markers of earlier ones. The text is shortened last, so that no half of a secret remains.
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
