/*
 * Encrypts and decrypts text with Electron's safeStorage, rewrapping sealed bytes as the Buffer
 * that decryption takes.
 */
import { safeStorage } from 'electron'
import type { Secrets } from '../secrets.ts'

export function createSecrets(): Secrets {
  return {
    available: () => safeStorage.isEncryptionAvailable(),
    seal: (text) => safeStorage.encryptString(text),
    unseal: (sealed) => safeStorage.decryptString(Buffer.from(sealed)),
  }
}
