import { expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import type { CrewControlReply } from '../../../shared/crews/controls.ts'
import type { CrewRun } from '../../../shared/crews/crew.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland } from '../show-island.testing.tsx'
import { sampleCrew, sampleWorker } from './crew.testing.ts'

const { background } = IPC_DOMAIN

/**
 * Both answers are set before the island is expanded and the tab opened, so that the view finds
 * the crew when it asks for it. Controls succeed unless a test queues another reply.
 */
async function showCrew(fields: Partial<CrewRun>) {
  const control = vi.fn(async (..._call: unknown[]): Promise<CrewControlReply> => ({ ok: true }))
  const main = await showIsland({})
  main.answer(background, 'jarn:crew:list', () => [sampleCrew(fields)])
  main.answer(background, 'jarn:crew:control', control)
  main.emit(IPC_DOMAIN.island, 'island:expand')
  await page.getByRole('tab', { name: 'Tasks' }).click()
  return control
}

it('keeps a refused instruction in its field, and empties the field once it went through', async () => {
  const control = await showCrew({ workers: [sampleWorker('Build')] })
  // Holds for one call. The click on "Tell" further down gets the default reply and goes through.
  control.mockResolvedValueOnce({ ok: false, line: 'Build has just finished.' })
  const field = page.getByRole('textbox', { name: 'Tell Build something' })
  await field.fill(' use port 8080 ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Build has just finished.')).toBeVisible()
  // The field keeps the spaces as typed. Only what is sent is trimmed, as the last line shows.
  expect(field.element()).toHaveProperty('value', ' use port 8080 ')
  await button('Tell').click()
  await soon(() => field.element()).toHaveProperty('value', '')
  expect(control.mock.lastCall).toEqual(['crew', 'tell', { workerId: 'build', text: 'use port 8080' }])
})

it('shows the changes of an ended crew, and applies them once however often it is told to', async () => {
  const control = await showCrew({
    status: 'completed',
    changes: { files: 1, state: 'unapplied' },
    writerId: 'build',
    doneCard: true,
  })
  control.mockResolvedValueOnce({
    ok: true,
    diff: 'diff --git a/a.ts b/a.ts\n@@ -1 +1 @@\n-one\n+two\n',
  })
  await button('Check changes').click()
  await soon(() => document.querySelector('[data-kind="added"]')?.textContent).toContain('two')
  // The reply is held back, so that the second click comes while the first apply is still under
  // way.
  const applied = Promise.withResolvers<CrewControlReply>()
  control.mockReturnValueOnce(applied.promise)
  const apply = button('Apply').element() as HTMLButtonElement
  // Both clicks come in the same turn, perhaps before the button is drawn as disabled. The lock in
  // `createRowControl` has to drop the second one.
  apply.click()
  apply.click()
  applied.resolve({ ok: true })
  await soon(() => control.mock.calls.map(([, action]) => action)).toEqual(['review', 'apply'])
})
