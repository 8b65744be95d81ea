import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { type OperationOutcome, operationId } from '../../../shared/daily/operations.ts'
import { OPERATIONS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland } from '../show-island.testing.tsx'

const { background, island } = IPC_DOMAIN

/**
 * The id also serves as the title, so the names read from the rows can be compared with ids. By
 * default an outcome is still to be spoken and therefore not listed; a test sets state 'away' or
 * voice 'list' to make it appear.
 */
const outcome = (id: string, fields: Partial<OperationOutcome>): OperationOutcome => ({
  id,
  operationId: id,
  title: id,
  text: `${id} finished.`,
  spoken: '',
  at: 0,
  kind: 'background-task',
  status: 'completed',
  voice: 'speak',
  state: 'pending',
  ...fields,
})
const shownNames = () =>
  [...document.querySelectorAll('[aria-label="While you were away"] strong')].map((name) => name.textContent)

it('leaves out what the chip of a calling agent shows, and dismisses both together', async () => {
  const session = sampleSession({ state: 'awaiting_input', question: { text: 'Red or blue?', options: [] } })
  const main = await showIsland({})
  main.emit(background, 'jarn:agentSessions', [session])
  main.emit(island, 'island:attention', [session.sessionId])
  // The operationId built from the session ties this outcome to the calling agent, which is why
  // its row is left out.
  const asked = outcome('Asked', { operationId: operationId('delegated', session.sessionId), state: 'away' })
  const outcomes = [asked, outcome('Missed', { state: 'away' })]
  main.emit(background, OPERATIONS_IPC.update, { operations: [], outcomes, available: 0, delivered: 0 })
  await soon(shownNames).toEqual(['Missed'])
  await page.getByRole('button', { name: /^Dismiss ./ }).click()
  // The chip's button dismisses the outcome the list left out, and 'Missed' is not touched.
  expect(main.calls(background, OPERATIONS_IPC.deliver)).toEqual([[['Asked'], 'dismissed']])
})

it('lists what was missed but not what is still to be said, and dismisses it through the main process', async () => {
  const main = await showIsland({})
  const push = (...outcomes: OperationOutcome[]) =>
    main.emit(background, OPERATIONS_IPC.update, { operations: [], outcomes, available: 0, delivered: 0 })
  const missed = outcome('Missed', { state: 'away' })

  // 'Unsaid' is neither away nor meant for the list, so it stays out. The snapshot has the oldest
  // first and the list reverses it, so 'Held' comes before 'Missed'.
  push(missed, outcome('Unsaid', {}), outcome('Held', { voice: 'list' }))
  await soon(shownNames).toEqual(['Held', 'Missed'])
  await button('Clear all').click()
  // A new snapshot with one outcome takes the other row away. A single row has no "Clear all", so
  // its own button is used next.
  push(missed)
  await soon(shownNames).toEqual(['Missed'])
  await button('Dismiss').click()
  expect(main.calls(background, OPERATIONS_IPC.deliver)).toEqual([
    [['Held', 'Missed'], 'dismissed'],
    [['Missed'], 'dismissed'],
  ])
})

it('calls work done only when nothing of it is left to do', async () => {
  const main = await showIsland({})
  const outcomes = [
    outcome('Read', { state: 'away' }),
    outcome('Fix', { state: 'away', actionTag: 'Needs review' }),
  ]
  main.emit(background, OPERATIONS_IPC.update, { operations: [], outcomes, available: 0, delivered: 0 })
  // The pattern also checks the order, newest first, and the s flag lets it match across line
  // breaks.
  await soon(() => document.querySelector('[aria-label="While you were away"]')?.textContent).toMatch(
    /Fix.*Ended.*Read.*Done/s,
  )
})
