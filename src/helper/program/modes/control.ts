import type { ControlEvent, ControlRequest, ControlResult } from '../../../shared/desktop/helper/streams.ts'
import type { WatchInput } from '../back.ts'
import { Refusal } from '../commands/command.ts'
import { readLines, writeLine } from '../json-lines.ts'
import type { Session } from '../session.ts'

/** Reads and changes windows behind the front one, and reports when the user's own input reaches one of them. */
export async function control(session: Session): Promise<void> {
  const { watchInput } = session
  if (!watchInput) throw new Refusal('unknown-command')
  /** Resolves with what ends the latest watch. Each new one replaces it. */
  let watching: ReturnType<WatchInput> = Promise.resolve(undefined)

  function watch(pids: readonly number[]): typeof watching {
    watching = watching.then((stop) => {
      stop?.()
      return watchInput!([...new Set(pids)], ({ pid, kind, at }) =>
        writeLine({ event: 'user-input', pid, kind, at } satisfies ControlEvent),
      )
    })
    return watching
  }

  async function answer(id: unknown, request: ControlRequest | undefined): Promise<void> {
    const reply = await session.run(['control'], JSON.stringify(request))
    const { ok, error, ...facts } = reply as { ok?: false; error?: string }
    const taps =
      ok !== false && request?.kind === 'control-watch' ? { tap: Boolean(await watch(request.pids)) } : {}
    const result = ok === false ? { status: 'refused', reason: error } : { status: 'ok', ...facts, ...taps }
    writeLine({ id, result: result as ControlResult })
  }

  /** Resolves once all requests are answered. The program ends when this mode returns. */
  let answered = Promise.resolve()
  for await (const { id, request } of readLines(process.stdin)) {
    const answering = answer(id, request as ControlRequest | undefined)
    answered = answered.then(() => answering)
  }
  await answered
}
