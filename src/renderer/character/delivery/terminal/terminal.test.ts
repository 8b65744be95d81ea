/*
 * Checks three ways in which the end of a terminal command reaches the user: the sentence about
 * missed results, the spoken or parked report, and the notice on the island. The first two call
 * their functions directly with plain data and mocks. The last one opens a whole window and drives
 * it through its IPC channels.
 */
import { expect, it, vi } from 'vitest'
import type { TerminalWatchRecord } from '../../../../shared/coding/terminal-watch.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { SPEECH_MUTED_KEY } from '../../speaking/speech.ts'
import { openWindow } from '../../window/app.testing.ts'
import { createTerminalWatchAnnouncer } from './announcer.ts'
import { terminalAwayOpener } from './away-line.ts'

const { background, island } = IPC_DOMAIN

// In the second row only the first sentence of a result is kept, the dash becomes a comma and the
// leading "A" turns lower case, while "C." and "D." are just counted as "2 more".
it.each([
  [['The tests passed.', 'The build finished.'], 'the tests passed and the build finished'],
  [['3 tests failed. Want me to look?', 'A — B.', 'C.', 'D.'], '3 tests failed, a, B, and 2 more'],
  [
    ["The build stopped, but I couldn't tell if it worked. It needs a result check."],
    'the build stopped and needs a result check',
  ],
  [
    ['Vite 5.1 is still going after 2 hours, so I stopped watching it.'],
    'Vite 5.1 was still going after 2 hours',
  ],
])('names the missed results %j oldest first', (lines, body) => {
  // The index serves as the time and the list is then reversed, so the oldest result comes last
  // and the body only matches if the code sorts.
  const outcomes = lines.map((spoken, at) => ({ spoken, text: '', at })).reverse()
  expect(terminalAwayOpener(outcomes)).toBe(`While you were away, ${body}.`)
})

it('says or parks each ended command once, and counts only a spoken one as mentioned', () => {
  // Accepts the first report and refuses later ones: "a" is said and "b" is parked.
  const queued = { sayDelegated: vi.fn(() => false).mockReturnValueOnce(true), parkDelegated: vi.fn() }
  const resultChecks = { updateSource: vi.fn(), noteMentioned: vi.fn() }
  const ack = vi.fn()
  const push = createTerminalWatchAnnouncer({ queued, resultChecks, ack })
  const record = (id: string, line: string): TerminalWatchRecord => ({
    id,
    line,
    where: '',
    status: 'uncertain',
    announce: true,
  })
  // "c" is uncertain too, but has no line, so it is neither announced nor acknowledged.
  const records = [record('a', 'The build stopped.'), record('b', 'The tests stopped.'), record('c', '')]
  push(records)
  push(records)
  expect(ack.mock.calls).toEqual([['a'], ['b']])
  expect(resultChecks.noteMentioned.mock.calls).toEqual([[['terminal:a']]])
  // The empty `where` leaves no blank line: the warning follows the spoken line directly.
  expect(queued.parkDelegated.mock.calls).toEqual([
    ['done', expect.stringContaining('The tests stopped.\nDo not say it worked or failed'), 'terminal:b'],
  ])
})

it.each([
  ['peeks with it, without a line', { closed: true }, ['2 tests failed.'], ''],
  ['adds it to the open island, without a line', {}, ['2 tests failed.'], '2 tests failed.'],
  [
    'adds it while the voice is off',
    { hasLine: true, isMuted: true },
    ['2 tests failed.'],
    '2 tests failed.',
  ],
  ['leaves it to a line that speaks now', { hasLine: true }, [], ''],
])('%s, when a command has failed', async (_, given: Record<string, boolean>, peeks, notice) => {
  const page = await openWindow((main) =>
    main.answer(island, 'jarn:island:peek', () => ({ closed: given.closed === true })),
  )
  if (given.hasLine) {
    page.voice.outcome = 'connect'
    page.app.line.host.attachAmbient()
    await page.wait()
    page.voice.lines[0]!.session.speaking = true
  }
  if (given.isMuted) page.stored.set(SPEECH_MUTED_KEY, '1')
  const line = '2 tests failed. Want me to look?'
  const record: TerminalWatchRecord = { id: 'a', line, where: 'shop', status: 'failed', announce: true }
  // Sent twice, yet at most one peek is expected, because the handler remembers the record's id.
  for (let times = 0; times < 2; times++) page.main.emit(background, 'jarn:terminalWatch:update', [record])
  await page.wait()
  // The offer at the end of the line is cut off before the text reaches the island.
  expect(page.main.calls(island, 'jarn:island:peek')).toEqual(peeks.map((peek) => [peek, 'a']))
  expect(page.island().voiceNotice ?? '').toBe(notice)
})
