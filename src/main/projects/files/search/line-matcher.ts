/*
 * Joins the patterns of a search into one RE2JS expression and applies it to single lines. The
 * patterns are alternatives inside one outer group, so the conditions for words and whole lines
 * wrap all of them together.
 */
import { RE2JS } from 're2js'
import type { SearchSpec } from './search-spec.ts'

const NO_WORD = String.raw`[^\p{L}\p{N}_]`

export interface LineMatcher {
  test(line: string): boolean
  /** Every matched part of the line. */
  matches(line: string): string[]
}

function sourceOf(pattern: string, isFixed: boolean): string {
  if (isFixed) return RE2JS.quote(pattern)
  try {
    RE2JS.compile(pattern)
    return pattern
  } catch {
    return RE2JS.quote(pattern)
  }
}

/** Matches in linear time, whatever pattern a model chose. A pattern that is no regular expression is plain text. */
export function lineMatcher(spec: SearchSpec): LineMatcher {
  const { patterns, fixed, word, line, ignoreCase, smartCase } = spec
  let source = `(${patterns.map((pattern) => `(?:${sourceOf(pattern, fixed)})`).join('|')})`
  // The characters beside a word become part of the whole match here. `matches` therefore reads
  // group 1, which for "(foo)" is "foo" without its brackets.
  if (word) source = `(?:^|${NO_WORD})${source}(?:$|${NO_WORD})`
  if (line) source = `^(?:${source})$`
  const ignores = ignoreCase || (smartCase && !patterns.some((pattern) => /[A-Z]/.test(pattern)))
  const pattern = RE2JS.compile(source, ignores ? RE2JS.CASE_INSENSITIVE : 0)
  return {
    test: (text) => pattern.test(text),
    matches(text) {
      const found: string[] = []
      const matcher = pattern.matcher(text)
      while (matcher.find()) {
        // An expression such as `a*` also matches nothing at all; such empty matches are dropped.
        const match = matcher.group(1)
        if (match) found.push(match)
      }
      return found
    },
  }
}
