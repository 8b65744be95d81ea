import type { HelperJob } from '../helper-job.ts'
import type { HelperRunError } from '../run-result.ts'
import type { AxServeDeps, Transport } from '../windows-server.ts'

/** Runs each job in its own process, one at a time. */
export function createOneShotTransport({ runOnce }: AxServeDeps): Transport {
  let last = Promise.resolve()

  async function work(job: HelperJob): Promise<void> {
    if (!job.send()) return
    const { helperPath, args, maxBuffer } = job
    await runOnce(helperPath, args, { timeout: job.timeLeftMs(), maxBuffer }).then(job.succeed, (error) =>
      job.fail(error as HelperRunError),
    )
  }

  return {
    mode: 'one-shot',
    take(job) {
      last = last.then(() => work(job))
    },
    // The run has the job's timeout and ends by itself.
    timedOut() {},
    aborted() {},
    prewarm() {},
  }
}
