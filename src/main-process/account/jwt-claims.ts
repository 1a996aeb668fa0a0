/** Reads a claim without checking the signature, since only the backend decides whether a token is valid. */
function decodeJwtClaim(token: string, name: string): unknown {
  try {
    const payload = Buffer.from(token.split('.')[1] ?? '', 'base64url').toString();
    return JSON.parse(payload)[name];
  } catch {
    return null;
  }
}

/** Returns the expiry time in Unix seconds, or null if the token has none. */
export function decodeJwtExpiry(token: string): number | null {
  const expiry = decodeJwtClaim(token, 'exp');
  return Number.isFinite(expiry) ? (expiry as number) : null;
}

/** Returns the user's id, or null if the token has none. */
export function decodeJwtSubject(token: string): string | null {
  const subject = decodeJwtClaim(token, 'sub');
  return typeof subject === 'string' && subject.trim() ? subject : null;
}
