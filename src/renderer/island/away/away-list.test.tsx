import { expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { OperationOutcome } from '../../../shared/daily/operations.ts'
import { OPERATIONS_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland } from '../show-island.testing.tsx'

const { background } = IPC_DOMAIN

const outcome = (id: string, fields: Partial<OperationOutcome>): OperationOutcome => ({
  ...{ id, operationId: id, title: id, text: `${id} finished.`, spoken: '', at: 0 },
  ...{ kind: 'background-task', status: 'completed', voice: 'speak', state: 'pending', ...fields },
})
const shownNames = () =>
  [...document.querySelectorAll('[aria-label="While you were away"] strong')].map((name) => name.textContent)

it('lists what was missed but not what is still to be said, and dismisses it through the main process', async () => {
  const main = await showIsland({})
  const push = (...outcomes: OperationOutcome[]) =>
    main.emit(background, OPERATIONS_IPC.update, { operations: [], outcomes, available: 0, delivered: 0 })
  const missed = outcome('Missed', { state: 'away' })

  push(missed, outcome('Unsaid', {}), outcome('Held', { voice: 'list' }))
  await soon(shownNames).toEqual(['Held', 'Missed'])
  await button('Clear all').click()
  push(missed)
  await soon(shownNames).toEqual(['Missed'])
  await button('Dismiss').click()
  expect(main.calls(background, OPERATIONS_IPC.deliver)).toEqual([
    [['Held', 'Missed'], 'dismissed'],
    [['Missed'], 'dismissed'],
  ])
})
