/**
 * Turns a code token into words for speech, trying rules in a fixed order in which the first match
 * wins. A command with arguments is split: its first word goes through `sayCodeToken` again with
 * the arguments as the text after it, while the arguments lose only their folders or leading
 * dashes, so "grep -rn src/app.ts" becomes "the grep command rn app.ts". The surrounding text
 * keeps `sayGlossaryEntry` from doubling an article or a role.
 */
interface GlossaryEntry {
  say: string
  /** What the token is, said after its name: "the grep command". */
  role?: string
}

const CODE_GLOSSARY = new Map<string, GlossaryEntry>(
  Object.entries({
    npm: { say: 'N P M' },
    npx: { say: 'N P X' },
    gh: { say: 'the GitHub CLI' },
    tsc: { say: 'the TypeScript compiler' },
    rg: { say: 'ripgrep' },
    grep: { say: 'grep', role: 'command' },
    curl: { say: 'curl', role: 'command' },
    sudo: { say: 'sudo', role: 'command' },
    stdout: { say: 'standard output' },
    stderr: { say: 'standard error' },
    stdin: { say: 'standard input' },
    node_modules: { say: 'node modules', role: 'folder' },
    'package.json': { say: 'package dot JSON', role: 'file' },
    'tsconfig.json': { say: 'T S config', role: 'file' },
    'readme.md': { say: 'the readme' },
    '.env': { say: 'dot env', role: 'file' },
    '.gitignore': { say: 'git ignore', role: 'file' },
  }),
)

const ARTICLE_BEFORE_RE = /\b(?:an?|the|your|my|its|this|that)\s+$/i
const ROLE_AFTER_RE = /^\s*(?:command|file|folder|directory|tool|script|package)s?\b/i

const looksLikePath = (token: string): boolean =>
  /^(?:~?\/|\.{1,2}\/|[a-z]:\\)\S|^[\w.@-]+\/[\w.@/-]*$/i.test(token)

/**
 * Skips the empty part after a trailing slash, so "src/util/" gives "util".
 */
export const pathTail = (path: string): string => path.split(/[\\/]/).findLast(Boolean) ?? path

function sayGlossaryEntry({ say, role }: GlossaryEntry, before: string, after: string): string {
  const hasArticle = ARTICLE_BEFORE_RE.test(before)
  // "your gh" becomes "your GitHub CLI", not "your the GitHub CLI".
  if (say.startsWith('the ')) return hasArticle ? say.slice('the '.length) : say
  if (!role || ROLE_AFTER_RE.test(after)) return say
  return `${hasArticle ? '' : 'the '}${say} ${role}`
}

/** Returns the words to say for a code token. `before` and `after` are the text around it. */
export function sayCodeToken(code: string, before = '', after = ''): string {
  const [token = '', ...rest] = code.trim().split(/\s+/)
  if (rest.length > 0) {
    const others = rest.map((word) => (looksLikePath(word) ? pathTail(word) : word.replace(/^--?/, '')))
    return [sayCodeToken(token, before, ` ${rest.join(' ')}`), ...others].filter(Boolean).join(' ')
  }
  if (looksLikePath(token)) return pathTail(token)
  // Must come before the spelling rule below, which would read "tsc" as "T S C".
  const entry = CODE_GLOSSARY.get(token.toLowerCase())
  if (entry) return sayGlossaryEntry(entry, before, after)
  if (/^--?[a-z]/i.test(token)) return token.replace(/^--?/, '').replace(/[-_]/g, ' ')
  if (/^[A-Z][A-Z\d]*(?:_[A-Z\d]+)+$/.test(token)) return token.toLowerCase().replaceAll('_', ' ')
  // Two to four letters without a vowel or "y" are spelled out: "ls" becomes "L S".
  if (/^[b-df-hj-np-tv-xz]{2,4}$/i.test(token)) return [...token.toUpperCase()].join(' ')
  if (/^[a-z\d]+(?:[_-][a-z\d]+)+$/.test(token)) return token.replace(/[-_]/g, ' ')
  return token
}
