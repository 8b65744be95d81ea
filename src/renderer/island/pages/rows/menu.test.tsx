/*
 * Checks in a browser that the gesture which opens a settings menu does not also pick from it, and
 * that a gesture which picks does not disturb what the action then shows. Two tests share a menu
 * with one spied action; the last uses a component that swaps the menu for a text field.
 */
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Input } from '../../../ui/kit/forms/input.tsx'
import { SettingsMenu } from './menu.tsx'

async function open() {
  const run = vi.fn()
  const actions = [{ key: 'delete', label: 'Delete rule', danger: true, run }]
  const page = await render(<SettingsMenu label="More" actions={actions} />)
  return { run, trigger: page.getByRole('button', { name: 'More' }), item: page.getByRole('menuitem') }
}

it('runs nothing by the double click that opens the menu, and its action by the next click', async () => {
  const { run, trigger, item } = await open()
  await userEvent.dblClick(trigger)
  await expect.element(item).toBeVisible()
  // Lets a frame pass, so that a run set off late by the second click is recorded before the
  // check.
  await new Promise(requestAnimationFrame)
  expect(run).not.toHaveBeenCalled()
  await userEvent.click(item)
  await soon(() => run.mock.calls.length).toBe(1)
})

it('runs nothing by an Enter that is held after it has opened the menu', async () => {
  const { run, trigger, item } = await open()
  trigger.element().focus()
  // `>30` sends 30 keydowns before `/` releases the key, so the repeats go on after the first has
  // opened the menu.
  await userEvent.keyboard('{Enter>30/}')
  await expect.element(item).toBeVisible()
  expect(run).not.toHaveBeenCalled()
})

function Rule() {
  const [isEditing, setIsEditing] = useState(false)
  const actions = [{ key: 'edit', label: 'Edit', run: () => setIsEditing(true) }]
  return isEditing ? <Input autoFocus /> : <SettingsMenu label="More" actions={actions} />
}

it('leaves the caret in the field that a double click on an action has opened', async () => {
  const page = await render(<Rule />)
  await userEvent.click(page.getByRole('button'))
  await userEvent.dblClick(page.getByRole('menuitem'))
  // The menu has to be gone first: a popup may hand the focus back to its trigger as it closes,
  // and an earlier check would miss that.
  await soon(() => document.querySelector('[role="menu"]')).toBeNull()
  expect(document.activeElement).toBe(page.getByRole('textbox').element())
})
