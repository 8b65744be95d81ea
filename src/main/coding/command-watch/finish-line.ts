/*
 * Words the end of a watched command as a short sentence, chosen by its status, its job and the
 * counts found in its output. The test job is told in numbers of tests, while other jobs are
 * called by name.
 */
import { capitalised, countOf } from '../../../shared/util/words.ts'
import { TESTS } from './command-kind.ts'

type Finish = 'completed' | 'failed' | 'uncertain' | 'timeout' | 'gone'

export interface Counts {
  failed: number
  passed: number
  errors: number
}

function failure(job: string, { failed, passed, errors }: Counts): string {
  // 2 failed and 10 passed give "2 of 12 tests failed."; without passed tests only the failed ones
  // are named.
  if (job === TESTS && failed > 0)
    return passed > 0 ? `${failed} of ${failed + passed} tests failed.` : `${countOf(failed, 'test')} failed.`
  // Failed tests take precedence over errors. With neither, the sentence ends after "failed".
  const found = failed > 0 ? countOf(failed, 'failed test') : errors > 0 ? countOf(errors, 'error') : ''
  return `${capitalised(job)} failed${found && ` with ${found}`}.`
}

function success(job: string, passed: number): string {
  if (job !== TESTS) return `${capitalised(job)} finished.`
  // A count of 0 gives "The tests passed.", without a number.
  if (passed > 1) return `All ${passed} tests passed.`
  return passed === 1 ? 'The test passed.' : 'The tests passed.'
}

/** The sentence that says how a command ended; empty when nobody needs to hear of it. */
export function finishLine(job: string, status: Finish, counts: Counts): string {
  const one = capitalised(job === TESTS ? 'the test run' : job)
  switch (status) {
    case 'completed':
      return success(job, counts.passed)
    case 'failed':
      return `${failure(job, counts)} Want me to look?`
    case 'timeout':
      return `${one} is still going after 2 hours, so I stopped watching it.`
    case 'uncertain':
      return `${one} stopped, but I couldn't tell if it worked. It needs a result check.`
    case 'gone':
      return ''
  }
}
