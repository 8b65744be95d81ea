import nacl from 'tweetnacl'
import type { Secrets } from '../../platform/secrets.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { base64 } from './peer-seal.ts'

const SECRET = 'secret'
/** Marks a secret key that was stored unsealed. It is sealed when it is next read. */
const UNSEALED = 'plain:'

interface DesktopKeysDeps {
  store: KeyValueStore
  secrets: Secrets
}

const pairOf = (secretKey: string) => nacl.box.keyPair.fromSecretKey(Buffer.from(secretKey, 'base64'))

function readStored({ store, secrets }: DesktopKeysDeps): nacl.BoxKeyPair | undefined {
  const stored = store.get(SECRET)
  if (typeof stored !== 'string' || !stored) return undefined
  try {
    if (stored.startsWith(UNSEALED)) return pairOf(stored.slice(UNSEALED.length))
    return secrets.available() ? pairOf(secrets.unseal(Buffer.from(stored, 'base64'))) : undefined
  } catch {
    return undefined
  }
}

function writeSealed({ store, secrets }: DesktopKeysDeps, { secretKey }: nacl.BoxKeyPair): void {
  try {
    if (secrets.available()) store.set(SECRET, base64(secrets.seal(base64(secretKey))))
  } catch {
    // The pair then serves this run only.
  }
}

/** Returns the key pair of this computer. It outlives the run only where the system can seal it. */
export function createDesktopKeys(deps: DesktopKeysDeps) {
  let keys: nacl.BoxKeyPair | undefined
  return function desktopKeys(): nacl.BoxKeyPair {
    if (keys) return keys
    const stored = readStored(deps)
    keys = stored ?? nacl.box.keyPair()
    if (!stored || String(deps.store.get(SECRET)).startsWith(UNSEALED)) writeSealed(deps, keys)
    return keys
  }
}
