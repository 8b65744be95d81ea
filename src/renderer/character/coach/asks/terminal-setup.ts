/*
 * Decides whether a setup ask belongs in a terminal, and derives a folder name from its subject.
 * The same name serves as the key for looking up known developer tools.
 */
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { trimChars } from '../../../../shared/util/trim-chars.ts'
import { DEV_TOOLS } from './dev-tools.ts'
import { isSetupAsk } from './kinds.ts'

const SLUG_STOP = new Set(
  `a an and by can coach configure could do for from get getting guide help hey how i in install installing it jarn
  learn let lets like m mac me my need new of on please programming project s set setting setup show start started
  starting step teach the this through to up use using walk want with would you`.split(/\s+/),
)
const TERMINAL_MARKER_RE = /\b(?:terminal|command[ -]line|cli|shell|homebrew|brew|npm|pip|sdk)\b/
const TOOLCHAIN_RE = /\b(?:language|framework|runtime|compiler|toolchain)\b/

/** The ask's subject, as the name of a folder. */
export function playgroundSlug(ask: string): string {
  // Keeps the characters + # . - inside words, so that "c++" and "node.js" are not cut apart.
  const words = ask.toLowerCase().split(/[^a-z\d+#.-]+/)
  const subject = words.find((word) => word && !SLUG_STOP.has(word)) ?? ''
  return trimChars(subject.replace(/[^a-z\d-]+/g, '-'), '-').slice(0, 40) || 'new-project'
}

export function isTerminalSetupAsk(ask: string, installedApps: readonly string[] = []): boolean {
  if (!isSetupAsk(ask)) return false
  const subject = playgroundSlug(ask)
  const text = ask.toLowerCase()
  // The folder name has lost its dots: "set up next.js" gives "next-js", which is not in the list,
  // while "next.js" is.
  if (DEV_TOOLS.has(subject) || DEV_TOOLS.has(subject.replaceAll('-', '.')) || TERMINAL_MARKER_RE.test(text))
    return true
  const namesApp = installedApps
    .map((app) =>
      app
        .toLowerCase()
        .replace(/\.app$/, '')
        .trim(),
    )
    .some((app) => app && (app === subject || wholeWords(app).test(text)))
  // A word such as "framework" is weak evidence, so an installed app that the ask names outweighs
  // it. A known tool or a terminal word has already returned true above.
  return !namesApp && TOOLCHAIN_RE.test(text)
}
