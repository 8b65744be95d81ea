import { createHash, generateKeyPairSync, type KeyObject } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { runTool } from '../../../src/platform/run-tool.ts'

const VALID_DAYS = '365'

const pem = (key: KeyObject) => key.export({ type: 'pkcs8', format: 'pem' }).toString()

async function openssl(...args: string[]): Promise<string> {
  const { code, stdout, stderr } = await runTool('openssl', args).catch(() => {
    throw new Error('The practice Mac needs the program openssl for its https sites: install it.')
  })
  if (code !== 0) throw new Error(`openssl could not make a certificate: ${stderr.trim()}`)
  return stdout
}

/** A new certificate authority. Its key hash is known at once, so Chromium can start while it certifies itself. */
export function createAuthority(folder: string) {
  const newKey = () => generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const { publicKey, privateKey } = newKey()
  const certificateFile = join(folder, 'authority.pem')
  const request = ['req', '-x509', '-new', '-config', '/dev/null', '-days', VALID_DAYS]

  /** Runs openssl with private keys, each in a file that exists only meanwhile. */
  async function withKeys(
    keys: Record<string, string>,
    args: (files: string[]) => string[],
  ): Promise<string> {
    const files = Object.keys(keys).map((name) => join(folder, name))
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    for (const [i, key] of Object.values(keys).entries()) writeFileSync(files[i]!, key, { mode: 0o600 })
    try {
      return await openssl(...request, ...args(files))
    } finally {
      for (const file of files) rmSync(file)
    }
  }

  return {
    certificateFile,
    keyHash: createHash('sha256')
      .update(publicKey.export({ type: 'spki', format: 'der' }))
      .digest('base64'),

    /** Writes the authority's own certificate. */
    async certify(): Promise<void> {
      await withKeys({ 'authority.key': pem(privateKey) }, ([key]) => [
        ...['-key', key!, '-out', certificateFile],
        ...['-subj', '/CN=Practice Mac authority', '-addext', 'basicConstraints=critical,CA:TRUE'],
      ])
    },

    /** Returns a server's key and chain for these names. */
    async issue(names: readonly string[]): Promise<{ key: string; cert: string }> {
      const key = pem(newKey().privateKey)
      const leaf = await withKeys(
        { 'authority.key': pem(privateKey), 'server.key': key },
        ([ours, server]) => [
          ...['-key', server!, '-CA', certificateFile, '-CAkey', ours!],
          ...['-subj', '/CN=Practice sites'],
          ...['-addext', `subjectAltName=${names.map((name) => `DNS:${name}`)}`],
        ],
      )
      // Chromium accepts the key hash only when the server sends the authority in its chain.
      return { key, cert: leaf + readFileSync(certificateFile, 'utf8') }
    },
  }
}
