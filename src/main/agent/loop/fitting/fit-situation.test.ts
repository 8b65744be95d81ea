/*
 * Checks what a situation loses when it must fit a byte limit, and how means lines are compacted.
 * `fitSlightly` sets the limit just 10 bytes below the situation's own size, which shows where the
 * cutting stops, while a limit of 10 bytes in all makes every stage run.
 */
import { expect, test } from 'vitest'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { compactMeans } from './compact-means.ts'
import { fitSituationBytes } from './fit-situation.ts'

const rows = <Row>(count: number, row: (index: number) => Row): Row[] =>
  Array.from({ length: count }, (_, index) => row(index))
const bytesOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value))

const situationOf = (given: Partial<Situation>): Situation => ({
  ...bareSituation('abcdef', { said: 'hi', via: 'typed' }, [], ''),
  front: { app: 'Notes' },
  ...given,
})

function fitSlightly(given: Partial<Situation>): Situation {
  const situation = situationOf(given)
  return fitSituationBytes(situation, bytesOf(situation) - 10)
}

test('stops at the first cut that makes the situation fit', () => {
  const means = { read: [`screen: ${'x'.repeat(50)}`], act: [], budget_s: 60 }
  // Cutting the line down to its id saves 51 bytes, more than the 10 needed, so the stage that
  // removes `bg_apps` is not reached.
  expect(fitSlightly({ means, bg_apps: ['Dock'] })).toEqual(
    situationOf({ means: { ...means, read: ['screen:'] }, bg_apps: ['Dock'] }),
  )
})

test('keeps working paths before other memories and adds to earlier counts', () => {
  const memory = rows(12, (index) => ({ id: index < 7 ? `m${index}` : `traj-${index}`, text: 'x' }))
  // Four of the five working paths stay, although seven other memories stand before them. Eight
  // rows go, and with the earlier 3 that makes 11.
  expect(fitSlightly({ memory, more: { memory: 3 } })).toMatchObject({
    memory: memory.slice(7, 11),
    more: { memory: 11 },
  })
})

test('keeps the newest asks of the thread', () => {
  const thread = rows(6, (index) => ({
    ask_id: `${index}`,
    at: '',
    said: '',
    status: 'done',
    steps: [],
    outputs: [],
  }))
  expect(fitSlightly({ thread })).toMatchObject({ thread: thread.slice(2), more: { thread: 2 } })
})

test("the last cuts split no character and leave the caller's ask unchanged", () => {
  const ask = { said: `a${'😀'.repeat(3000)}`, reading: 'x', via: 'typed' } as const
  const fitted = fitSituationBytes(situationOf({ ask, screen_text: 'x', apps: ['Notes'] }), 10)
  // The last limit for `said` is 256 UTF-16 units. The "a" and 127 emoji of two units each take
  // 255, and another emoji would be split.
  expect(fitted).toEqual(
    situationOf({ ask: { said: `a${'😀'.repeat(127)}`, via: 'typed' }, more: { apps: 1 } }),
  )
  expect(ask.said).toHaveLength(6001)
})

test('compacts means without losing a line', () => {
  const windowsTerminal = `terminal: Windows ${'x'.repeat(100)}`
  const read = [windowsTerminal, `files: ${'x'.repeat(100)}`, ': no id']
  // A line of 90 characters is the result of 87 kept and three dots. A line without an id is
  // repeated in `act`, since there is nothing to refer to.
  expect(compactMeans({ read, act: ['files: write', ': no id'], budget_s: 5 })).toEqual({
    read: [windowsTerminal, `files: ${'x'.repeat(80)}...`, ': no id'],
    act: ['files: see read', ': no id'],
    budget_s: 5,
  })
})
