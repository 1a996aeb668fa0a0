/** Applies the browser's rules of the form "MAP host:port host:port" to an address that doesn't go through it. */
export function mapHost(address: string): string {
  const url = new URL(address);
  const rules = [...(process.env.LUMAREK_BROWSER_HOSTS ?? '').matchAll(/MAP (\S+) ([^\s,]+)/g)];
  const [, , target] = rules.find(([, host]) => host === url.host) ?? [];
  return target ? Object.assign(url, { host: target }).href : address;
}

/** The main process then reaches the same services as its pages. */
export function mapHostsOfFetch(): void {
  const { fetch } = globalThis;
  globalThis.fetch = async (input, options) =>
    fetch(input instanceof Request ? input : mapHost(String(input)), options);
}
