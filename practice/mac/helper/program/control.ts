import type {
  ControlEvent,
  ControlRequest,
  ControlResult,
} from '../../../../src/shared/desktop/helper/streams.ts'
import { stay } from './lasting.ts'
import { readLines } from './lines.ts'
import { tell } from './write.ts'

/** Controls background windows, and reports when the person's own input reaches one of them. */
export async function run(args: string[]): Promise<void> {
  let watched: readonly number[] = []
  const mac = await stay('control', args, {
    personActed({ pid, kind, at }) {
      if (watched.includes(pid)) void tell({ event: 'user-input', pid, kind, at } satisfies ControlEvent)
    },
  })
  mac.watch()

  async function answer(id: unknown, request: ControlRequest | undefined) {
    const { reply, fault } = await mac.run(['control'], JSON.stringify(request))
    const { ok, error, ...facts } = reply as { ok?: false; error?: string; tap?: boolean }
    const result = ok === false ? { status: 'refused', reason: error } : { status: 'ok', ...facts }
    // Without that permission no input is reported.
    if (request?.kind === 'control-watch') watched = facts.tap ? request.pids : []
    await tell({ id, result: result as ControlResult }, fault)
  }

  for await (const { id, request } of readLines(process.stdin)) {
    void answer(id, request as ControlRequest | undefined)
  }
}
