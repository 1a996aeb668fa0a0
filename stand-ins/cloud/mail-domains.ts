import dns from 'node:dns/promises';

/**
 * Answers this process's questions about mail domains without the network. All mail arrives in the local mailbox, so
 * every domain accepts it, except those that are reserved for being invalid.
 */
export function standInForMailDomains(): void {
  dns.resolveMx = async (domain) => {
    if (!domain.endsWith('.invalid')) return [{ exchange: 'localhost', priority: 0 }];
    throw Object.assign(new Error(`queryMx ENOTFOUND ${domain}`), { code: 'ENOTFOUND' });
  };
}
