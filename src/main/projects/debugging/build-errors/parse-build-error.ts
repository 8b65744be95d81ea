/*
 * Turns the whole output of a build into the one error worth repairing first. A rule looks at one
 * line, with its neighbours for the message or the place, and returns an error or null. `firstOf`
 * tries the rules in order of priority over all lines, and `parseFirstBuildError` decides which
 * rules and which lines take part. The patterns expect plain text, so colour codes are stripped
 * before any rule runs.
 */
import { stripVTControlCharacters } from 'node:util'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import type { BuildError } from './build-error.ts'
import { locationNear } from './location.ts'
import { unresolvedImport } from './unresolved-import.ts'

const MESSAGE_MAX = 300
/**
 * Also matches summaries such as "build failed with 1 error:", which look like an error but say
 * nothing about its cause.
 */
const NO_ERROR = /\b0 errors?\b|\bno errors\b|\bwarnings?\b|\b(?:with|due to) \d+ (?:previous )?errors?\b/i

/** What says that a variable is missing. Its name is in capitals. */
const MISSING_VARIABLE =
  /\benv(?:ironment)?[ _-]?var(?:iable)?s?\b.*\b(?:missing|required|not (?:found|set|defined)|undefined|must be)\b|\b(?:missing|undefined|unset|required)\b.*\benv(?:ironment)?[ _-]?var/i
/**
 * Needs an underscore, so DATABASE_URL counts but PORT does not. The quoted key of a KeyError may
 * do without.
 */
const VARIABLE = /\b[A-Z][A-Z\d]*(?:_[A-Z\d]+)+\b/
const MISSING_KEY = /\bKeyError: '([A-Z][A-Z\d_]{2,})'/

const TYPESCRIPT = /^(.+?)(?:\((\d+),(\d+)\)|:(\d+):(\d+))(?: -|:) error TS\d+: (.+)$/
/** esbuild's "✘ [ERROR] …" and Rolldown's "[PARSE_ERROR] …" */
const BUNDLER = /^\s*(?:[✘X] \[ERROR\]|\[(?!WARNING)[A-Z]+_[A-Z_]+\])\s+(.+)$/
/** webpack writes the message on the next line. */
const WEBPACK = /^ERROR(?:\[\w+\])? in /
const GO = /^(?:\.\/)?\S+\.go:\d+:\d+: (.+)$/
const BANNER = /error during build:|Failed to compile|Build error occurred|Error occurred prerendering/i
const GENERIC =
  /(?:^|[\s\]])(?:([A-Z]\w*(?:Error|Exception)):\s*(\S.*)|(?:[Ee]rror(?:\[\w+\])?|ERROR):\s*(\S.{3,}))$/
const SYNTAX = /SyntaxError|syntax error|Unexpected token|Parsing error/i

type Rule = (lines: readonly string[], index: number) => BuildError | null

const missingPackage: Rule = (lines, index) => {
  const found = unresolvedImport(lines, index)
  return found?.kind === 'missing-module' ? found : null
}

const missingFile: Rule = (lines, index) => {
  const found = unresolvedImport(lines, index)
  return found?.kind === 'missing-file' ? found : null
}

const missingVariable: Rule = (lines, index) => {
  const line = lines[index]!
  const name = MISSING_KEY.exec(line)?.[1] ?? (MISSING_VARIABLE.test(line) && VARIABLE.exec(line)?.[0])
  return name ? { kind: 'env', message: `Environment variable ${name} is not set` } : null
}

const typeError: Rule = (lines, index) => {
  const [, file, line, column, otherLine, otherColumn, message] = TYPESCRIPT.exec(lines[index]!) ?? []
  return file && message
    ? { kind: 'ts', message, file, line: Number(line ?? otherLine), column: Number(column ?? otherColumn) }
    : null
}

const bundlerError: Rule = (lines, index) => {
  const line = lines[index]!
  const message = WEBPACK.test(line) ? lines[index + 1] : BUNDLER.exec(line)?.[1]
  return message ? { kind: 'esbuild', message, ...locationNear(lines, index) } : null
}

const banner: Rule = (lines, index) => {
  if (!BANNER.test(lines[index]!)) return null
  const next = lines.findIndex((line, at) => at > index && line.trim() !== '' && !NO_ERROR.test(line))
  const message = lines[next] ?? lines[index]!
  // When nothing usable follows, `next` is -1: the banner itself is the message and no place is
  // looked for.
  return { kind: 'next', message, ...(next > 0 && locationNear(lines, next, 0)) }
}

const anyError: Rule = (lines, index) => {
  const line = lines[index]!
  const ofGo = GO.exec(line)?.[1]
  const [, label, ofLabel, other] = (!NO_ERROR.test(line) && GENERIC.exec(line)) || []
  const message = ofGo ?? (label ? `${label}: ${ofLabel}` : other)
  if (!message) return null
  // Python prints the file above the message. In a pytest syntax error it stands three lines up,
  // beyond the usual two.
  return {
    kind: SYNTAX.test(line) ? 'syntax' : 'unknown',
    message,
    ...locationNear(lines, index, 4),
  }
}

/** The first error of the first rule that finds any. */
function firstOf(lines: readonly string[], rules: readonly Rule[]) {
  // The order of the rules outweighs that of the lines: a match of an earlier rule far down beats
  // a later rule's match at the top.
  for (const rule of rules)
    for (const index of lines.keys()) {
      const error = rule(lines, index)
      if (error) return { error, index }
    }
  return null
}

/** The first error in a build's output that says what to repair. Null when there is none. */
export function parseFirstBuildError(output: string): BuildError | null {
  const lines = stripVTControlCharacters(output).split(/\r?\n/)
  // `banner` and `anyError` are left out, since a mere heading above a missing file would
  // otherwise hide it.
  const specific = [missingPackage, missingVariable, typeError, bundlerError]
  const file = firstOf(lines, [missingFile])
  // An earlier error of another kind may be the reason for the missing file.
  const found = file
    ? (firstOf(lines.slice(0, file.index), specific) ?? file)
    : firstOf(lines, [...specific, banner, anyError])
  return found && { ...found.error, message: ellipsize(found.error.message.trim(), MESSAGE_MAX) }
}
