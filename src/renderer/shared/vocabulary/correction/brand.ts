/*
 * Turns misheard forms of the name Jarn, of projects called jarn-something and of a few technical
 * terms into their written forms. The name comes first: clear mishearings are replaced wherever
 * they stand as a word, ambiguous ones when the text around them shows that Jarn is meant. Project
 * names follow, since they are joined from a "jarn" that the first step may just have written. The
 * fixed term list then works on that result.
 */
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'

/** Mishearings of "Jarn" that are no English words. */
const JARN_STRONG = /(?<![\w./@-])(?:jarn|jarne|jahrn|jaarn|djarn|jarm|yarne)(['’]s)?(?![\w/@-]|\.\w)/gi
/** Mishearings that are also words or names. */
const JARN_AMBIGUOUS = /(?<![\w./@-])(?:yarn|jarred|darn|jorn)(['’]s)?(?![\w/@-]|\.\w)/gi
/**
 * Counts when nothing but whitespace precedes the misheard word: "Yarn open notes" is a summons,
 * "buy yarn please" is not.
 */
const JARN_SUMMONS_AFTER =
  /^\s+(?:can|could|would|will) you\b|^\s+(?:please|open|what|what's|how|show|tell)\b/i
const JARN_CTX_BEFORE = /\b(?:hey|hi|hello|thanks|thank you),?\s+$/i
const JARN_CTX_AFTER = /^\s+(?:desktop|island|assistant)\b/i

/**
 * Keeps the endings from being empty when no project is known. An empty alternation would match
 * "jarn " before the next word.
 */
const JARN_PROJECT_SEED = ['jarn-desktop']
const JARN_PROJECT_MISHEARD = 'yarn|john|jon|jorn|darn|barn'
/** A shorter suffix after a misheard word is too often ordinary speech: "yarn dev". */
const AMBIGUOUS_MIN_SUFFIX = 6

const PROJECT_TERM_FIXES: [RegExp, string][] = [[/\bmono repo\b/gi, 'monorepo']]
const STT_TERM_FIXES: [RegExp, string][] = [
  [/\b(?:cloud|clod|clawed|claud) code\b/gi, 'Claude Code'],
  [/\b(?:get|git) hub\b/gi, 'GitHub'],
  [/\bchat (?:gpt|gbt|g p t)\b/gi, 'ChatGPT'],
  [/\b(?:v s|versus) code\b/gi, 'VS Code'],
  [/\b(?:ex|x)[ -]code\b/gi, 'Xcode'],
  [/\b(?:super|supa) base\b/gi, 'Supabase'],
  [/\blocal host\b(?=,? (?:colon )?\d)/gi, 'localhost'],
]

const applyFixes = (text: string, fixes: [RegExp, string][]) =>
  fixes.reduce((fixed, [pattern, term]) => fixed.replace(pattern, term), text)

function correctProjectNames(text: string, projectNames: readonly string[]): string {
  // Longest first, because the expression takes the first alternative that fits: "phone" ahead of
  // "phone-app" would leave "app" behind.
  const suffixes = [...JARN_PROJECT_SEED, ...projectNames]
    .flatMap((name) => /^jarn-(.+)$/.exec(name.toLowerCase())?.[1] ?? [])
    .sort((a, b) => b.length - a.length)
  // Counted without hyphens: "phone-app" has 8 letters and passes, "web" has 3 and fails, so "john
  // phone app" is joined while "yarn web" stays.
  const longSuffixes = suffixes.filter((suffix) => suffix.replaceAll('-', '').length >= AMBIGUOUS_MIN_SUFFIX)

  function join(heard: string, firstWords: string, endings: string[]) {
    const alternatives = endings.map((suffix) => escapeRegExp(suffix).replaceAll('-', '[ -]+')).join('|')
    const pattern = new RegExp(`\\b(?:${firstWords})[ -]+(${alternatives})\\b`, 'gi')
    return heard.replace(
      pattern,
      (_, suffix: string) => `jarn-${suffix.toLowerCase().replace(/[ -]+/g, '-')}`,
    )
  }
  return applyFixes(
    join(join(text, 'jarn', suffixes), JARN_PROJECT_MISHEARD, longSuffixes),
    PROJECT_TERM_FIXES,
  )
}

function meansJarn(before: string, after: string): boolean {
  const opens = before.trim() === '' && (/^\s*(?:,|[.!?]*$)/.test(after) || JARN_SUMMONS_AFTER.test(after))
  return opens || JARN_CTX_BEFORE.test(before) || JARN_CTX_AFTER.test(after)
}

/** Mends the product's name, the names of projects that begin with it, and some fixed mishearings. */
export function correctBrandTerms(transcript: string, projectNames: readonly string[]): string {
  const jarn = (possessive?: string) => (possessive ? "Jarn's" : 'Jarn')
  const named = transcript
    .replace(JARN_STRONG, (_, possessive) => jarn(possessive))
    .replace(JARN_AMBIGUOUS, (heard, possessive, at: number, text: string) =>
      meansJarn(text.slice(0, at), text.slice(at + heard.length)) ? jarn(possessive) : heard,
    )
  return applyFixes(correctProjectNames(named, projectNames), STT_TERM_FIXES).replace(
    /\bjarn desktop\b/gi,
    'Jarn Desktop',
  )
}
