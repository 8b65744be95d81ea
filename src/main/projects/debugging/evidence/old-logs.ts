/*
 * Finds a build error in the logs that a project has kept, and returns it only while the project
 * still matches it. The logs are tried in a fixed order, and the first whose error still holds
 * wins. Redaction comes before parsing, so the error is built from redacted text.
 */
import { existsSync, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { redactSecretShapes } from '../../../../shared/redaction/scrub/shapes.ts'
import { readText } from '../../../storage/read-files.ts'
import { isBelow } from '../../files/read-inside.ts'
import type { BuildError } from '../build-errors/build-error.ts'
import { parseFirstBuildError } from '../build-errors/parse-build-error.ts'
import { importCandidates } from '../import-candidates.ts'

const LOG_FILES = ['build.log', 'build-error.log', 'build-output.log', 'logs/build.log', 'npm-debug.log']
export const OUTPUT_MAX_CHARS = 200_000
/** A file may be saved while the build that blames it still runs. */
const SLACK_MS = 5000

const modifiedAt = (path: string) => statSync(path, { throwIfNoEntry: false })?.mtimeMs

/** Whether the project is still as the log found it. */
function stillHolds(folder: string, error: BuildError, loggedAt: number): boolean {
  const { kind, file, specifier = '' } = error
  const path = file && resolve(folder, file)
  if (path) {
    const changedAt = modifiedAt(path)
    // With a log written at 100 s, a file saved at 104 s still counts as unchanged, but one saved
    // at 106 s makes the error stale.
    if (!isBelow(folder, path) || changedAt === undefined || changedAt > loggedAt + SLACK_MS) return false
  }
  // Only a relative import can be checked: ./cart in src/main.ts is looked for as src/cart in its
  // candidate forms.
  if (kind === 'missing-file')
    return (
      !!path &&
      /^\.{1,2}\//.test(specifier) &&
      !importCandidates(resolve(dirname(path), specifier)).some((candidate) => existsSync(candidate))
    )
  if (kind !== 'missing-module') return true
  const name = specifier.split('/').slice(0, specifier.startsWith('@') ? 2 : 1)
  return !existsSync(join(folder, 'node_modules', ...name))
}

/** The error of a build log that the project has kept, unless it has been repaired since. */
export async function errorInOldLogs(folder: string): Promise<{ file: string; error: BuildError } | null> {
  for (const file of LOG_FILES) {
    const path = join(folder, file)
    const loggedAt = modifiedAt(path)
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
    // A long log is read from its end: with a size of 250,000 the offset is 50,000, and a short
    // one starts at 0.
    const text = loggedAt && (await readText(path, OUTPUT_MAX_CHARS, Math.max(0, size - OUTPUT_MAX_CHARS)))
    const error = text ? parseFirstBuildError(redactSecretShapes(text)) : null
    if (loggedAt && error && stillHolds(folder, error, loggedAt)) return { file, error }
  }
  return null
}
