/** The system's protected storage, as far as files need it. */
export interface SecureJsonCrypto {
  encryptionAvailable(): boolean;
  encrypt(text: string): Buffer;
  /** Fails on bytes that it did not encrypt. */
  decrypt(bytes: Buffer): string;
}

const LEGACY_PLAIN_PREFIX = 'plain:';

/**
 * Reads the content of an encrypted file. Old files can be plain text: `reencrypt` then asks for writing the value
 * back. Content that is no JSON gives null.
 */
export function decodeSecureJson(raw: Buffer, crypto: SecureJsonCrypto): { value: unknown; reencrypt: boolean } {
  const isPlain = raw.subarray(0, LEGACY_PLAIN_PREFIX.length).toString() === LEGACY_PLAIN_PREFIX;
  const reencrypt = isPlain && crypto.encryptionAvailable();
  if (reencrypt) console.warn('[auth] found plaintext auth data while OS encryption is available; re-encrypting');
  const text = isPlain ? raw.toString('utf8', LEGACY_PLAIN_PREFIX.length) : crypto.decrypt(raw);
  try {
    return { value: JSON.parse(text), reencrypt };
  } catch {
    return { value: null, reencrypt: false };
  }
}

/** Never gives plain text: without the system's encryption it fails. */
export function encodeSecureJson(value: unknown, crypto: SecureJsonCrypto): Buffer {
  if (!crypto.encryptionAvailable()) {
    throw new Error('OS-backed encryption is required to persist packaged auth data.');
  }
  return crypto.encrypt(JSON.stringify(value));
}
