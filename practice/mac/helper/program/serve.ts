import { connectToMac } from './connect.ts'
import { breakOff } from './fault.ts'
import { endWithParent, nameProcess } from './lasting.ts'
import { readLines } from './lines.ts'
import { printedRun } from './printed.ts'
import { systemName } from './system.ts'

/** Answers the jobs on its input one after the other, each as a run of its own would. */
export async function run(args: string[]): Promise<void> {
  nameProcess('serve')
  endWithParent(args)
  const mac = await connectToMac({}, () => process.exit(1))
  const { fault } = await mac.call('runCommand', { id: 0, args: ['serve'], system: systemName })
  if (fault) breakOff(fault, '{"ready":true}\n', process.stdout)
  process.stdout.write('{"ready":true}\n')
  for await (const { id, args: job } of readLines(process.stdin)) {
    const asked = { id: Number(id), args: job as string[], system: systemName }
    const { reply, fault } = await mac.call('runCommand', asked)
    const answer = `${JSON.stringify({ id, ...printedRun(asked.args, reply) })}\n`
    if (fault) breakOff(fault, answer, process.stdout)
    else process.stdout.write(answer)
  }
  process.exit(0)
}
