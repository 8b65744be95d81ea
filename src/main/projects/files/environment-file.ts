import { isSecretName, redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'

const LINES_MAX = 4000
const ENTRIES_MAX = 2000
const VALUE_MAX = 300
const SECRET_LEAST = 8

const ASSIGNMENT = /^(?:export\s+)?([A-Za-z_][\w.-]*)\s*=\s*(.*)$/
const LOGIN = /(\w+:\/\/)([^\s:/@]*):([^\s/]+)@/g
/** Build tools put these into the pages that every visitor gets. */
const PUBLIC_PREFIX =
  /^(?:NEXT_PUBLIC|VITE|REACT_APP|EXPO_PUBLIC|NUXT_PUBLIC|GATSBY|VUE_APP|PUBLIC|STORYBOOK)_/
/** What the value of such a name is good for: an address, a mode or a measure. */
const PUBLIC_ENDING =
  /(?:^|_)(?:ENV|ENVIRONMENT|MODE|STAGE|DEBUG|VERBOSE|LEVEL|PORT|HOST|HOSTNAME|ORIGIN|DOMAIN|URL|URI|ENDPOINT|REGION|ZONE|TZ|TIMEZONE|LANG|LANGUAGE|LOCALE|VERSION|ENABLED|DISABLED|TIMEOUT|LIMIT|RETRIES|SIZE|COUNT|WORKERS|DIR|PATH|DATABASE|BUCKET|QUEUE)$/
const PRIVATE_WORD = /WEBHOOK|HOOK_|DSN|PASS|PRIVATE|SIGNED|SALT|SEED/
const COMMON_VALUES = /^(?:true|false|development|production|localhost)$/i

export interface EnvEntry {
  key: string
  value: string
}

const isClosed = (text: string, quote: string): boolean =>
  new RegExp(`^${quote}(?:[^\\\\${quote}]|\\\\.)*${quote}`, 's').test(text)

/** The assignments of an environment file. */
export function parseEnv(text: string): EnvEntry[] {
  const lines = text.split(/\r?\n/, LINES_MAX)
  const entries: EnvEntry[] = []
  for (let at = 0; at < lines.length; at++) {
    const [, key, first = ''] = ASSIGNMENT.exec(lines[at]!.trim()) ?? []
    if (!key) continue
    const [quote = ''] = /^["'`]/.exec(first) ?? []
    if (!quote) {
      entries.push({ key, value: first.replace(/(?<=\S)\s+#.*$/, '').trim() })
      continue
    }
    let value = first
    if (!isClosed(first, quote))
      while (at + 1 < lines.length) {
        const next = lines[++at]!
        value += `\n${next}`
        if (next.includes(quote)) break
      }
    const end = value.indexOf(quote, 1)
    entries.push({ key, value: value.slice(1, end < 0 ? undefined : end) })
  }
  return entries
}

/** Whether the value may be shown. What is not known to be harmless is private. */
function publicEntry({ key, value }: EnvEntry): boolean {
  const name = key.toUpperCase()
  if (isSecretName(key) || PRIVATE_WORD.test(name)) return false
  if (!PUBLIC_PREFIX.test(name) && !PUBLIC_ENDING.test(name)) return false
  const plain = value.replace(LOGIN, '$1')
  return redactSecretShapes(plain) === plain
}

function shownValue(entry: EnvEntry): string {
  const value = entry.value.trim()
  if (!value) return '(empty)'
  return publicEntry(entry) && !value.includes('\n')
    ? value.replace(LOGIN, '$1[hidden]@').slice(0, VALUE_MAX)
    : '(set, value hidden)'
}

/** What a model is shown of an environment file. */
export function redactedEnv(text: string, display: string): string {
  const rows = parseEnv(text)
    .slice(0, ENTRIES_MAX)
    .map((entry) => `${entry.key}=${shownValue(entry)}`)
  return `${display} (environment file; values of private keys are hidden, public ones are shown):\n${rows.join('\n') || '(no variables)'}`
}

/** The values that must not appear in a tool's output, longest first, so that none is masked only in part. */
export function envSecretValues(text: string): string[] {
  const candidates = parseEnv(text).flatMap((entry) => {
    const value = entry.value.trim()
    // A public address may hold a password.
    if (publicEntry(entry)) return [...value.matchAll(LOGIN)].map(([, , , password = '']) => password)
    return [value, ...value.split('\n').map((line) => line.trim())]
  })
  const secrets = candidates.filter(
    (value) =>
      value.length >= SECRET_LEAST && !/^-----(?:BEGIN|END)/.test(value) && !COMMON_VALUES.test(value),
  )
  return [...new Set(secrets)].sort((a, b) => b.length - a.length)
}
