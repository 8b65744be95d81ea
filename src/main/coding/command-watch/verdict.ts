const TAIL_CHARS = 6000

interface Verdict {
  result: 'success' | 'failure' | 'unknown'
  /** Failed tests. This count and the others are 0 when the output doesn't state them. */
  failed: number
  passed: number
  /** Errors outside of tests. */
  errors: number
}

const FAILED = /\b(\d+)(?: tests?)? (?:failed|failing|failures?)\b|\b(?:failed|failures?|fail):? (\d+)\b/i
const PASSED = /\b(\d+)(?: tests?)? (?:passed|passing)\b|\b(?:passed|pass):? (\d+)\b/i
/** The rows in which test runners sum up their tests. Others count files, suites or snapshots. */
const TEST_SUMMARIES = [
  // Vitest and Jest
  /^\s*Tests:?\s+(?=.*\b(?:failed|passed)\b).*$/gim,
  // Node
  /^(?:ℹ|#) pass \d+\n(?:ℹ|#) fail \d+$/gm,
  // pytest and cargo
  /^=+ .*\b(?:failed|passed)\b.* =+$|^\d+ (?:failed|passed)\b.* in [\d.]+s.*$|^test result: .*$/gm,
  // Mocha
  /^ +\d+ passing\b.*(?:\n *\d+ pending)?(?:\n *\d+ failing)?/gm,
  // Playwright
  /^ {2}\d+ failed\n[\s\S]*?^ {2}\d+ passed\b.*$|^ {2}\d+ passed \(.*$/gm,
  // RSpec and Minitest
  /^\d+ (?:examples?|runs), .*$/gm,
  // XCTest sums up each suite, then all of them
  /^Test Suite '(?:All|Selected) tests' (?:passed|failed) at .*\n\s*Executed .*$/gm,
]

/** Marks of a failure, of programs that don't count their errors. */
const FAILURE_RES = [
  // Shells
  /\bcommand not found\b|\bNo such file or directory\b|\bpermission denied\b|\bSegmentation fault\b|\bKilled: 9\b|^zsh: (?:killed|terminated|abort|bus error|segmentation fault|trace trap|no matches found)/im,
  // Languages
  /\b\w*(?:Error|Exception): |\bTraceback \(most recent call last\)|\bpanic: |\bpanicked at\b|\berror TS\d+|^(?:vet: )?\S+\.go:\d+:\d+: /im,
  // Package managers and builds
  /\bnpm (?:ERR!|error)|\bELIFECYCLE\b|\bBUILD FAIL(?:ED|URE)\b|\*\* \w+(?: \w+)? FAILED \*\*|\bfailed to compile\b|\bcompilation (?:failed|error)|^make: \*\*\*|\btoo many warnings\b/im,
  // Test runners
  /^FAIL(?:ED)?\b|^not ok\b|\bSome tests failed\b/im,
  /^\s*[✗✖✘×❌]|^error(?:\[\w+\])?:|^fatal:|\bexit(?:ed with)? (?:code|status) [1-9]|\b(?:1 error|[1-9]\d* errors)\b/im,
]
const SUCCESS_RES = [
  /\b(?:built|compiled|finished|completed|done|ready|bundled) (?:successfully|in \d|after)|\bsuccess(?:fully|ful)?\b|\bdeployed\b|\bPublished\b|^Done\b|\bDone in \d|, done\.$/im,
  // Package managers
  /\b(?:added|changed|removed|audited) \d+ packages?\b|\bup to date\b|\balready up[- ]to[- ]date\b|^🍺/im,
  // Builds. Cargo prints its line also before it runs the program.
  /\bBUILD SUCCE|\*\* \w+(?: \w+)? SUCCEEDED \*\*|^\s*Finished .*target\(s\) in .*$(?![\s\S]*\bRunning )|\bFinished '.+' after\b/im,
  // Checks and tests
  /\bfound 0 (?:errors|vulnerabilities)\b|\(0 errors, \d+ warnings?\)|\bAll tests passed\b|^ok\s|^PASS\b/im,
  /^\s*[✓✔✅](?! \d+ modules transformed)/im,
]
/** What reads like an error and is none: counts of zero, ESLint's warnings, and pip's remark on an install that works. */
const HARMLESS =
  /^✖ \d+ problems? \(0 errors.*$|^ERROR: pip's dependency resolver.*$|\b(?:found )?0 (?:errors?|failed|failing|failures?)\b/gim
/** Failures that a test runner reports beside the tests that passed. */
const BESIDE_TESTS =
  /^\s*Test (?:Files|Suites):?\s+[1-9]\d* failed|^\s*Errors\s+[1-9]|\bnpm (?:ERR!|error)|\bcoverage threshold .* not met\b|\berrors? occurred outside of examples\b/m

const numberIn = (pattern: RegExp, text: string): number => {
  const [, before, after] = pattern.exec(text) ?? []
  return Number(before ?? after ?? 0)
}

/** The counts of all summaries together: a run over several packages prints one for each. */
function testCounts(text: string) {
  const counts = { failed: 0, passed: 0, end: 0 }
  for (const { 0: summary, index } of TEST_SUMMARIES.flatMap((pattern) => [...text.matchAll(pattern)])) {
    const total = numberIn(/\b(\d+) (?:examples?|runs|tests?)\b/, summary)
    // pytest and Minitest count tests that could not run as errors.
    const unrun = summary.includes('\n') ? 0 : numberIn(/\b(\d+) errors?\b(?! occurred)/, summary)
    const failed = numberIn(FAILED, summary) + unrun
    counts.failed += failed
    counts.passed += numberIn(PASSED, summary) || Math.max(0, total - failed)
    counts.end = Math.max(counts.end, index + summary.length)
  }
  return counts
}

function errorCount(text: string): number {
  const stated = [...text.matchAll(/\b(?:(1) error|(\d+) errors)\b/gi)].map(([, one, more]) =>
    Number(one ?? more),
  )
  return Math.max(0, ...stated) || new Set(text.match(/^.*\berror TS\d+.*$/gm)).size
}

const matchesAny = (patterns: readonly RegExp[], text: string) =>
  patterns.some((pattern) => pattern.test(text))

/** Reads from a command's output whether it worked. */
export function verdictOf(output: string): Verdict {
  const shown = output.slice(-TAIL_CHARS)
  const text = shown.replace(HARMLESS, '')
  const { failed, passed, end } = testCounts(text)
  if (failed > 0) return { result: 'failure', failed, passed, errors: 0 }
  if (passed > 0) {
    // Tests print the errors that they expect, so only what follows their summary counts against them.
    const rest = text.slice(end)
    const hasFailed = BESIDE_TESTS.test(text) || matchesAny(FAILURE_RES, rest)
    return {
      result: hasFailed ? 'failure' : 'success',
      failed,
      passed,
      errors: hasFailed ? errorCount(rest) : 0,
    }
  }
  if (matchesAny(FAILURE_RES, text)) return { result: 'failure', failed, passed, errors: errorCount(text) }
  return { result: matchesAny(SUCCESS_RES, shown) ? 'success' : 'unknown', failed, passed, errors: 0 }
}
