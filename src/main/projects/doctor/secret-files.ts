import { lstat, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomic } from '../../storage/atomic-files.ts'
import { isEnvironmentFile } from '../files/protected-names.ts'

const KEY_FILE =
  /\.(?:pem|key|p8|p12|pfx)$|^id_(?:rsa|dsa|ecdsa|ed25519)$|^\.dev\.vars$|^(?:service[-_]?account|client_secret).*\.json$/i
/** Every file that `isSecretFile` finds, and no template. */
const IGNORE_LINES = [
  ...['.env', '.env.*', '!.env.example', '!.env.sample', '!.env.template'],
  ...['*.pem', '*.key', '*.p8', '*.p12', '*.pfx', 'id_rsa', 'id_dsa', 'id_ecdsa', 'id_ed25519'],
  ...['.dev.vars', 'service-account*.json', 'service_account*.json', 'serviceAccount*.json'],
  'client_secret*.json',
]
const IGNORE_COMMENT = '# Added by Jarn so your keys never get saved to git'

/** For a project without a ".gitignore". */
export const DEFAULT_IGNORES = [
  ...['node_modules/', 'dist/', 'build/', '.next/', '.venv/', '__pycache__/', '.DS_Store', '*.log'],
  ...IGNORE_LINES,
  '',
].join('\n')

/** Whether a file of a repository holds keys, which must not be saved to git. */
export function isSecretFile(path: string): boolean {
  const name = path.split('/').at(-1)!
  return isEnvironmentFile(name) || KEY_FILE.test(name)
}

/** Adds the missing lines for secret files to the folder's ".gitignore". Resolves to whether it wrote any. */
export async function ensureSecretsIgnored(folder: string): Promise<boolean> {
  const file = join(folder, '.gitignore')
  const stats = await lstat(file).catch(() => null)
  // Git ignores a link of this name, and its target may be private.
  const text = stats?.isFile() ? await readFile(file, 'utf8') : ''
  const present = text.split('\n').map((line) => line.trimEnd())
  const missing = IGNORE_LINES.filter((line) => !present.includes(line))
  if (missing.length === 0) return false
  const start = text && !text.endsWith('\n') ? `${text}\n` : text
  await writeFileAtomic(file, `${start}${[IGNORE_COMMENT, ...missing].join('\n')}\n`, {
    mode: stats?.isFile() ? stats.mode : 0o644,
  })
  return true
}
