import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import type { PageDeletion } from '../../../../../shared/ipc/memory.ts'
import { collectDiagDetail } from '../../../diagnostics/detail-ring.ts'
import { openWindow } from '../../app.testing.ts'

const PEACH = 'tell me about the peach cake'
const DENTIST = 'find my dentist in Bergen'

it.each<[string, (sessionId: string) => PageDeletion, { peach: boolean; dentist: boolean }]>([
  ['the history', () => ({ of: 'history' }), { peach: false, dentist: false }],
  ['the memory', () => ({ of: 'memory' }), { peach: false, dentist: false }],
  [
    'one session',
    (id) => ({ of: 'session', session: { id, askIds: [], asks: [PEACH] } }),
    { peach: false, dentist: true },
  ],
  ['a fact', () => ({ of: 'facts', facts: ['My dentist is in Bergen'] }), { peach: true, dentist: false }],
])('keeps nothing of the asks that are deleted with %s', async (_name, deletion, kept) => {
  const page = await openWindow()
  for (const ask of [PEACH, DENTIST]) {
    await page.ask(ask)
    page.answer(`Here is what I found on: ${ask}.`)
    await page.end({ mode: 'answer' })
    await page.wait(60_000)
  }
  const stored = () => JSON.stringify([...page.stored])
  expect([stored().includes(PEACH), stored().includes(DENTIST)]).toEqual([true, true])
  const reported = async () =>
    JSON.stringify(await collectDiagDetail(page.requests().map(({ ask_id }) => ask_id)))
  expect(await reported()).toContain(DENTIST)
  const sessions = JSON.parse(page.stored.get('jarn.sessions.ada') ?? '[]')
  const peach = sessions.find((session: { turns: { prompt: string }[] }) =>
    session.turns.some(({ prompt }) => prompt === PEACH),
  )

  page.main.emit(IPC_DOMAIN.memory, 'jarn:kept:deleted', deletion(peach.id))
  await page.wait(60_000)
  expect({ peach: stored().includes(PEACH), dentist: stored().includes(DENTIST) }).toEqual(kept)
  expect(await reported()).toBe('{}')
  await page.ask('what did I want to know before?')
  const request = JSON.stringify(page.requests().at(-1))
  expect([request.includes('peach'), request.includes('Bergen')]).toEqual([false, false])
})
