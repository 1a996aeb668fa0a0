import { safeStorage } from 'electron';
import type { SecureJsonCrypto } from './secure-json';

/** Encrypts with a key that the system keeps for this user and application. */
export const protectedStorage: SecureJsonCrypto = {
  encryptionAvailable: () => safeStorage.isEncryptionAvailable(),
  encrypt: (text) => safeStorage.encryptString(text),
  decrypt: (bytes) => safeStorage.decryptString(bytes),
};
