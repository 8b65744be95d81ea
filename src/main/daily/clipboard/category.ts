/*
 * Sorts a copied text by the first rule that fits: url, path, code, and text for whatever is left.
 * The order matters, since a JSON text is parsed before the looser line patterns are tried.
 */
import type { ClipboardCategory } from '../../../shared/daily/clipboard.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'

const PATH_MAX = 500
const URL_RE = /^https?:\/\/\S+$/i
/**
 * Something must follow the root, so ~/ alone is no path, and neither is //comment with its second
 * slash.
 */
const PATH_RE = /^(?:~\/|\/(?!\/)|[a-z]:\\|\\\\)./i
/** Each is tried on every line. */
const CODE_SIGNALS = [
  /^(?:import|export|const|let|var|function|class|interface|type|def|fn|package|async\s+function|pub\s+fn|SELECT|INSERT|UPDATE|DELETE|CREATE)\b/m,
  /^(?:npm|pnpm|yarn|npx|git|curl|ssh|docker|kubectl|python3?|node|cargo|go)\s+\S/m,
  /=>|\{\s*\n|\n\s*\}|;[^\S\n]*$/m,
  /^\s*at\s+\S+\s+\([^)]*:\d+:\d+\)/m,
]

export function categorizeClipboardText(text: string): ClipboardCategory {
  const trimmed = text.trim()
  const isOneLine = !/[\r\n]/.test(trimmed)
  if (isOneLine && URL_RE.test(trimmed)) return 'url'
  const isPath = PATH_RE.test(trimmed) && !/https?:\/\//i.test(trimmed)
  if (isOneLine && trimmed.length <= PATH_MAX && isPath) return 'path'
  const json = /^[[{]/.test(trimmed) ? parseJson(trimmed) : undefined
  // Text that only opens like JSON falls through to the patterns below.
  if (asObject(json) || Array.isArray(json)) return 'code'
  return CODE_SIGNALS.some((signal) => signal.test(trimmed)) ? 'code' : 'text'
}
