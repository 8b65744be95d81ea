/*
 * Passes requests from standard input to the practice Mac and prints each result under its
 * request's id. A `control-watch` request also sets `watched`, which the listener reads to pick
 * the input events worth printing. Requests are not awaited, so a slow one does not hold up the
 * next and results may come out of order.
 */
import { readLines, writeLine } from '../../../../src/helper/program/json-lines.ts'
import type {
  ControlEvent,
  ControlRequest,
  ControlResult,
} from '../../../../src/shared/desktop/helper/streams.ts'
import { startSession } from './session.ts'

/** Controls background windows, and reports when the person's own input reaches one of them. */
export async function run(args: string[]): Promise<void> {
  let watched: readonly number[] = []
  const session = await startSession('control', args)
  const { mac, listeners } = session
  listeners.personActed = ({ pid, kind, at }) => {
    if (watched.includes(pid)) writeLine({ event: 'user-input', pid, kind, at } satisfies ControlEvent)
  }
  mac.tell('watchMac')

  async function answer(id: unknown, request: ControlRequest | undefined) {
    const reply = await session.run(['control'], JSON.stringify(request))
    const { ok, error, ...facts } = reply as { ok?: false; error?: string; tap?: boolean }
    // Only an explicit `ok: false` is a refusal; `{ ok: true, tap: true }` becomes `{ status:
    // 'ok', tap: true }`.
    const result = ok === false ? { status: 'refused', reason: error } : { status: 'ok', ...facts }
    // Without that permission no input is reported.
    if (request?.kind === 'control-watch') watched = facts.tap ? request.pids : []
    writeLine({ id, result: result as ControlResult })
  }

  for await (const { id, request } of readLines(process.stdin)) {
    void answer(id, request as ControlRequest | undefined)
  }
}
