const DATA_FORMATS = ['json', 'yml', 'yaml', 'toml', 'ini', 'env', 'txt', 'properties']
const dataFiles = (...names: string[]) =>
  names.flatMap((name) => DATA_FORMATS.map((format) => `${name}.${format}`))

/**
 * Names of files and folders with keys or tokens, which background work neither reads nor searches in a project. Each is
 * a glob for one component of a path, because the search hands it to ripgrep. Letter case does not count. Names that
 * source code often has, such as "tokens" or "secrets.ts", are left out.
 */
export const PROTECTED_NAMES: readonly string[] = [
  // Its settings and hooks name programs that git starts.
  '.git',
  ...['.env', '.env.*', '.envrc', '.dev.vars', '.dev.vars.*'],
  ...['.ssh', '.aws', '.azure', '.gnupg', '.kube', '.gcloud', '.password-store'],
  ...['.netrc', '_netrc', '.npmrc', '.pypirc', '.pgpass', '.my.cnf', '.mylogin.cnf'],
  ...['.git-credentials', '.htpasswd', '.vault-token', '.vault-pass', '.vault_pass', '.terraformrc'],
  ...['.boto', '.s3cfg', '.dockercfg', '.dockerconfigjson', '.databrickscfg', 'kubeconfig'],
  ...['id_rsa*', 'id_dsa*', 'id_ecdsa*', 'id_ed25519*'],
  ...['*.pem', '*.key', '*.p8', '*.p12', '*.pfx', '*.ppk', '*.jks', '*.keystore'],
  ...['*.kdb', '*.kdbx', '*.ovpn', '*.keychain', '*.keychain-db', '*.tfstate', '*.tfstate.*'],
  ...['.credentials', '.secrets', '.token', '.tokens', '*.token'],
  ...dataFiles('credentials', '.credentials', 'secret', 'secrets', '.secrets'),
  ...['client_secret*.json', 'service-account*.json', 'service_account*.json', 'serviceaccount*.json'],
  ...['token.json', 'token.txt', 'api_key.txt', 'api-key.txt', 'apikey.txt'],
]

const literal = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)
const PROTECTED = new RegExp(
  `^(?:${PROTECTED_NAMES.map((glob) => glob.split('*').map(literal).join('.*')).join('|')})$`,
  'i',
)
const TEMPLATE = /^\.env(?:\.[\w-]+)*\.(?:example|sample|template|dist|defaults)$/i
const ENVIRONMENT = /^\.env(?:\.[\w.-]+)?$/i

/** Windows opens the same file without a stream's name, dots and spaces at the end. */
const opened = (name: string) => name.replace(/:.*$/s, '').replace(/[. ]+$/, '') || name

/** Whether a file or folder of this name holds keys or tokens. */
export const isProtectedName = (name: string): boolean =>
  PROTECTED.test(opened(name)) && !TEMPLATE.test(opened(name))

/** Whether it is a file of environment variables with their real values. */
export const isEnvironmentFile = (name: string): boolean => ENVIRONMENT.test(name) && !TEMPLATE.test(name)
