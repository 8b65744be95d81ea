import { readLines, writeLine } from '../json-lines.ts'
import { printedRun } from '../printed.ts'
import type { Session } from '../session.ts'

/** Answers the jobs on its input one after the other, each as a run of its own would. */
export async function serve(session: Session): Promise<void> {
  writeLine({ ready: true })
  for await (const { id, args } of readLines(process.stdin)) {
    const job = args as string[]
    writeLine({ id, ...printedRun(job, await session.run(job)) })
  }
}
