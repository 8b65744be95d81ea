/*
 * Follows a single ask from the page's tracer through an IPC call into a main process span and a
 * helper's output line, then reads the file this leaves on disk. Each stage must pass on its
 * context, because the final check rebuilds the chain of parents from the span ids alone. Timers
 * are real here, so short waits keep the starts of the spans apart.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { diagnosticsMembers } from '../../../preload/diagnostics.ts'
import { createTracer } from '../../../renderer/shared/trace/tracer.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { adoptHelperLine, awaitAdopted } from './adoption.ts'
import type { ChromeEvent } from './export.ts'
import { installTraceIpc } from './ipc.ts'
import { span } from './spans.ts'
import { startTracing } from './state.ts'

test('writes one file for an ask across the page, this process and the helper', async () => {
  const logs = mkdtempSync(join(tmpdir(), 'jarn-traces-'))
  startTracing({ logs, sessionId: 'run1' })
  // The helper's output arrives outside the work that asked for it.
  const asked = Promise.withResolvers<void>()
  // Chained before the ask begins, so this callback runs outside the handler's async context. The
  // span can only find its parent through the `awaitAdopted` call below.
  const answered = asked.promise.then(() => adoptHelperLine('{"span":"perception.encode","dur":3,"kb":9}'))
  const { messages, connectPage } = createMessageLink()
  installTraceIpc(messages)
  registerDomainOp(messages, IPC_DOMAIN.loop, 'test:look', { callers: ['character'] }, () =>
    span('perception.screenshot', { via: 'helper' }, async () => {
      // Must come before the helper's line arrives, and is released only after the line has been
      // adopted.
      const release = awaitAdopted('perception.encode')
      // Longer than the 3 ms that the helper reports, which leaves room for its span inside the
      // screenshot span.
      await wait(6)
      asked.resolve()
      await answered
      release()
    }),
  )
  const client = createIpcClient(connectPage().endpoint)
  const trace = createTracer({ bridge: diagnosticsMembers(client) })
  // A fixed ask id makes the file name known in advance.
  trace.followAsks(() => 'a1b2c3d4')

  trace.askStart({ source: 'typed', chars: 9 })
  await wait(3)
  await trace.span('model.turn', undefined, () => client.invokeOp(IPC_DOMAIN.loop, 'test:look'))
  await wait(3)
  trace.askEnd({ outcome: 'done' })

  const path = join(logs, 'traces', 'run1', 'a1b2c3d4.json')
  // The write goes on after `askEnd` returns, so reading and parsing are repeated until they
  // succeed.
  const events: ChromeEvent[] = await soon.passes(() => JSON.parse(readFileSync(path, 'utf8')))
  // Keeps complete spans only, which leaves out metadata and flow ends, and sorts by start because
  // the file is in order of recording.
  const told = events.filter(({ ph }) => ph === 'X').sort((a, b) => a.ts - b.ts)
  const nameOf = (id: unknown) => told.find(({ args }) => args.spanId === id)?.name
  expect(told.map(({ name, pid, args }) => [name, pid, nameOf(args.parentSpanId)])).toEqual([
    ['ask', 1, undefined],
    ['model.turn', 1, 'ask'],
    ['transport.ipc', 2, 'model.turn'],
    ['perception.screenshot', 2, 'transport.ipc'],
    ['perception.encode', 3, 'perception.screenshot'],
  ])
  startTracing({})
  rmSync(logs, { recursive: true })
})
