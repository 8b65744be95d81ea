/*
 * Types real keys into a page with one text field and records which handlers ran. The four
 * shortcuts cover a scope, a condition, keys chosen later and typing in a field.
 */
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createShortcuts } from './shortcuts.ts'

it('runs the latest shortcut that may run now, and lists those for a help screen', async () => {
  document.body.innerHTML = '<input aria-label="Words">'
  const shortcuts = createShortcuts()
  const ran: string[] = []
  const note = (name: string) => () => void ran.push(name)
  shortcuts.register('j', note('page'), { description: 'Next' })
  shortcuts.register('j', note('list'), { scope: 'list' })
  shortcuts.register('F7', note('typing'), { allowInInput: true, when: () => ran.length > 0 })
  let keys: string | undefined
  shortcuts.register(() => keys, note('chosen'))

  await userEvent.keyboard('j{F7}')
  shortcuts.setScope('list', true)
  // Both "j" shortcuts now have the same rank, and the one registered later wins.
  await userEvent.keyboard('j')
  document.querySelector('input')!.focus()
  keys = 'x'
  // In the field, "j" and "x" are left as text, and only F7 may run.
  await userEvent.keyboard('jx{F7}')
  expect(ran).toEqual(['page', 'typing', 'list', 'typing'])
  expect(document.querySelector('input')!.value).toBe('jx')

  shortcuts.setScope('list', false)
  expect(shortcuts.list().map(({ hint, description }) => [hint, description])).toEqual([
    ['J', 'Next'],
    ['F7', undefined],
    ['X', undefined],
  ])
  shortcuts.destroy()
  await userEvent.keyboard('{F7}')
  expect(ran).toHaveLength(4)
})
