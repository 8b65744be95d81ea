/*
 * Drives the whole island in a real browser, with the main process replaced by answers and pushed
 * lists. The tests open a task's page, push changed versions of the task and check what the page
 * shows and which actions it sends back. An answer has to be registered before the click that
 * needs it, and what the page draws later is awaited by polling.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { button, showIsland } from '../show-island.testing.tsx'
import { sampleStep, sampleTask } from './task.testing.ts'

const { background } = IPC_DOMAIN

/** Opens the page of the first task. `update` pushes it with other fields. */
async function openTask(fields: Partial<BackgroundTask>, reply = (): object => ({})) {
  const task = sampleTask(fields)
  // Drops the task's id, so recorded calls read as [action, input]. Tests swap the reply through
  // this mock.
  const control = vi.fn((_action: string, _input: unknown) => reply())
  const main = await showIsland({})
  main.answer(background, 'jarn:backgroundTasks:control', (_id, action, input) => control(action, input))
  // Changes apply to the task as it was opened and don't add up: a field from one push is gone in
  // the next unless it is given again.
  const update = (changes: Partial<BackgroundTask>) =>
    main.emit(background, 'jarn:backgroundTasks:update', [{ ...task, ...changes }])
  update({})
  main.emit(IPC_DOMAIN.island, 'island:expand')
  await page.getByRole('tab', { name: 'Tasks' }).click()
  await page
    .getByRole('button', { name: /^Jarn|Fix the failing test/ })
    .first()
    .click()
  return { main, control, update }
}

it('shows the text of a task as text, whatever it holds', async () => {
  const text = '<img src="x" onerror="window.hacked = true"> [click](javascript:alert(1)) **bold**'
  const { update } = await openTask({ activity: text, steps: [sampleStep(text, 'other')] })
  // A running task shows its activity literally, so the tag is found as plain characters.
  await soon(() => document.querySelector('article')?.textContent).toContain('<img src="x"')
  update({ status: 'completed', outcome: 'proposed', summary: text })
  // The summary of a finished task is formatted, which the bold word proves. The checks below it
  // therefore cover the formatted text too, where an image or a link could have come from the same
  // string.
  await soon(() => document.querySelector('article strong')?.textContent).toBe('bold')
  expect(document.querySelector('article :is(img, a)')).toBeNull()
  expect(window).not.toHaveProperty('hacked')
})

it('answers a question, and empties the field only once the answer was taken', async () => {
  const { control } = await openTask({ status: 'waiting_for_input', question: 'Which database?' })
  // Fails the first send alone; the second one gets the default reply of `openTask`.
  control.mockImplementationOnce(() => {
    throw new Error('The task is still pausing. Try again in a moment.')
  })
  await page.getByRole('textbox', { name: 'Answer' }).fill('The new one')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('The task is still pausing. Try again in a moment.')).toBeVisible()
  // The refused answer must still be there, so that Enter can send it again without retyping.
  await expect.element(page.getByRole('textbox', { name: 'Answer' })).toHaveValue('The new one')
  await userEvent.keyboard('{Enter}')
  await soon(() => control.mock.calls).toHaveLength(2)
  expect(control.mock.calls[1]).toEqual(['message', { text: 'The new one' }])
  await soon(() => page.getByRole('textbox', { name: 'Answer' }).element()).toHaveProperty('value', '')
})

it('proposes a new spending limit from what the task has used, and keeps it while the user scrolls', async () => {
  const { control, update } = await openTask({ status: 'running', budget: { maxCostUsd: 5 } })
  // The sample task has no usage, and spreading undefined adds nothing, so the object holds
  // `costUsd` alone.
  const usage = (costUsd: number) => ({ usage: { ...sampleTask().usage!, costUsd } })
  const paused = { status: 'paused', budget: { maxCostUsd: 5 }, budgetStop: { kind: 'paused' } } as const
  update({ status: 'running', ...usage(1) })
  // The task stops at 5.20 dollars under a limit of 5, and the field proposes 10.
  update({ ...paused, ...usage(5.2) })
  const field = page.getByRole('spinbutton', { name: 'New limit in dollars' })
  await expect.element(field).toHaveValue(10)

  await field.fill('12')
  // A browser can change a focused number field when the wheel turns over it. The field has to
  // give up the focus and keep the 12 that was typed.
  await userEvent.wheel(field, { direction: 'up', times: 3 })
  await expect.element(field).toHaveValue(12)
  await expect.element(field).not.toHaveFocus()
  await button('Continue').click()
  expect(control).toHaveBeenCalledWith('resume', { budget: { maxCostUsd: 12 } })

  // Running again removes the field, so the next pause has to make a new proposal instead of
  // showing the 12 from before.
  update({ status: 'running' })
  await expect.element(field).not.toBeInTheDocument()
  update({ ...paused, budget: { maxCostUsd: 12 }, ...usage(12.1) })
  await expect.element(field).toHaveValue(24)
})

const CHANGES = { text: 'diff --git a/a.ts b/a.ts\n@@ -1 +1 @@\n-one\n+two\n' }
const WAITING = { status: 'completed', workspaceChanges: true, summary: 'Mended.' } as const
const shownChange = () => document.querySelector('[data-kind="added"]')?.textContent

it('begins with the changes that wait, and offers to apply them once they are there', async () => {
  // Held open by hand, so that the state before the changes arrive can be checked.
  const review = Promise.withResolvers<object>()
  const { control, update } = await openTask(WAITING, () => review.promise)
  await expect.element(button('Apply changes')).toBeDisabled()
  review.resolve(CHANGES)
  await soon(shownChange).toContain('two')
  // The second click of a double click on what was there before.
  const second = new MouseEvent('click', { detail: 2, bubbles: true, cancelable: true })
  // A `detail` of 2 marks the second click of a double click. It must not apply changes that
  // appeared under the pointer between the two clicks.
  button('Apply changes').element().dispatchEvent(second)
  control.mockImplementationOnce(() => {
    // Has the form in which Electron wraps an error of the main process; the page is expected to
    // show just the message at its end.
    throw new Error("Error invoking remote method 'jarn:domain:background': Error: The disk is full.")
  })
  await button('Apply changes').click()
  await expect.element(page.getByText('The disk is full.', { exact: true })).toBeVisible()
  await button('Apply changes').click()
  // The two applies are the failed click and its repetition. Had the double click counted, there
  // would be a third.
  await soon(() => control.mock.calls.map(([action]) => action)).toEqual(['review', 'apply', 'apply'])
  update({ outcome: 'applied', applied: true })
  await expect.element(button('Undo the changes')).toBeVisible()
})

it('keeps in view why nothing was applied and what is left to do, and no longer offers changes that the project has', async () => {
  const refusal = 'Not applied: your project has these changes already.'
  // Eighty paragraphs make the page longer than its view, so a message could easily end up
  // scrolled out of sight.
  const { control, update } = await openTask(
    { ...WAITING, summary: 'A long report.\n\n'.repeat(80) },
    () => CHANGES,
  )
  control.mockImplementation(() => {
    // The list that withdraws the changes arrives before the error does, so the refusal has to
    // outlive the redraw that removes the button.
    update({ workspaceChanges: false })
    throw new Error(refusal)
  })
  await button('Apply changes').click()
  await expect.element(page.getByText(refusal)).toBeInViewport({ ratio: 1 })
  const { x, y } = page.getByText(refusal).element().getBoundingClientRect()
  // Being in the viewport doesn't rule out that something lies on top, so the element at that
  // point has to be the message itself.
  expect(document.elementFromPoint(x + 5, y + 5)?.textContent).toBe(refusal)
  await soon(() => button('Apply changes').query()).toBeNull()
  const applyNote = 'Its packages have changed: run `npm install` in shop.'
  update({ applied: true, applyNote })
  await expect.element(page.getByText(applyNote)).toBeInViewport({ ratio: 1 })
})

it.each<[string, Partial<BackgroundTask>, Partial<BackgroundTask>[]]>([
  ['could not be read', WAITING, []],
  ['came while the page was open', { status: 'running' }, [WAITING]],
  ['may have grown since they were read', WAITING, [{ status: 'running' }, WAITING]],
])('asks for a review of changes that %s', async (name, first, changes) => {
  const { control, update } = await openTask(first, () => {
    // The first case stays in this failed state: it pushes no changes, and the button has to offer
    // another try.
    if (name === 'could not be read') throw new Error('The project is gone.')
    return CHANGES
  })
  // Just the third case pushes two changes. Its first review must have been shown before the task
  // runs again, or there would be nothing to become outdated.
  if (changes.length > 1) await soon(shownChange).toContain('two')
  for (const change of changes) {
    update(change)
    // Waits for the button that belongs to the pushed state, so that two pushes can't merge into
    // one redraw.
    await expect.element(button(change === WAITING ? 'Review changes' : 'Pause task')).toBeEnabled()
  }
  await expect.element(button('Review changes')).toBeEnabled()
  // The page reads changes by itself if they wait when it opens. Changes that come or return later
  // send no request until the user clicks.
  expect(control.mock.calls.length).toBe(first === WAITING ? 1 : 0)
  control.mockImplementation(() => CHANGES)
  await button('Review changes').click()
  await expect.element(button('Apply changes')).toBeEnabled()
})

it('passes a click on the picture on in the size of the page', async () => {
  const { control } = await openTask({
    resources: [{ id: 'tab', kind: 'browser', title: 'Cart', status: 'running' }],
  })
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  // The page measures 1000 by 1000, whatever size the picture has on the screen. A click at half
  // the width and a quarter of the height must arrive near x 500 and y 250, which the last line
  // checks in steps of 10 as 50 and 25.
  control.mockReturnValue({ image: pixel, width: 1000, height: 1000 })
  await button('Show').click()
  const picture = page.getByRole('img', { name: "The task's page" })
  // The position of the click is computed from the size, so the picture has to be laid out first.
  await soon(() => picture.element().getBoundingClientRect().width).toBeGreaterThan(100)
  const { width, height } = picture.element().getBoundingClientRect()
  await picture.click({ position: { x: width / 2, y: height / 4 } })
  await soon(() => control.mock.calls.at(-1)?.[0]).toBe('browser-input')
  const { x, y } = control.mock.calls.at(-1)![1] as { x: number; y: number }
  expect([Math.round(x / 10), Math.round(y / 10)]).toEqual([50, 25])
})

it('says why a stop or a load did not work', async () => {
  const { main, update } = await openTask({})
  // A refused stop is an answer of false and not an error, so the page needs words of its own for
  // it.
  main.answer(background, 'jarn:backgroundTasks:cancel', () => false)
  await button('Stop task').click()
  await expect.element(page.getByText('This task has already stopped.')).toBeVisible()
  // The new list holds a task with another id, so the open one is no longer in it.
  update({ id: 'another' })
  await expect.element(page.getByText('This task is no longer available.')).toBeVisible()
})

it('says where a task is that was cleared, and moves no other button for that', async () => {
  const long = { ...WAITING, summary: 'A long report.\n\n'.repeat(80) }
  const { main, update } = await openTask(long, () => CHANGES)
  // Pushes the dismissed task before it answers, so the button goes while its own request is still
  // under way.
  main.answer(background, 'jarn:backgroundTasks:dismiss', () => {
    update({ dismissedAt: '2026-03-02T12:00:00.000Z' })
    return true
  })
  await expect.element(button('Apply changes')).toBeEnabled()
  const placeOfApply = () => button('Apply changes').element().getBoundingClientRect().toJSON()
  const before = placeOfApply()
  await button('Clear').click()
  await expect.element(page.getByText('Cleared. It is still under “Jarn tasks”.')).toBeVisible()
  await soon(() => button('Clear').query()).toBeNull()
  // The whole rectangle is compared, so neither a shift nor a new size of the neighbour goes
  // unnoticed.
  expect(placeOfApply()).toEqual(before)
  await button('Back to live projects').click()
  await expect.element(page.getByText('1 finished')).toBeVisible()
})

it("shows what a coding agent's terminal prints, and types into it", async () => {
  const resources: BackgroundTask['resources'] = [
    { id: 'pty', kind: 'process', title: 'Claude Code · project terminal', status: 'running' },
  ]
  // The first piece ends in the control sequence that asks a terminal for its cursor position. A
  // terminal answers it as if typed, yet the exact list of inputs below has no room for such an
  // answer.
  const printed = ['Do you want to proceed? \x1b[6n\r\n', 'It ran.\r\n']
  const { control } = await openTask({ provider: 'claude', resources })
  control.mockImplementation((action, input) => {
    if (action !== 'process-read') return {}
    const { offset } = input as { offset: number }
    // The offset counts pieces here: 0 returns the first, 1 the second, and from 2 on the output
    // is empty.
    return { output: printed.slice(offset, offset + 1).join(''), offset: offset + 1, truncated: false }
  })
  const screen = () => document.querySelector('.xterm-rows')?.textContent?.replaceAll('\u00a0', ' ')
  await soon(screen).toContain('Do you want to proceed?')
  await page.getByRole('region', { name: 'Claude Code terminal' }).click()
  await userEvent.keyboard('1{Escape}')
  const typed = () =>
    control.mock.calls.filter(([action]) => action === 'process-input').map(([, input]) => input)
  await soon(typed).toEqual([
    { resourceId: 'pty', text: '1' },
    { resourceId: 'pty', text: '\x1b' },
  ])
  // The second piece shows that reading goes on from the returned offset.
  await soon(screen).toContain('It ran.')
})

it('opens the whole result of a finished task from the history', async () => {
  // The closing words come after 600 characters, so a shortened summary would fail the test.
  const task = sampleTask({
    status: 'completed',
    workspaceChanges: false,
    summary: `${'A long report. '.repeat(40)}The end.`,
  })
  const main = await showIsland({})
  main.emit(background, 'jarn:backgroundTasks:update', [task])
  main.emit(IPC_DOMAIN.island, 'island:expand')
  await page.getByRole('tab', { name: 'Tasks' }).click()
  await page.getByText('Jarn tasks').dblClick()
  await page.getByRole('button', { name: /Fix the failing test/ }).click()
  await soon(() => document.querySelector('article')?.textContent).toContain('The end.')
})

it('lists a task that has just ended with the time of its begin, and a minute later among the finished ones', async () => {
  // Fakes the timeouts but leaves `Date` real, so the clock has to be moved separately below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks())
  const main = await showIsland({})
  const list = (task: Partial<BackgroundTask>) =>
    main.emit(background, 'jarn:backgroundTasks:update', [sampleTask(task)])
  list({})
  main.emit(IPC_DOMAIN.island, 'island:expand')
  await page.getByRole('tab', { name: 'Tasks' }).click()
  list({ status: 'completed', workspaceChanges: false })
  const sheet = () => document.querySelector('[data-tour="live"]')!.closest('section')!.textContent
  await soon(sheet).toMatch(/Done.*Mar 2.*· shop/)
  // Right after its end the task still stands among the live ones, and the history has no heading
  // yet.
  expect(sheet()).not.toContain('Jarn tasks')
  // Keeps the real function before the spy replaces it; otherwise the replacement would call
  // itself without end.
  const { now } = Date
  // The clock and the timers both move 61 seconds, just past the minute. With the timers alone, a
  // redraw would still find the task fresh.
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 61_000)
  await vi.advanceTimersByTimeAsync(61_000)
  await soon(sheet).toMatch(/Jarn tasks1 finished/)
  expect(sheet()).not.toContain('· shop')
})
