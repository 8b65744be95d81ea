/*
 * Opens a window, fills it with four asks, sends it a deletion from the main process and checks
 * what is left. The user's own history must lose just the asks that were meant, while the other
 * stores, the diagnostics and the next request must hold no trace of the deleted subjects. Both
 * are checked after each kind of deletion.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import type { PageDeletion } from '../../../../../shared/ipc/memory.ts'
import { stepResult } from '../../../../../shared/loop/plan/builders.testing.ts'
import { askIdsOf, type WorkSession } from '../../../../shared/work-sessions/session.ts'
import { collectDiagDetail } from '../../../diagnostics/detail-ring.ts'
import { openWindow } from '../../app.testing.ts'

const DENTIST = 'My dentist is in Bergen'
const CAKE = 'tell me about the peach cake'
const FIND = 'find a dentist in Bergen'
const NOTE = `note this: ${DENTIST}`
const SAVED = { id: 'm1', text: DENTIST }
const SAVE = stepResult({ id: 's1', tool: 'memory_write' })

/** The cake is asked about in two sessions. */
async function openWithHistory() {
  const page = await openWindow()
  // NOTE did nothing but save the note, while FIND also opened something. That is why deleting the
  // note removes NOTE from the history and keeps FIND.
  const asks = [
    { ask: CAKE },
    { ask: NOTE, memories: [SAVED], steps: [SAVE], mode: 'do' },
    { ask: FIND, memories: [SAVED], steps: [SAVE, stepResult({ id: 's2', tool: 'open' })], mode: 'do' },
    { ask: CAKE },
  ]
  for (const { ask, ...outcome } of asks) {
    await page.ask(ask)
    page.answer(`Here is what I found on: ${ask}.`)
    // `outcome` is spread last, so the "do" of an ask replaces the default "answer".
    await page.end({ mode: 'answer', ...outcome })
    await page.wait(60_000)
  }
  const sessions = (): WorkSession[] => JSON.parse(page.stored.get('jarn.sessions.ada') ?? '[]')
  // Takes the first stored session with the cake ask. The expected rest, CAKE, NOTE, FIND, shows
  // that this is the later of the two.
  const [cake] = sessions().filter(({ turns }) => turns.some(({ prompt }) => prompt === CAKE))
  return {
    ...page,
    cake: cake!,
    history: () =>
      sessions()
        .flatMap(({ turns }) => turns)
        .sort((one, other) => one.at - other.at)
        .map(({ prompt }) => prompt),
    forDeletion: async (deletion: PageDeletion) => {
      page.main.emit(IPC_DOMAIN.memory, 'jarn:kept:deleted', deletion)
      await page.wait(60_000)
    },
  }
}

it.each<[string, (cake: WorkSession) => PageDeletion, string[]]>([
  ['the history', () => ({ of: 'history' }), []],
  ['the memory', () => ({ of: 'memory' }), []],
  [
    'one of two sessions with the same ask',
    (cake) => ({ of: 'session', session: { id: cake.id, askIds: askIdsOf(cake) } }),
    [CAKE, NOTE, FIND],
  ],
  ['a note, which one ask only saved', () => ({ of: 'notes', notes: [SAVED] }), [CAKE, FIND, CAKE]],
])(
  'deletes from the history only what is meant by %s, and empties what only Jarn reads',
  async (...given) => {
    const [, deletion, kept] = given
    const { cake, history, forDeletion, stored, ...page } = await openWithHistory()
    expect(history()).toEqual([CAKE, NOTE, FIND, CAKE])

    await forDeletion(deletion(cake))
    expect(history()).toEqual(kept)
    // The full sentence occurs in NOTE but not in FIND, so it may stay in storage just as long as
    // NOTE is in the history.
    expect(JSON.stringify([...stored]).includes(DENTIST)).toBe(kept.includes(NOTE))
    // The sessions are left out here, since they may rightly keep asks. All other keys must be
    // free of both subjects, even after one session alone was deleted.
    const others = [...stored].filter(([key]) => !key.startsWith('jarn.sessions'))
    expect(JSON.stringify(others)).not.toMatch(/peach|dentist/)
    expect(await collectDiagDetail(page.requests().map(({ ask_id }) => ask_id))).toEqual({})
    await page.ask('what did I want to know before?')
    expect(JSON.stringify(page.requests().at(-1))).not.toMatch(/peach|dentist/)
  },
)
