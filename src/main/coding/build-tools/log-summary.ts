/**
 * Extracts a title, a result and the first distinct errors and warnings from a build log. Xcode's
 * own log is first taken apart into its length-prefixed texts, while printed output is split into
 * lines; both then share the same sorting of diagnostics.
 */
const ERRORS_MAX = 6
const WARNINGS_MAX = 3

const ERROR_LINE_RE = /(?:^|[\s:])(?:fatal )?error: |^error[: ]|❌|\*\* \w+ FAILED \*\*|^ld: (?!warning)/i
const WARNING_LINE_RE = /(?:^|[\s:])warning: /i
const ACTIVITY_RESULT =
  /^(?:Build|Clean|Test|Archive|Analyze) (?:succeeded|failed|cancell?ed|stopped|interrupted)$/i
const RESULT_TEXT_RE = /\*\* ((?:BUILD|CLEAN|TEST|ARCHIVE|ANALYZE) (?:SUCCEEDED|FAILED|INTERRUPTED)) \*\*/g
const TITLE = /^Building (?:project|workspace) .+ with scheme .+/

export interface LogSummary {
  title: string
  /** Empty when the log doesn't state it. */
  result: string
  errors: string[]
  errorCount: number
  warnings: string[]
  warningCount: number
}

/**
 * Sets drop repeated lines, so the counts are of distinct trimmed lines and are taken before the
 * cut: eight different errors give a count of 8 and six texts. A line that matches both patterns
 * counts as an error.
 */
function summarizeDiagnostics(lines: readonly string[]) {
  const errors = new Set<string>()
  const warnings = new Set<string>()
  for (const line of lines)
    if (ERROR_LINE_RE.test(line)) errors.add(line.trim())
    else if (WARNING_LINE_RE.test(line)) warnings.add(line.trim())
  return {
    errors: [...errors].slice(0, ERRORS_MAX),
    errorCount: errors.size,
    warnings: [...warnings].slice(0, WARNINGS_MAX),
    warningCount: warnings.size,
  }
}

/** The texts in Xcode's log, each of which follows its length, counted in UTF-16 units. */
function* slfStrings(log: string): Generator<string> {
  const length = /(\d{1,9})"/g
  for (let found = length.exec(log); found; found = length.exec(log)) {
    // In `5"Hello` the match ends at 2, so the text runs from 2 to 7.
    const end = length.lastIndex + Number(found[1])
    if (end > log.length || Number(found[1]) === 0) continue
    yield log.slice(length.lastIndex, end)
    // Jumps past the text, so that digits and a quote inside it aren't read as another length.
    length.lastIndex = end
  }
}

/** Reads Xcode's own log, unpacked. */
export function summarizeActivityLog(log: string): LogSummary {
  const texts = [...slfStrings(log)]
  return {
    title: texts.find((text) => TITLE.test(text)) ?? '',
    result: texts.findLast((text) => ACTIVITY_RESULT.test(text)) ?? '',
    ...summarizeDiagnostics(texts.flatMap((text) => text.split(/[\r\n]+/))),
  }
}

/** Reads what xcodebuild has printed. */
export function summarizeTextLog(log: string): LogSummary {
  const lines = log.split(/[\r\n]+/)
  return {
    title: lines.find((line) => TITLE.test(line)) ?? '',
    result: [...log.matchAll(RESULT_TEXT_RE)].at(-1)?.[1]?.toLowerCase() ?? '',
    ...summarizeDiagnostics(lines),
  }
}
