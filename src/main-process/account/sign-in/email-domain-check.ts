import dns from 'node:dns/promises';
import type { EmailDomainStatus } from '#contracts/account/account';

const EMAIL_DOMAIN_MX_LOOKUP_TIMEOUT_MS = 4000;

function extractEmailDomain(email: string): string | null {
  const [local, domain, ...rest] = email.trim().split('@');
  return local && domain?.includes('.') && rest.length === 0 ? domain : null;
}

/** Returns "no-mx" only after a definite "not found" of the name server. Other errors say nothing about the domain. */
function classifyMxLookupError(error: unknown): EmailDomainStatus {
  const { code } = Object(error) as NodeJS.ErrnoException;
  return code === 'ENOTFOUND' || code === 'ENODATA' ? 'no-mx' : 'unknown';
}

/** Checks whether the address's domain accepts mail. */
export async function checkEmailDomain(
  email: unknown,
  resolveMx: (domain: string) => Promise<unknown[]> = dns.resolveMx,
): Promise<EmailDomainStatus> {
  const domain = typeof email === 'string' ? extractEmailDomain(email) : null;
  if (domain === null) return 'unknown';
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('MX lookup timed out')), EMAIL_DOMAIN_MX_LOOKUP_TIMEOUT_MS);
  });
  try {
    return (await Promise.race([resolveMx(domain), timeout])).length > 0 ? 'has-mx' : 'no-mx';
  } catch (error) {
    return classifyMxLookupError(error);
  } finally {
    clearTimeout(timer);
  }
}
