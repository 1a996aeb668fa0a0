/** Encryption as the functions in this file need it. */
export interface SecureJsonCrypto {
  encryptionAvailable(): boolean;
  encrypt(text: string): Buffer;
  /** Decrypts data. Throws if the data wasn't encrypted with this key. */
  decrypt(bytes: Buffer): string;
}

const LEGACY_PLAIN_PREFIX = 'plain:';

/**
 * Decrypts a JSON file. Old files may be plain text; `reencrypt` is then true, and the value should be written back.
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

/** Encrypts a value. Throws if the system has no encryption, and never returns plain text. */
export function encodeSecureJson(value: unknown, crypto: SecureJsonCrypto): Buffer {
  if (!crypto.encryptionAvailable()) {
    throw new Error('OS-backed encryption is required to persist packaged auth data.');
  }
  return crypto.encrypt(JSON.stringify(value));
}
