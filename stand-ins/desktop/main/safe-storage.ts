import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { SafeStorage } from 'electron';
import { app } from './app';

const ALGORITHM = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** Marks data that this version has encrypted. */
const PREFIX = Buffer.from('v10');

const keyFile = () => path.join(app.getPath('userData'), 'Safe Storage Key');

/** Reads the encryption key from a file that only this user can read. On macOS, the keychain holds it. */
function readKey(): Buffer {
  const file = keyFile();
  try {
    return readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  mkdirSync(path.dirname(file), { recursive: true });
  const key = randomBytes(KEY_BYTES);
  writeFileSync(file, key, { mode: 0o600, flag: 'wx' });
  return key;
}

/** LUMAREK_SAFE_STORAGE=unavailable simulates a person who denies access to the keychain. */
const isAvailable = () => app.isReady() && process.env.LUMAREK_SAFE_STORAGE !== 'unavailable';

export const safeStorage = {
  isEncryptionAvailable: isAvailable,
  encryptString(text: string): Buffer {
    if (!isAvailable()) throw new Error('Error while encrypting the text provided to safeStorage.encryptString.');
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(ALGORITHM, readKey(), nonce);
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([PREFIX, nonce, cipher.getAuthTag(), encrypted]);
  },
  /** Decrypts a text. Throws if the key was lost or replaced since the encryption. */
  decryptString(locked: Buffer): string {
    const refuse = () => new Error('Error while decrypting the ciphertext provided to safeStorage.decryptString.');
    if (!isAvailable() || !locked.subarray(0, PREFIX.length).equals(PREFIX)) throw refuse();
    const nonceEnd = PREFIX.length + NONCE_BYTES;
    const tagEnd = nonceEnd + TAG_BYTES;
    try {
      const decipher = createDecipheriv(ALGORITHM, readKey(), locked.subarray(PREFIX.length, nonceEnd));
      decipher.setAuthTag(locked.subarray(nonceEnd, tagEnd));
      return decipher.update(locked.subarray(tagEnd), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      throw refuse();
    }
  },
} satisfies Pick<SafeStorage, 'isEncryptionAvailable' | 'encryptString' | 'decryptString'>;
