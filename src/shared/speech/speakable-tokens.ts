/*
 * Rewrites the parts of a text that a voice would read badly. Fenced blocks go first, then inline
 * code and error codes, then paths and tool names outside web and mail addresses, and finally
 * record words.
 */
import { pathTail, sayCodeToken } from './code-tokens.ts'
import { withSpansHeld } from './held-spans.ts'
import { FENCED_BLOCK_RE } from './markdown.ts'
import { scrubLedgerSpeech } from './record-words.ts'

/**
 * Capital words that are not listed here, such as "EMAIL", match the same search but come back
 * unchanged.
 */
const ERROR_CODE_WORDS = new Map([
  ['ENOENT', 'file not found'],
  ['EACCES', 'permission denied'],
  ['EPERM', 'not permitted'],
  ['EEXIST', 'already exists'],
  ['ENOSPC', 'disk full'],
  ['EBUSY', 'in use'],
  ['EADDRINUSE', 'port in use'],
  ['ECONNREFUSED', 'connection refused'],
  ['ECONNRESET', 'connection lost'],
  ['ETIMEDOUT', 'timed out'],
  ['ENOTFOUND', 'host not found'],
])

const ADDRESS_RE = /\b(?:https?:\/\/|mailto:)\S+/gi
const SEGMENT = String.raw`\.?[\w@-]+(?:\.[\w-]+)*`
/** A relative path needs a file ending, so that "and/or" and "3/4" stay. */
const PROSE_PATH_RE = new RegExp(
  String.raw`(?<![\w./~@-])(?:(?:~|\.{1,2})?(?:/${SEGMENT})+/?|(?:${SEGMENT}/)+[\w-]+(?:\.[a-z][a-z\d]*)+)`,
  'gi',
)
/**
 * A full stop after the name is allowed unless a word character follows, so "npm." matches at the
 * end of a sentence.
 */
const TOOL_NAME_RE = /(?<![\w./-])(npm|npx|pnpm|tsc|gh|rg|stdout|stderr|node_modules)(?![\w/-]|\.\w)/g
const CONTEXT_BEFORE = 12
const CONTEXT_AFTER = 24

/**
 * Serves as a replace callback, so its pattern must have exactly one capture group; another would
 * shift the offset out of `at`.
 */
function sayInContext(match: string, token: string, at: number, text: string): string {
  const end = at + match.length
  return sayCodeToken(
    token,
    text.slice(Math.max(0, at - CONTEXT_BEFORE), at),
    text.slice(end, end + CONTEXT_AFTER),
  )
}

/**
 * "/tmp" has a single segment and stays, while "src/util/words.ts" is passed to pathTail.
 */
const sayPath = (path: string) =>
  path.startsWith('~/') || path.split('/').filter(Boolean).length >= 2 ? pathTail(path) : path

/** Puts code, paths, tool names, error codes and record words into words that can be said. */
export function speakableTokens(text: string): string {
  if (!text) return text
  const worded = text
    .replace(FENCED_BLOCK_RE, ' ')
    .replace(/`([^`\n]{1,200})`/g, sayInContext)
    .replace(/\bE[A-Z]{4,}\b/g, (code) => ERROR_CODE_WORDS.get(code) ?? code)
  return scrubLedgerSpeech(
    withSpansHeld(worded, ADDRESS_RE, (masked) =>
      masked.replace(PROSE_PATH_RE, sayPath).replace(TOOL_NAME_RE, sayInContext),
    ),
  )
}
