import type { ControlEvent, ControlRequest } from '../../../../src/main/desktop/helper/stream-protocol.ts'
import { connectToMac } from './connect.ts'
import { breakOff } from './fault.ts'
import { endWithParent, nameProcess } from './lasting.ts'
import { readLines } from './lines.ts'
import { systemName } from './system.ts'

const tell = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`)

/** Works in windows behind the person's back, and tells when the person's own input reaches one of them. */
export async function run(args: string[]): Promise<void> {
  nameProcess('control')
  endWithParent(args)
  let watched: number[] = []
  const mac = await connectToMac(
    {
      personActed({ pid, kind, at }) {
        const event: ControlEvent = { event: 'user-input', pid, kind, at }
        if (watched.includes(pid)) tell(event)
      },
    },
    () => process.exit(1),
  )
  mac.tell('watchMac')
  let lastId = 0

  async function answer(id: unknown, request: ControlRequest) {
    if (request.kind === 'control-watch') watched = request.pids
    const asked = { id: ++lastId, args: ['control'], input: JSON.stringify(request), system: systemName }
    const { reply: result, fault } = await mac.call('runCommand', asked)
    if (fault) breakOff(fault, JSON.stringify({ id, result }), process.stdout)
    else tell({ id, result })
  }

  for await (const { id, request } of readLines(process.stdin)) {
    void answer(id, request as ControlRequest)
  }
  process.exit(0)
}
