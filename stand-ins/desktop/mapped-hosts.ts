/**
 * Applies Chromium's host rules ("MAP host:port host:port") to an address, so that the main process reaches the same
 * services as its pages.
 */
export function mapHost(address: string): string {
  const url = new URL(address);
  const rules = [...(process.env.LUMAREK_BROWSER_HOSTS ?? '').matchAll(/MAP (\S+) ([^\s,]+)/g)];
  const [, , target] = rules.find(([, host]) => host === url.host) ?? [];
  return target ? Object.assign(url, { host: target }).href : address;
}
