/*
 * Tests the history page in a browser, inside the whole island. `openHistory` fills the store
 * before the island is shown, the tests then act as a user would, and `titles` reads the store
 * back to prove that a deletion reached it.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import { showIsland } from '../../show-island.testing.tsx'

beforeEach(() => localStorage.clear())

const store = new SessionStore(localStorage, () => 'ada')
const titles = () => store.listSessions().map(({ title }) => title)
/**
 * A string has to match the whole name. Rows are found by pattern, because their names hold more
 * than the title.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })

async function openHistory(...asks: string[]) {
  for (const prompt of asks) {
    const { id } = store.create(prompt)!
    store.appendTurn(id, { prompt, outcome: `Did: ${prompt}`, at: Date.now() })
  }
  const main = await showIsland({ taskReceipt: { askId: 'ask-1', text: 'Opened Calendar', ok: true } })
  main.emit(IPC_DOMAIN.island, 'island:expand')
  await page.getByRole('tab', { name: 'History' }).click()
}

test('deletes one session after a question, which only one row asks at a time', async () => {
  await openHistory('Open Notes', 'Open Mail')
  for (const name of [/^Open Mail/, /^Open Notes/]) await button(name).click()
  // The second click moves the question to another row. The check after it would fail on two
  // matches, so it also proves that the first question closed.
  await button('Delete this session').first().click()
  await button('Delete this session').last().click()
  await expect.element(page.getByText('Delete this session from this Mac?')).toBeVisible()

  await userEvent.keyboard('{Escape}')
  expect(page.getByRole('alertdialog').elements()).toEqual([])
  // Relies on Escape having returned the focus to the delete button, so that Enter asks again.
  await userEvent.keyboard('{Enter}{Tab}{Enter}')
  await soon(titles).toHaveLength(1)
  await soon(() => document.activeElement?.getAttribute('aria-expanded')).toBe('true')
})

test('shows what another window records, and clears the whole history', async () => {
  await openHistory('Open Notes')
  store.create('Open Maps')
  // Browsers send this event only to the other windows, so the test dispatches it itself.
  window.dispatchEvent(new StorageEvent('storage'))
  await expect.element(button(/^Open Maps/)).toBeVisible()
  await expect.element(button(/Opened Calendar/)).toBeVisible()
  await button('Clear history').click()
  await button('Delete all').click()
  await expect.element(page.getByText('No history yet')).toBeVisible()
  expect(titles()).toEqual([])
  expect(button(/Opened Calendar/).elements()).toEqual([])
})
