import { createHash, generateKeyPairSync } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { runTool } from '../../../src/platform/run-tool.ts'

const VALID_DAYS = '365'

async function openssl(...args: string[]): Promise<string> {
  const { code, stdout, stderr } = await runTool('openssl', args).catch(() => {
    throw new Error('The practice Mac needs the program openssl for its https sites: install it.')
  })
  if (code !== 0) throw new Error(`openssl could not make a certificate: ${stderr.trim()}`)
  return stdout
}

/** A new certificate authority. Its key hash is known at once, so Chromium can start while `issue` runs. */
export function createAuthority(folder: string) {
  const newKey = () => generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const { publicKey, privateKey } = newKey()
  const certificateFile = join(folder, 'authority.pem')

  return {
    certificateFile,
    keyHash: createHash('sha256')
      .update(publicKey.export({ type: 'spki', format: 'der' }))
      .digest('base64'),

    /** Writes the authority's certificate, and returns a server's key and chain for these names. */
    async issue(names: readonly string[]): Promise<{ key: string; cert: string }> {
      const [authorityKeyFile, serverKeyFile] = [join(folder, 'authority.key'), join(folder, 'server.key')]
      const key = newKey().privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      writeFileSync(authorityKeyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
      writeFileSync(serverKeyFile, key, { mode: 0o600 })
      const request = ['req', '-x509', '-new', '-config', '/dev/null', '-days', VALID_DAYS]
      try {
        await openssl(
          ...[...request, '-key', authorityKeyFile, '-out', certificateFile],
          ...['-subj', '/CN=Practice Mac authority', '-addext', 'basicConstraints=critical,CA:TRUE'],
        )
        const leaf = await openssl(
          ...[...request, '-key', serverKeyFile, '-CA', certificateFile, '-CAkey', authorityKeyFile],
          ...[
            '-subj',
            '/CN=Practice sites',
            '-addext',
            `subjectAltName=${names.map((name) => `DNS:${name}`)}`,
          ],
        )
        // Chromium accepts the key hash only when the server sends the authority in its chain.
        return { key, cert: leaf + readFileSync(certificateFile, 'utf8') }
      } finally {
        for (const file of [authorityKeyFile, serverKeyFile]) rmSync(file)
      }
    },
  }
}
