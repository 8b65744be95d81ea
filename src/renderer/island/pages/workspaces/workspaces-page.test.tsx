/*
 * Tests the workspaces page in a real browser against scripted answers in place of the main
 * process. Each test opens the page through one helper, acts by accessible names, and then checks
 * both what is visible and what was sent. Together they cover editing, opening, deleting and
 * saving, including refused calls and where the focus goes.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { showIsland } from '../../show-island.testing.tsx'

const { background, island, workspaces } = IPC_DOMAIN
/**
 * Exact, since 'Save' would otherwise also match the button 'Save what is open as a workspace'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * The id equals the name, which makes the recorded calls easy to read. The only tab belongs to
 * Safari, so it depends on that app staying in the workspace.
 */
const saved = (name: string): SavedWorkspace => ({
  id: name,
  name,
  createdAt: 1,
  updatedAt: 1,
  geometryCaptured: true,
  displays: [],
  terminals: [],
  apps: ['Safari', 'Notes'].map((app) => ({
    name: app,
    bundle: '',
    windows: [],
    role: app === 'Safari' ? 'browser' : 'app',
  })),
  tabs: [{ browser: 'Safari', url: 'https://shop.test/' }],
})

/**
 * The answers are set before the tab is clicked, because the page fetches its lists as soon as it
 * appears.
 */
async function openWorkspaces(...names: string[]) {
  const main = await showIsland({})
  main.answer(workspaces, 'jarn:workspaces:list', () => names.map(saved))
  main.answer(workspaces, 'jarn:workspaces:preview', () => ['Notes', 'Mail'])
  main.answer(background, 'jarn:backgroundProjects:list', () => [])
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Workspaces' }).click()
  return main
}

test('keeps the edits when saving is refused, and shows the stored workspace afterwards', async () => {
  const main = await openWorkspaces('Shop')
  // Picked by the number of calls so far: the first save is refused and the second accepted.
  const replies = [
    { ok: false, error: 'name taken' },
    { ok: true, workspace: { ...saved('Shop'), name: 'Market' } },
  ] as const
  main.answer(
    workspaces,
    'jarn:workspaces:update',
    () => replies[main.calls(workspaces, 'jarn:workspaces:update').length - 1]!,
  )
  await page.getByRole('button', { name: /^Shop/ }).click()
  await button('Edit').click()
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Market')
  await button('Remove Safari').click()
  await button('Save').click()
  await expect.element(page.getByText('Another workspace already has that name.')).toBeVisible()
  // Nothing is typed again before this second save, so its arguments prove that the refused edits
  // were kept.
  await button('Save').click()
  await expect.element(page.getByText('Workspace saved.').first()).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^Market/ })).toBeVisible()
  // Only changed fields are sent, so terminals are absent. Removing Safari took its tab along,
  // hence the empty tabs.
  expect(main.calls(workspaces, 'jarn:workspaces:update')[1]).toEqual([
    'Shop',
    { name: 'Market', apps: ['Notes'], tabs: [] },
  ])
})

test('opens a workspace by its quoted name, and keeps one that could not be deleted', async () => {
  const main = await openWorkspaces('Shop', 'Save the date')
  await button('Open Save the date').click()
  await soon(main.asks).toEqual(['Open my workspace “Save the date”'])

  main.answer(workspaces, 'jarn:workspaces:delete', () => ({ ok: false }))
  await page.getByRole('button', { name: /^Shop/ }).click()
  await button('Delete').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // The refused delete leaves the question open, and its button now offers another try.
  await expect.element(button('Not done. Try again')).toBeVisible()
  main.answer(workspaces, 'jarn:workspaces:delete', () => ({ ok: true }))
  await button('Not done. Try again').click()
  // Two workspaces were listed, so a count of one shows that the row left after the accepted
  // delete.
  await expect.element(page.getByText('1 workspace', { exact: true })).toBeVisible()
})

test('saves the chosen apps of those that are open, and says when that replaces a workspace', async () => {
  const main = await openWorkspaces()
  main.answer(workspaces, 'jarn:workspaces:save', (name) => ({ ok: true, workspace: saved(name) }))
  // The second click of the pair comes when the form has already replaced the button; the name
  // field must have the focus all the same.
  await button('Save what is open now').dblClick()
  const name = page.getByRole('textbox', { name: 'Name', exact: true })
  await expect.element(name).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Save what is open now')).toHaveFocus()
  // Enter reaches the button only because Escape gave the focus back to it, and so opens the form
  // again.
  await userEvent.keyboard('{Enter}')
  // Both open apps start as chosen, so this press leaves Mail out and only Notes is sent.
  await button('Mail').click()
  await name.fill('Garden')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('1 workspace', { exact: true })).toBeVisible()
  expect(main.calls(workspaces, 'jarn:workspaces:save')).toEqual([['Garden', ['Notes']]])
  // The first workspace replaced the empty state, so the focus has to land on the button in the
  // new header.
  await expect.element(button('Save what is open as a workspace')).toHaveFocus()

  // This button toggles the form, yet a double click must leave it open.
  await button('Save what is open as a workspace').dblClick()
  // Lower case on purpose: a name that differs only in case still counts as the same workspace.
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('garden')
  await expect.element(page.getByText('This replaces the workspace “Garden”.')).toBeVisible()
})
