import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { linkSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { Secrets } from '../secrets.ts'

const algorithm = 'aes-256-gcm'
const IV_BYTES = 12
const TAG_BYTES = 16

/** Seals with a key of its own in `keyFile`, which stands in for the system's key store. */
export function createSecrets(keyFile: string, available: boolean): Secrets {
  function key(): Buffer {
    if (!available) throw new Error('the secure storage is not available')
    try {
      return readFileSync(keyFile)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
    // Created atomically: another Jarn may create the key at the same moment, and both must use the same one.
    const draft = `${keyFile}.${process.pid}`
    writeFileSync(draft, randomBytes(32), { mode: 0o600 })
    try {
      linkSync(draft, keyFile)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    } finally {
      rmSync(draft)
    }
    return readFileSync(keyFile)
  }
  return {
    available: () => available,
    seal(text) {
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv(algorithm, key(), iv, { authTagLength: TAG_BYTES })
      const sealed = [iv, cipher.update(text, 'utf8'), cipher.final()]
      return Buffer.concat([...sealed, cipher.getAuthTag()])
    },
    unseal(sealed) {
      const bytes = Buffer.from(sealed)
      const decipher = createDecipheriv(algorithm, key(), bytes.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(-TAG_BYTES))
      const text = decipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES), undefined, 'utf8')
      return text + decipher.final('utf8')
    },
  }
}
