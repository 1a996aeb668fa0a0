import dns from 'node:dns/promises';

/**
 * Answers this process's DNS queries for mail domains without the network. All mail goes to the local mailbox, so every
 * domain accepts mail, except the ones reserved for being invalid.
 */
export function standInForMailDomains(): void {
  dns.resolveMx = async (domain) => {
    if (!domain.endsWith('.invalid')) return [{ exchange: 'localhost', priority: 0 }];
    throw Object.assign(new Error(`queryMx ENOTFOUND ${domain}`), { code: 'ENOTFOUND' });
  };
}
