const TAIL_CHARS = 6000

interface Verdict {
  result: 'success' | 'failure' | 'unknown'
  /** Failed tests, or errors. 0 when they are not counted. */
  errors: number
  passed: number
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
  /^=+ .*\b(?:failed|passed)\b.* =+$|^test result: .*$/gm,
  // Mocha
  /^ +\d+ passing\b.*(?:\n *\d+ pending)?(?:\n *\d+ failing)?/gm,
  // Playwright
  /^ {2}\d+ failed\n[\s\S]*?^ {2}\d+ passed\b.*$|^ {2}\d+ passed \(.*$/gm,
  // RSpec and Minitest
  /^\d+ (?:examples|runs), .*$/gm,
]

const FAILURES =
  /\berror TS\d+|\bnpm (?:ERR!|error)|\bcommand not found\b|\bNo such file or directory\b|\bELIFECYCLE\b|\bBUILD FAILED\b|\bbuild failed\b|\bfailed to compile\b|\bcompilation (?:failed|error)|^\s*(?:✗|✖|×|❌)|^error(?:\[\w+\])?:|^fatal:|^make: \*\*\*|^FAIL(?:ED)?\b|\bTraceback \(most recent call last\)|\bexit(?:ed with)? (?:code|status) [1-9]|\b\w*(?:Error|Exception): |\bpanic: |\bpermission denied\b|\bSegmentation fault\b|\b[1-9]\d* errors?\b/im
const SUCCESSES =
  /\b(?:built|compiled|finished|completed|done|ready|bundled) (?:successfully|in \d|after)|\bsuccess(?:fully|ful)?\b|\bBUILD SUCCE|^\s*(?:✓|✔|✅)|^ok\s|^PASS\b|\b(?:added|changed|removed|audited) \d+ packages?\b|\bup to date\b|\balready up[- ]to[- ]date\b|\bfound 0 (?:errors|vulnerabilities)\b|\bdeployed\b|\bPublished\b|\bFinished\b|^Done\b|\bDone in \d|, done\.$|^🍺/im

const numberIn = (pattern: RegExp, text: string): number => {
  const [, before, after] = pattern.exec(text) ?? []
  return Number(before ?? after ?? 0)
}

/** The counts of all summaries together: a run over several packages prints one for each. */
function testCounts(text: string): { failed: number; passed: number } {
  const counts = { failed: 0, passed: 0 }
  for (const [summary] of TEST_SUMMARIES.flatMap((pattern) => [...text.matchAll(pattern)])) {
    const total = numberIn(/\b(\d+) (?:examples|runs)\b/, summary)
    const failed = numberIn(FAILED, summary)
    counts.failed += failed
    counts.passed += numberIn(PASSED, summary) || Math.max(0, total - failed)
  }
  return counts
}

function errorCount(text: string): number {
  const stated = [...text.matchAll(/\b(\d+) errors?\b/gi)].map(([, count]) => Number(count))
  return Math.max(0, ...stated) || new Set(text.match(/^.*\berror TS\d+.*$/gm)).size
}

/** Reads from a command's output whether it worked. */
export function verdictOf(output: string): Verdict {
  const text = output.slice(-TAIL_CHARS)
  const { failed, passed } = testCounts(text)
  if (failed > 0) return { result: 'failure', errors: failed, passed }
  const withoutZeros = text.replace(/\b(?:found )?0 (?:errors?|failed|failing|failures?)\b/gi, '')
  // Tests print the errors that they expect, so only a summary of errors outside of tests counts against them.
  if (passed > 0) {
    const hasOtherErrors = /^\s*Errors\s+[1-9]|\bnpm (?:ERR!|error)/m.test(text)
    return { result: hasOtherErrors ? 'failure' : 'success', errors: 0, passed }
  }
  if (FAILURES.test(withoutZeros)) return { result: 'failure', errors: errorCount(withoutZeros), passed: 0 }
  return { result: SUCCESSES.test(text) ? 'success' : 'unknown', errors: 0, passed: 0 }
}
