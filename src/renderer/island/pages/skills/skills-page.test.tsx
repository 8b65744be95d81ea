/*
 * Runs the Skills page within the whole island, with answers set by each test in place of the main
 * process. A test shows the island, answers the list call, expands the island and opens the tab,
 * then acts as a user would. It checks what is shown as well as which calls were made, since
 * several cases are about a call that must not happen.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { type ListedSkill, SKILLS_IPC, type SkillResult } from '../../../../shared/ipc/skills.ts'
import { button, showIsland } from '../../show-island.testing.tsx'

const { island, memory } = IPC_DOMAIN

/**
 * With its title, its list and more than 200 characters this passes as a whole skill file. The
 * last item mixes a web link, a file address and raw HTML for the test of what gets drawn.
 */
const FILE = `# Invoices

Bill each client once a month.

- Round up to a quarter of an hour, whatever the client is, and add the travel at half the rate
- See [the template](https://larkspur-goods.com/t), not [this one](file:///etc/passwd) or <img src=x onerror=alert(1)>`

/**
 * The id equals the name, so a call can be checked for "Invoices" directly. `fields` is spread
 * last and so wins over the defaults.
 */
const skill = (name: string, fields: Partial<ListedSkill> = {}): ListedSkill => ({
  id: name,
  name,
  description: '',
  content: FILE,
  category: 'custom',
  tags: [],
  status: 'active',
  updated_at: '',
  ...fields,
})

/**
 * The answer returns the same array each time, so a test that pushes to its array later changes
 * what the next read gets.
 */
async function openSkills(skills: ListedSkill[]) {
  const main = await showIsland({})
  main.answer(memory, SKILLS_IPC.list, () => skills)
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Skills' }).click()
  return main
}

const composer = page.getByRole('textbox', { name: 'Skill' })

test('does not take a list that could not be read for an empty one', async () => {
  const main = await showIsland({})
  // The read fails instead of giving an empty array, and the page has to tell these two apart.
  main.answer(memory, SKILLS_IPC.list, () => Promise.reject(new Error('offline')) as never)
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Skills' }).click()
  await expect.element(page.getByText('Your skills could not be read')).toBeVisible()
})

test('keeps a pasted skill until it is stored', async () => {
  const stored: ListedSkill[] = []
  const main = await openSkills(stored)
  main.answer(memory, SKILLS_IPC.create, () => {
    // The call being answered is already counted, so a length of 1 means the first attempt. That
    // one is refused, and the second is stored.
    if (main.calls(memory, SKILLS_IPC.create).length === 1) return { ok: false, error: 'http-503' }
    stored.push(skill('Invoices'))
    return { ok: true, skill: { ...skill('Invoices'), user_id: 'ada' } }
  })
  await button('Add a skill').click()
  await composer.fill(FILE)
  await button('Save skill').click()
  await expect.element(page.getByText('Could not save that skill file. Try again.')).toBeVisible()
  // The refusal must leave the pasted text in place, as the next click sends it again without
  // another paste.
  await expect.element(composer).toHaveValue(FILE)

  await button('Save skill').click()
  await expect.element(page.getByRole('switch', { name: 'Invoices' })).toBeChecked()
  await expect.element(composer).not.toBeInTheDocument()
  // Name and description are not typed anywhere: they come from the heading and the first
  // paragraph of the file.
  expect(main.calls(memory, SKILLS_IPC.create).at(-1)).toEqual([
    { name: 'Invoices', description: 'Bill each client once a month.', content: FILE },
  ])
})

test('lets the builder finish when it asks first, and refuses a note', async () => {
  const main = await openSkills([])
  const turn = { ok: true as const, buildId: 'b1', message: 'For whom?' }
  // Yields a skill only when the call carries `finalize`. Without it the reply is a question,
  // which the page has to follow with a second call for the same `buildId`.
  main.answer(memory, SKILLS_IPC.build, ({ finalize }) =>
    finalize
      ? { ...turn, action: 'finalize', skill: { ...skill('Note'), content: 'Just a note' } }
      : { ...turn, action: 'ask' },
  )
  // The second click must not close the composer that the first has opened, as the next step types
  // into it.
  await button('Add a skill').dblClick()
  await composer.fill('How I bill my clients')
  await button('Write skill').click()
  await expect.element(page.getByText(/^That came back as a note, not a skill file/)).toBeVisible()
  await expect.element(composer).toHaveValue('How I bill my clients')
  expect(main.calls(memory, SKILLS_IPC.build).at(-1)).toEqual([{ buildId: 'b1', finalize: true }])
  // "Just a note" has neither title nor list and is far too short for a file, so nothing may be
  // stored.
  expect(main.calls(memory, SKILLS_IPC.create)).toEqual([])
})

// The first file has text but the wrong ending. The second has an accepted ending, though in
// capitals, and holds only white space.
test.each([
  ['notes.pdf', 'Hello', 'Skill files are .md or .txt.'],
  ['Notes.MARKDOWN', ' \n', 'That file looks empty.'],
])('says why the dropped file %s is refused', async (name, content, line) => {
  await openSkills([])
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File([content], name))
  const target = button('Add a skill').element()
  // Sent to the button with `bubbles`, so a drop handler on an element around it gets the event
  // too.
  target.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }))
  await expect.element(page.getByText(line)).toBeVisible()
})

test('shows the text of a skill without its markup, and opens only web links', async () => {
  await openSkills([skill('Invoices')])
  await button('Invoices').click()
  const opened = page.getByRole('region', { name: 'Invoices' })
  await expect.element(opened.getByRole('heading', { name: 'Invoices' })).toBeVisible()
  const links = [...opened.element().querySelectorAll('a')].map(({ href }) => href)
  // Only http and https addresses become links, so the file address leaves just its label as text.
  expect(links).toEqual(['https://larkspur-goods.com/t'])
  // HTML in a skill has to show as written; an `img` element here would mean that it was parsed.
  expect(opened.element().querySelector('img')).toBeNull()
})

test('takes a refused switch back, and keeps an edit that was not saved', async () => {
  const main = await openSkills([skill('Invoices', { status: 'paused' })])
  // Held back by hand, so that the switch can be seen on before the answer arrives and off again
  // after the refusal.
  const refusal = Promise.withResolvers<SkillResult>()
  main.answer(memory, SKILLS_IPC.setActive, () => refusal.promise as never)
  main.answer(memory, SKILLS_IPC.update, () => ({ ok: false, error: 'signed-out' }))
  const active = page.getByRole('switch', { name: 'Invoices' })
  await active.click()
  await expect.element(active).toBeChecked()
  refusal.resolve({ ok: false, error: 'signed-out' })
  await expect.element(active).not.toBeChecked()

  await button('Invoices').click()
  await button('Edit').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Bills')
  await button('Save').click()
  await expect.element(page.getByText('Sign in first so the change can be saved.')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // The key closes the opened skill and has to stop there, without dismissing the island as well.
  expect(main.calls(island, 'jarn:island:dismiss')).toEqual([])
  await button('Invoices').click()
  // The skill was closed and opened again in between, so the typed name must have outlived the
  // editor.
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Bills')
})

test('deletes a skill only after a yes, and moves the focus to the next one', async () => {
  const main = await openSkills([skill('Invoices'), skill('Letters')])
  main.answer(memory, SKILLS_IPC.remove, () => ({ ok: true }))
  await button('Invoices').click()
  await button('Delete').click()
  // The first Delete only asks. The call may follow only from the button inside the dialog.
  expect(main.calls(memory, SKILLS_IPC.remove)).toEqual([])
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await soon(() => main.calls(memory, SKILLS_IPC.remove)).toEqual([[{ id: 'Invoices' }]])
  await expect.element(page.getByRole('switch', { name: 'Invoices' })).not.toBeInTheDocument()
  // The control that had the focus went with the deleted skill, so the focus has to land on its
  // neighbour for keyboard users to go on from there.
  await expect.element(button('Letters')).toHaveFocus()
})
