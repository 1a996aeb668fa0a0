import { createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';

export interface User {
  id: string;
  aud: 'authenticated';
  role: 'authenticated';
  email: string;
  user_metadata: { first_name?: string; last_name?: string; full_name?: string };
  app_metadata: Record<string, unknown>;
  created_at: string;
}

export interface Session {
  access_token: string;
  token_type: 'bearer';
  expires_in: number;
  /** The expiry time in Unix seconds. */
  expires_at: number;
  refresh_token: string;
  user: User;
}

interface Account {
  /** The account's rows in the backend's tables, by table. They are deleted with the account. */
  rows?: Record<string, object[]>;
  user: User;
  access: 'active' | 'locked';
}

interface RefreshToken {
  signInId: string;
  /** Set once the refresh token has been exchanged for its successor. */
  spent?: { atMs: number; successor: string };
}

/** All account data that is written to disk. */
export interface AccountRecords {
  signingKey: string;
  accounts: Record<string, Account>;
  /** The user's id for each sign-in id. */
  signIns: Record<string, string>;
  refreshTokens: Record<string, RefreshToken>;
}

export class RefreshRefused extends Error {
  constructor(
    readonly code: 'refresh_token_not_found' | 'refresh_token_already_used',
    message: string,
  ) {
    super(message);
  }
}

/**
 * Time in which an exchanged refresh token may be used again, since two windows may exchange it at nearly the same
 * moment. A later reuse counts as theft.
 */
const REUSE_INTERVAL_MS = 10_000;

const newRecords = (): AccountRecords => ({
  signingKey: randomBytes(32).toString('base64url'),
  accounts: {},
  signIns: {},
  refreshTokens: {},
});

/** The accounts of the local backend, with their sign-ins and tokens. */
export class Accounts {
  accessTokenSeconds = 3600;

  constructor(
    private readonly records: AccountRecords = newRecords(),
    private readonly save: (records: AccountRecords) => void = () => {},
  ) {}

  /** Returns the account of this address and creates it at the first call. */
  ensure(email: string, names: User['user_metadata'] = {}): User {
    const known = Object.values(this.records.accounts).find(({ user }) => user.email === email);
    if (known) return known.user;
    const user: User = {
      id: randomUUID(),
      aud: 'authenticated',
      role: 'authenticated',
      email,
      user_metadata: names,
      app_metadata: {},
      created_at: new Date(Date.now()).toISOString(),
    };
    this.records.accounts[user.id] = { user, access: 'active' };
    this.save(this.records);
    return user;
  }

  list = (): User[] => Object.values(this.records.accounts).map(({ user }) => user);

  rename(userId: string, names: User['user_metadata']): User {
    const { user } = this.account(userId);
    user.user_metadata = { ...user.user_metadata, ...names };
    this.save(this.records);
    return user;
  }

  rowsOf = (userId: string, key: string): object[] => this.account(userId).rows?.[key] ?? [];

  storeRows(userId: string, key: string, rows: object[]): void {
    const account = this.account(userId);
    account.rows = { ...account.rows, [key]: rows };
    this.save(this.records);
  }

  remove(userId: string): void {
    delete this.records.accounts[userId];
    this.revokeSignIns(userId);
  }

  /** Ends the one sign-in that this access token belongs to. */
  signOut(accessToken: string): void {
    const signInId = this.signInOf(accessToken);
    if (signInId !== null) this.endSignIn(signInId);
    this.save(this.records);
  }

  setAccess(userId: string, access: Account['access']): void {
    this.account(userId).access = access;
    this.save(this.records);
  }

  accessOf = (userId: string) => this.account(userId).access;

  signIn(userId: string): Session {
    this.account(userId);
    const signInId = randomUUID();
    this.records.signIns[signInId] = userId;
    return this.issue(signInId);
  }

  /** Ends every sign-in of the account: its access tokens are rejected from now on. */
  revokeSignIns(userId: string): void {
    for (const [id, owner] of Object.entries(this.records.signIns)) if (owner === userId) this.endSignIn(id);
    this.save(this.records);
  }

  private endSignIn(signInId: string): void {
    delete this.records.signIns[signInId];
    for (const [token, { signInId: owner }] of Object.entries(this.records.refreshTokens)) {
      if (owner === signInId) delete this.records.refreshTokens[token];
    }
  }

  refresh(refreshToken: string): Session {
    const { refreshTokens } = this.records;
    const token = Object.hasOwn(refreshTokens, refreshToken) ? refreshTokens[refreshToken] : undefined;
    if (!token) {
      throw new RefreshRefused('refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found');
    }
    if (!token.spent) {
      const session = this.issue(token.signInId);
      token.spent = { atMs: Date.now(), successor: session.refresh_token };
      this.save(this.records);
      return session;
    }
    if (Date.now() - token.spent.atMs > REUSE_INTERVAL_MS) {
      this.endSignIn(token.signInId);
      this.save(this.records);
      throw new RefreshRefused('refresh_token_already_used', 'Invalid Refresh Token: Already Used');
    }
    return this.session(token.signInId, token.spent.successor);
  }

  /** The user of an access token; null when it is forged, out of date or belongs to an ended sign-in. */
  userOf(accessToken: string): User | null {
    const userId = this.records.signIns[this.signInOf(accessToken) ?? ''];
    return userId === undefined ? null : this.account(userId).user;
  }

  private signInOf(accessToken: string): string | null {
    const [head, payload, signature] = accessToken.split('.');
    if (!head || !payload || !signature || !this.isSignatureOf(`${head}.${payload}`, signature)) return null;
    const claims = JSON.parse(Buffer.from(payload, 'base64url').toString());
    return claims.exp * 1000 > Date.now() ? claims.session_id : null;
  }

  private account(userId: string): Account {
    const account = this.records.accounts[userId];
    if (!account) throw new Error(`No account has the id "${userId}".`);
    return account;
  }

  private issue(signInId: string): Session {
    const refreshToken = randomBytes(15).toString('base64url');
    this.records.refreshTokens[refreshToken] = { signInId };
    this.save(this.records);
    return this.session(signInId, refreshToken);
  }

  private session(signInId: string, refreshToken: string): Session {
    const { user } = this.account(this.records.signIns[signInId]!);
    const issuedAt = Math.floor(Date.now() / 1000);
    const expiresAt = issuedAt + this.accessTokenSeconds;
    const claims = {
      sub: user.id,
      aud: user.aud,
      role: user.role,
      email: user.email,
      session_id: signInId,
      iat: issuedAt,
      exp: expiresAt,
    };
    return {
      access_token: this.sign(claims),
      token_type: 'bearer',
      expires_in: this.accessTokenSeconds,
      expires_at: expiresAt,
      refresh_token: refreshToken,
      user,
    };
  }

  private sign(claims: object): string {
    const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url');
    const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`;
    return `${content}.${this.signatureOf(content)}`;
  }

  private signatureOf = (content: string) =>
    createHmac('sha256', this.records.signingKey).update(content).digest('base64url');

  private isSignatureOf(content: string, signature: string): boolean {
    const [expected, given] = [Buffer.from(this.signatureOf(content)), Buffer.from(signature)];
    return expected.length === given.length && timingSafeEqual(expected, given);
  }
}
