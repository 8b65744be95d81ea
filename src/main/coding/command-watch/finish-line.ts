import { capitalised, countOf } from '../../../shared/util/words.ts'
import { TESTS } from './command-kind.ts'

type Finish = 'completed' | 'failed' | 'uncertain' | 'timeout' | 'gone'

function failure(job: string, errors: number, passed: number): string {
  if (errors === 0) return `${capitalised(job)} failed.`
  if (job !== TESTS) return `${capitalised(job)} failed with ${countOf(errors, 'error')}.`
  return passed > 0 ? `${errors} of ${errors + passed} tests failed.` : `${countOf(errors, 'test')} failed.`
}

function success(job: string, passed: number): string {
  if (job !== TESTS) return `${capitalised(job)} finished.`
  if (passed > 1) return `All ${passed} tests passed.`
  return passed === 1 ? 'The test passed.' : 'The tests passed.'
}

/** The sentence that says how a command ended; empty when nobody needs to hear of it. */
export function finishLine(job: string, status: Finish, errors: number, passed: number): string {
  const one = capitalised(job === TESTS ? 'the test run' : job)
  switch (status) {
    case 'completed':
      return success(job, passed)
    case 'failed':
      return `${failure(job, errors, passed)} Want me to look?`
    case 'timeout':
      return `${one} is still going after 2 hours, so I stopped watching it.`
    case 'uncertain':
      return `${one} stopped, but I couldn't tell if it worked. It needs a result check.`
    case 'gone':
      return ''
  }
}
