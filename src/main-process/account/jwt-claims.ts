/** Reads a claim without checking the signature: only the backend decides whether a token counts. */
function decodeJwtClaim(token: string, name: string): unknown {
  try {
    const payload = Buffer.from(token.split('.')[1] ?? '', 'base64url').toString();
    return JSON.parse(payload)[name];
  } catch {
    return null;
  }
}

/** Unix seconds; null when the token doesn't say. */
export function decodeJwtExpiry(token: string): number | null {
  const expiry = decodeJwtClaim(token, 'exp');
  return Number.isFinite(expiry) ? (expiry as number) : null;
}

/** The id of the token's user; null when the token doesn't say. */
export function decodeJwtSubject(token: string): string | null {
  const subject = decodeJwtClaim(token, 'sub');
  return typeof subject === 'string' && subject.trim() ? subject : null;
}
