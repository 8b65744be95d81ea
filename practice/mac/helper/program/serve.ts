import { stay } from './lasting.ts'
import { readLines } from './lines.ts'
import { printedRun } from './printed.ts'
import { tell } from './write.ts'

/** Answers the jobs on its input one after the other, each as a run of its own would. */
export async function run(args: string[]): Promise<void> {
  const mac = await stay('serve', args)
  // So that it can also fail before it is ready.
  await tell({ ready: true }, (await mac.run(['serve'])).fault)
  for await (const { id, args } of readLines(process.stdin)) {
    const job = args as string[]
    const { reply, fault } = await mac.run(job)
    await tell({ id, ...printedRun(job, reply) }, fault)
  }
}
