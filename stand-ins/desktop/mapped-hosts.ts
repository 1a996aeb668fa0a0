/** Applies the browser's rules of the form "MAP host:port host:port" to an address that doesn't go through it, so that the main process reaches the services that its pages do. */
export function mapHost(address: string): string {
  const url = new URL(address);
  const rules = [...(process.env.LUMAREK_BROWSER_HOSTS ?? '').matchAll(/MAP (\S+) ([^\s,]+)/g)];
  const [, , target] = rules.find(([, host]) => host === url.host) ?? [];
  return target ? Object.assign(url, { host: target }).href : address;
}
