/*
 * Keeps the text of the email field and the warnings about its domain. Leaving the field runs
 * `checkDomain`, which suggests a correction at once and asks the bridge about the domain, while
 * `confirm` holds back the first submit if there is a warning.
 */
import { useRef, useState } from 'react';
import type { EmailDomainStatus } from '#contracts/account/account';
import { validateEmailAddress } from '#contracts/account/email-address';
import { getPageBridge } from '#page-services/page-bridge';
import { domainOf, suggestEmailDomainCorrection } from './domain-suggestion';

const NO_WARNINGS = { domainSuggestion: null as string | null, noMxWarning: false, confirmPending: false };

export type EmailField = ReturnType<typeof useEmailField>;

/** State of the email field, with hints about mistyped domains. The user can ignore the hints. */
export function useEmailField() {
  const [text, setText] = useState('');
  const [warnings, setWarnings] = useState(NO_WARNINGS);
  // Number of the latest edit or check. An answer that comes back under an older number is
  // outdated.
  const editCount = useRef(0);
  const [statusByDomain] = useState(() => new Map<string, EmailDomainStatus>());
  const address = text.trim();
  const warn = (changes: Partial<typeof NO_WARNINGS>) => setWarnings((current) => ({ ...current, ...changes }));

  function edit(next: string): void {
    editCount.current += 1;
    setText(next);
    setWarnings(NO_WARNINGS);
  }

  async function checkDomain(): Promise<void> {
    const check = ++editCount.current;
    const domain = domainOf(address);
    const isValid = validateEmailAddress(address) === null;
    // For an invalid address the status "unknown" is filled in, which ends the check below before
    // the bridge is asked.
    const known = isValid ? statusByDomain.get(domain) : 'unknown';
    warn({ domainSuggestion: suggestEmailDomainCorrection(address), noMxWarning: known === 'no-mx' });
    if (known) return;
    const answer = await getPageBridge()
      .authCheckEmailDomain(address)
      .catch(() => null);
    if (!answer) return;
    // Stored even if the text has changed since, so that a return to this domain needs no second
    // request. A failed request stores nothing and can be repeated.
    statusByDomain.set(domain, answer.status);
    if (editCount.current === check) warn({ noMxWarning: answer.status === 'no-mx' });
  }

  /** Returns whether to send the link. The user must submit twice if there is a warning. */
  function confirm(): boolean {
    const domainSuggestion = suggestEmailDomainCorrection(address);
    // True on the first submit with a warning and false on the second, since `confirmPending` is
    // then already set. An edit resets it.
    const confirmPending = (domainSuggestion !== null || warnings.noMxWarning) && !warnings.confirmPending;
    warn({ domainSuggestion, confirmPending });
    return !confirmPending;
  }

  return { text, address, ...warnings, edit, checkDomain, confirm };
}
