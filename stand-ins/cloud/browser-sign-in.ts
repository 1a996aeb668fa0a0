/** Two ways to sign in with a browser: a consent page, and a link in an e-mail. */
import { createHash, randomUUID } from 'node:crypto';
import { EMAIL_ADDRESS_PATTERN } from '../../src/contracts/account/email-address';
import type { Accounts } from './accounts';
import type { Captcha } from './captcha';
import { type Answer, type Call, refuse } from './http-service';
import { escapeHtml, webPage } from './web-page';

const CODE_LIFE_MS = 5 * 60 * 1000;
/**
 * Also the period over which `sendLink` counts mails, so another value changes the rate limit as
 * well.
 */
const LINK_LIFE_MS = 60 * 60 * 1000;
/**
 * Counts the mails to all addresses together, not those to one recipient.
 */
const MOST_MAILS_AN_HOUR = 30;
/** The application's loopback address, which receives the result of a sign-in. */
const ALLOWED_REDIRECT = /^http:\/\/localhost:\d+\/auth-callback(\?|$)/;

/** A sign-in code or the token of an e-mailed link. Whoever knows the challenge's verifier can use it once. */
interface Ticket {
  email: string;
  /**
   * The SHA-256 hash of the verifier in base64url. The verifier itself arrives only with
   * `exchangeCode`.
   */
  challenge: string;
  expiresAtMs: number;
}

interface Mail {
  to: string;
  subject: string;
  /** A path with a query on the backend, or a complete URL. */
  link: string;
  sentAtMs: number;
}

/**
 * Keeps tickets in memory under random keys. The map takes keys of unknown type, so a value from a
 * request can be looked up unchecked and simply finds nothing if it is missing or malformed.
 */
class Tickets {
  private readonly tickets = new Map<unknown, Ticket>();

  issue(email: string, challenge: string, lifeMs: number): string {
    const key = randomUUID();
    this.tickets.set(key, { email, challenge, expiresAtMs: Date.now() + lifeMs });
    return key;
  }

  redeem(key: unknown): Ticket | null {
    const ticket = this.tickets.get(key);
    // Deletes the ticket before looking at its expiry, so that a key works at most once, whatever
    // becomes of the request.
    this.tickets.delete(key);
    return ticket && ticket.expiresAtMs > Date.now() ? ticket : null;
  }
}

/** Redirects to the address in `redirect_to`. The address keeps its own query, which holds the application's state. */
function redirect(query: URLSearchParams, status: number, fields: Record<string, string>): Answer {
  const address = query.get('redirect_to') ?? '';
  if (!ALLOWED_REDIRECT.test(address)) return refuse(400, 'validation_failed', `"${address}" is no allowed redirect.`);
  const target = new URL(address);
  // Adds the fields to the query that the address already has: `?state=a` becomes
  // `?state=a&code=...`. A field of the same name is replaced.
  for (const [name, value] of Object.entries(fields)) target.searchParams.set(name, value);
  return { status, headers: { Location: target.href } };
}

/**
 * Both ways end in a code that `exchangeCode` turns into a session. The consent page issues the
 * code directly, while `sendLink` puts a link into the outbox, and opening that link swaps its
 * token for a code. The challenge from the start of the flow travels along in the tickets, which
 * ties the code to the application that holds the verifier.
 */
export class BrowserSignIn {
  /** All mails that were sent, the oldest first. */
  readonly outbox: Mail[] = [];
  private readonly codes = new Tickets();
  private readonly links = new Tickets();

  constructor(
    private readonly accounts: Accounts,
    private readonly captcha: Captcha,
  ) {}

  /** Pages that a person opens in a browser, so no API key is required. */
  readonly pages: Record<string, (call: Call) => Answer> = {
    'GET /auth/v1/authorize': ({ query }) => this.consentPage(query),
    'GET /auth/v1/consent': ({ query }) => {
      const email = query.get('email')?.toLowerCase() ?? '';
      // An address that doesn't match the pattern counts as a refusal by the person, so the
      // application hears of it through its callback instead of the browser showing an error.
      if (!EMAIL_ADDRESS_PATTERN.test(email)) {
        return redirect(query, 302, { error: 'access_denied', error_description: 'The user denied access' });
      }
      return redirect(query, 302, { code: this.codes.issue(email, query.get('code_challenge') ?? '', CODE_LIFE_MS) });
    },
    'GET /auth/v1/verify': ({ query }) => {
      // The link's token is used up here. The code that replaces it takes over the challenge, so
      // the verifier from the time of the request for the mail still fits, and it gets its own
      // life of five minutes.
      const ticket = this.links.redeem(query.get('token'));
      if (ticket) return redirect(query, 303, { code: this.codes.issue(ticket.email, ticket.challenge, CODE_LIFE_MS) });
      const error_description = 'Email link is invalid or has expired';
      return redirect(query, 303, { error: 'access_denied', error_code: 'otp_expired', error_description });
    },
    'GET /mailbox': () => this.mailboxPage(),
  };

  sendLink({ query, body }: Call): Answer {
    // `Object` turns a missing body into an empty object, which can be destructured without
    // throwing.
    const { email, code_challenge, gotrue_meta_security } = Object(body);
    // Comes first and uses up the captcha token if one is required, so a request that is refused
    // further down needs a new token for its next attempt.
    if (!this.captcha.accepts(gotrue_meta_security?.captcha_token)) {
      return refuse(400, 'captcha_failed', 'captcha verification process failed');
    }
    if (!EMAIL_ADDRESS_PATTERN.test(email)) return refuse(400, 'validation_failed', 'Unable to validate email address');
    // With 30 mails in the past hour, the next one is refused. Refused requests add nothing to the
    // outbox and so don't count.
    if (this.outbox.filter(({ sentAtMs }) => sentAtMs > Date.now() - LINK_LIFE_MS).length >= MOST_MAILS_AN_HOUR) {
      return refuse(429, 'over_email_send_rate_limit', 'email rate limit exceeded');
    }
    // Lower case here and on the consent page makes both ways reach the same account, since
    // `Accounts.ensure` compares addresses exactly.
    const to = String(email).toLowerCase();
    const token = this.links.issue(to, String(code_challenge), LINK_LIFE_MS);
    const link = new URLSearchParams({ token, type: 'magiclink', redirect_to: query.get('redirect_to') ?? '' });
    this.outbox.push({ to, subject: 'Sign in to Lumarek', link: `/auth/v1/verify?${link}`, sentAtMs: Date.now() });
    return { status: 200, body: {} };
  }

  exchangeCode({ body }: Call): Answer {
    const { auth_code, code_verifier } = Object(body);
    // Redeems the code before the verifier is compared, so a wrong verifier uses up the code too
    // and the flow has to start again.
    const ticket = this.codes.redeem(auth_code);
    if (!ticket) return refuse(400, 'flow_state_not_found', 'invalid flow state, no valid flow state found');
    if (createHash('sha256').update(String(code_verifier)).digest('base64url') !== ticket.challenge) {
      return refuse(400, 'bad_code_verifier', 'code challenge does not match previously saved code verifier');
    }
    // The first sign-in with an address also creates its account.
    return { status: 200, body: this.accounts.signIn(this.accounts.ensure(ticket.email).id) };
  }

  private consentPage(query: URLSearchParams): Answer {
    const flow = { redirect_to: query.get('redirect_to') ?? '', code_challenge: query.get('code_challenge') ?? '' };
    // Two encodings are needed: `URLSearchParams` for the values within the query, and
    // `escapeHtml` for the whole link within the attribute, where the query's ampersands have a
    // meaning of their own.
    const linkFor = (email: string) => escapeHtml(`/auth/v1/consent?${new URLSearchParams({ ...flow, email })}`);
    const known = this.accounts
      .list()
      .map(({ email }) => `<a class="card" href="${linkFor(email)}">${escapeHtml(email)}</a>`);
    // The form sends these as fields because a browser replaces the query of a form's action with
    // the fields when it submits with GET.
    const hidden = Object.entries(flow).map(
      ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
    );
    return webPage(
      'Choose an account',
      `<p>to continue to Lumarek. This page stands in for Google on this machine.</p>${known.join('')}
<form class="card" action="/auth/v1/consent">${hidden.join('')}
<input name="email" type="email" required placeholder="Another address" aria-label="Another address"><button>Continue</button></form>
<p><a href="${linkFor('')}">Cancel</a></p>`,
    );
  }

  private mailboxPage(): Answer {
    // `toReversed` returns a copy, so the page shows the newest mail first while the outbox keeps
    // its order.
    const mails = this.outbox.toReversed().map(
      ({ to, subject, link, sentAtMs }) => `<a class="card" href="${escapeHtml(link)}">${escapeHtml(subject)}
<small>To ${escapeHtml(to)}, at ${new Date(sentAtMs).toLocaleTimeString('en')}</small></a>`,
    );
    return webPage(
      'Mailbox',
      `<p>All mail of the local cloud arrives here.</p>${mails.join('') || '<p>No mail yet.</p>'}`,
    );
  }
}
