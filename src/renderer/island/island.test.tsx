import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../tests/soon.testing.ts'
import { sampleSession } from '../../shared/coding/session.testing.ts'
import { type OperationOutcome, operationId } from '../../shared/daily/operations.ts'
import type { SessionInfo } from '../../shared/ipc/account.ts'
import { OPERATIONS_IPC } from '../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../shared/ipc/loop.ts'
import type { PermissionCardPayload } from '../../shared/ipc/permissions.ts'
import { AT_WORK_NOTICE } from '../../shared/island/at-work-notice.ts'
import type { IslandMode } from '../../shared/island/sizes.ts'
import { type IslandState, RESET_STATE } from '../../shared/island/state.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { button, showIsland, shownMode } from './show-island.testing.tsx'
import { sampleTask } from './tasks/task.testing.ts'

const { island, permissions } = IPC_DOMAIN
/**
 * A locator looks the field up anew at each use, so this one constant serves all tests and views.
 */
const askField = page.getByRole('textbox', { name: 'Ask Jarn' })
const SCREEN_CARD: PermissionCardPayload = {
  missing: [{ id: 'screen', name: 'Screen Recording', why: '', action: 'settings' }],
  automation: false,
  reason: '',
  relaunch: false,
  relaunchFor: 'screen',
  pageJs: null,
}

// Fake timers that outlive their test would hold up the timers of the next one.
afterEach(() => vi.useRealTimers())

it('takes keys after a summons, sends the ask on Enter and ignores a blank one', async () => {
  const main = await showIsland({})
  main.emit(island, 'island:compose')
  await expect.element(askField).toHaveFocus()
  // The first Enter finds only two blanks and sends nothing, yet the blanks stay and are part of
  // the ask later. Enter with Shift does not send either; only the last Enter does.
  await userEvent.keyboard('  {Enter}hi{Shift>}{Enter}{/Shift} there{Enter}')
  expect(main.asks()).toEqual(['  hi there'])
  await expect.element(askField).toHaveValue('')
})

// The third value goes along with `island:leaving` and says whether the words are to be continued.
// If so, "hi" lands behind "and 3 more "; if not, it takes the place of the old words.
it.each([
  ['replaces', 'closed', false, 'hi'],
  ['continues', 'made room for another app', true, 'and 3 more hi'],
])('%s the words that were left in the field when the island has %s', async (_does, _why, keeps, ask) => {
  const main = await showIsland({})
  main.emit(island, 'island:compose')
  await expect.element(askField).toHaveFocus()
  await userEvent.keyboard('and 3 more ')
  main.emit(island, 'island:leaving', true, keeps)
  main.emit(island, 'island:leaving', false)
  // The island must be hidden before it is opened again, or the test would not go through a real
  // return.
  await soon(() => document.querySelector('[data-presence="hidden"]')).not.toBeNull()
  for (const event of ['island:opened', 'island:compose'] as const) main.emit(island, event)
  await new Promise(requestAnimationFrame)
  // A further summons must not select what has been typed since.
  await userEvent.keyboard('h')
  // Comes between the two letters on purpose. If this summons selected the text again, the "i"
  // would replace the "h" and the ask would lose its first letter.
  main.emit(island, 'island:compose')
  await new Promise(requestAnimationFrame)
  await userEvent.keyboard('i{Enter}')
  expect(main.asks()).toEqual([ask])
})

it('no longer tells that it is at work once the ask has its answer', async () => {
  const main = await showIsland({ active: true, thinking: true })
  main.emit(island, 'island:notice', AT_WORK_NOTICE)
  await expect.element(page.getByText(AT_WORK_NOTICE)).toBeVisible()
  main.emit(island, 'island:update', { active: false, thinking: false, answer: 'It is Lima.' })
  await expect.element(page.getByText('It is Lima.')).toBeVisible()
  await expect.element(page.getByText(AT_WORK_NOTICE)).not.toBeInTheDocument()
})

it.each<[string, boolean, IslandState]>([
  ['an answer', false, { answer: 'It is Lima.' }],
  ['a question', true, { question: 'Send it?', choices: ['Yes', 'No'] }],
])('below %s, scrolls a notice of 17 lines, also by keyboard: %s', async (_where, scrolls, state) => {
  // Sixteen repeated lines and the last one make the 17.
  await showIsland({ ...state, voiceNotice: `${'Rehearsal\n'.repeat(16)}Say "keep it"` })
  const notice = (await page.getByText(/keep it/).findElement()) as HTMLElement
  // Content taller than its box means that the notice scrolls. Below an answer it has the room to
  // show all lines.
  expect(notice.scrollHeight > notice.clientHeight).toBe(scrolls)
  // Focus lands only on an element that can take it, so the next check tells whether the keyboard
  // can reach the notice to scroll it.
  notice.focus()
  expect(document.activeElement === notice).toBe(scrolls)
})

it('goes on with the time of a notice when the island opens again', async () => {
  const main = await showIsland({})
  // Only the two timer functions are faked. Animation frames go on, which the view needs to appear
  // and disappear.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const clock = vi.spyOn(performance, 'now')
  onTestFinished(() => clock.mockRestore())
  let now = performance.now()
  // The clock and the timers have to advance together, as `pass` does it, or the time measured and
  // the timers fired would contradict each other.
  clock.mockImplementation(() => now)
  function pass(ms: number) {
    now += ms
    return vi.advanceTimersByTimeAsync(ms)
  }
  const isTold = () => document.body.textContent.includes('Rehearsal')
  main.emit(island, 'island:notice', 'Rehearsal '.repeat(20))
  await soon(isTold).toBe(true)
  // Uses up 12 of the 15 seconds before the island goes. About 3 seconds are then left, and the 60
  // seconds in hiding must not count.
  await pass(12_000)
  for (const leaving of [true, false]) main.emit(island, 'island:leaving', leaving, true)
  await soon(() => document.querySelector('[data-presence="hidden"]')).not.toBeNull()
  await pass(60_000)
  main.emit(island, 'island:opened')
  await soon(() => pass(100).then(() => document.querySelector('[data-presence="shown"]'))).not.toBeNull()
  expect(isTold()).toBe(true)
  // Taken once the island is shown again, as the steps of 100 ms until then belong to the opening.
  const openedAt = now
  await soon(() => pass(100).then(isTold)).toBe(false)
  // Its whole time is 15 seconds.
  expect(now - openedAt).toBeLessThan(9000)
})

it('shows the end of a timer in place of the answer that has set it, and of no other', async () => {
  const replaces = 'Timer set for 10 minutes.'
  const main = await showIsland({ answer: replaces })
  // The end of a timer comes as an answer and as a notice with the same words. `replaces` names
  // the one answer whose place it may take.
  const ring = (answer: string) =>
    main.update({ answer, answerVia: { answer, source: 'typed', replaces }, voiceNotice: answer })
  ring('Your 10 minute timer is done.')
  // Exactly one element: the line must not stand there both as the answer and as the notice.
  await soon(() => page.getByText('Your 10 minute timer is done.').elements().length).toBe(1)
  const ends = 'Your 20 minute timer is done.'
  // With another answer open, that answer stays and the timer's line is shown along with it. With
  // no answer the panel stays, again with the line on it.
  for (const [answer, shown] of [
    ['The build is ready.', 'answer'],
    ['', 'panel'],
  ] as const) {
    // Takes the line of the round before away, so that the check below cannot be met by what was
    // left on the screen.
    main.update({ answer, voiceNotice: '' })
    ring(ends)
    await expect.element(page.getByText(ends)).toBeVisible()
    await soon(shownMode).toBe(shown)
    if (answer) await expect.element(page.getByText(answer)).toBeVisible()
  }
})

it('opens one file dialog at a double click', async () => {
  const main = await showIsland({})
  // Stays open during both clicks, like a dialog that the user has not closed yet. Resolving it at
  // once could let the second click open another one.
  const { promise, resolve } = Promise.withResolvers<[]>()
  main.answer(island, 'jarn:island:attachFiles', () => promise)
  await button('Attach files').dblClick()
  resolve([])
  expect(main.calls(island, 'jarn:island:attachFiles')).toHaveLength(1)
})

it('puts an ask that was not taken back into the field, and drops it when the account changes', async () => {
  const main = await showIsland({})
  main.answer(island, 'jarn:island:submitAsk', () => ({ ok: false }))
  await askField.fill('sum this')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Jarn could not take that ask. Try again.')).toBeVisible()
  await expect.element(askField).toHaveValue('sum this')
  main.emit(IPC_DOMAIN.auth, 'jarn:authChanged', true, 'ada')
  // Gives the event time to take effect. The field already has the expected words, so a check
  // right away would pass even if they were about to be dropped.
  await new Promise((resolve) => setTimeout(resolve))
  await expect.element(askField).toHaveValue('sum this')
  // Another account than before, and the words of the first user must not be left for the second.
  main.emit(IPC_DOMAIN.auth, 'jarn:authChanged', true, 'bob')
  await expect.element(askField).toHaveValue('')
})

it('keeps an ask that is typed right after the sign-in', async () => {
  const main = await showIsland({}, { signedIn: false })
  // The session is answered only after the ask has been typed. The late reply names the user that
  // the sign-in has already told, so it is no change of account and must leave the field alone.
  const session = Promise.withResolvers<SessionInfo & { lifecycle: 'signed-in' }>()
  main.answer(IPC_DOMAIN.auth, 'jarn:auth:session', () => session.promise)
  main.emit(IPC_DOMAIN.auth, 'jarn:authChanged', true, 'ada')
  await askField.fill('sum this')
  session.resolve({ email: null, userId: 'ada', expiresAt: '', lifecycle: 'signed-in' })
  // The field would be emptied a moment after the reply.
  await new Promise((resolve) => setTimeout(resolve, 200))
  await expect.element(askField).toHaveValue('sum this')
})

// An update can replace the field in which the user is typing. The words so far have to move to
// the new field along with the keyboard, also when nothing has been typed yet.
it.each([
  ['is taken away', '', 'and now'],
  ['grows', 'Typed it. `more`', 'and now'],
  ['grows before the first letter', 'Typed it. `more`', ''],
])('loses no key of a follow-up when the answer %s', async (_name, answer, typed) => {
  const main = await showIsland({ answer: 'Typed `it`.' })
  await page.getByRole('textbox', { name: 'Ask a follow-up' }).click()
  const field = document.activeElement!
  if (typed) await userEvent.keyboard(typed)
  // The next key may follow right after the field has gone.
  const focusedNext = new Promise<Element | null>((resolve) => {
    const observer = new MutationObserver(() => {
      // Waits for the moment at which the old field stops taking keys: it has left the document or
      // stands in an inert part.
      if (field.isConnected && !field.closest('[inert]')) return
      observer.disconnect()
      resolve(document.activeElement)
    })
    // Set up before the update, so that the change cannot be missed. Attributes are watched for
    // `inert`, and the child list for the removal.
    observer.observe(document.body, { attributes: true, childList: true, subtree: true })
  })
  main.update({ answer })
  // At that very moment another field must already have the focus. A frame later would be too
  // late, since a key pressed in between would be lost.
  expect((await focusedNext)?.matches('input, textarea')).toBe(true)
  expect(await focusedNext).not.toBe(field)
  await userEvent.keyboard(' save{Enter}')
  expect(main.asks()).toEqual([`${typed} save`])
})

it('puts the keyboard into the field of a new question when the window gets it before the next frame', async () => {
  const main = await showIsland({ answer: 'Typed `it`.' })
  await page.getByRole('textbox', { name: 'Ask a follow-up' }).click()
  // Plays a window without the keyboard while the views change, which is when the island may put
  // off moving the focus.
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  const switched = new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      // The old view is marked as leaving, so the new one is in place but no frame needs to have
      // passed.
      if (!document.querySelector('.notch-view-exit')) return
      observer.disconnect()
      resolve()
    })
    observer.observe(document.body, { attributes: true, childList: true, subtree: true })
  })
  main.update({ question: 'Which one?' })
  await switched
  hasFocus.mockRestore()
  // The window gets the keyboard before the next frame, and after that one frame the cursor must
  // be in the new question's field.
  window.dispatchEvent(new Event('focus'))
  await new Promise(requestAnimationFrame)
  expect(document.activeElement?.ariaLabel).toBe('Your answer')
})

it('marks the entry pose and the unrevealed state for the main process', async () => {
  const main = await showIsland({})
  main.emit(island, 'island:leaving', true, false)
  main.emit(island, 'island:leaving', false)
  await soon(() => document.querySelector('.notch-root--unrevealed')).not.toBeNull()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  main.emit(island, 'island:opened')
  // The entry pose passes quickly, so it is looked for at each frame; checks with longer pauses
  // could miss it.
  while (!document.querySelector('.notch--enter')) await new Promise(requestAnimationFrame)
  await soon(() => document.querySelector('.notch--enter, .notch-root--unrevealed')).toBeNull()
})

it('reports a taller window when the answer grows, and drops the leaving view', async () => {
  const main = await showIsland({ active: true })
  // The arguments of the latest report: the mode, the height that the view needs, and a further
  // size.
  const reported = () => main.calls(island, 'jarn:island:setMode').at(-1)!
  main.update({ active: false, answer: 'A `short` one.' })
  await soon(() => reported().slice(0, 3)).toEqual(['answer', expect.any(Number), 360])
  const short = reported()[1]!
  main.update({ answerSections: [{ text: 'More.\n\nAnd more.' }] })
  // The added section has to raise the height by more than 40, so that a small shift in layout
  // does not pass as growth.
  await soon(() => reported()[1]).toBeGreaterThan(short + 40)
  // While views change, the old and the new one stand in the document together. The old one must
  // be gone at the end.
  await soon(() => document.querySelectorAll('.notch-view').length).toBe(1)
})

// Names what Escape sends to the main process for each thing that can be in front. A peek over a
// voice line ends the peek alone.
it.each<[string, IslandState, string[]]>([
  ['the panel', {}, ['dismiss']],
  ['the working strip', { active: true }, ['cancelTask']],
  ['a question', { question: 'Send it?', choices: ['Yes', 'No'] }, ['dismiss', 'cancelTask']],
  ['a question before a permission', { question: 'Send it?', permission: SCREEN_CARD }, ['cancelTask']],
  ['a peek', { sessionPeek: 'shop finished.', realtime: { status: 'live', ambient: true } }, ['endPeek']],
  ['a voice line', { realtime: { status: 'live' } }, ['endRealtime']],
  ['a spoken answer', { answer: 'Noon.', answerVia: { answer: 'Noon.', source: 'voice' } }, ['cancelTask']],
])('closes %s on Escape', async (_name, state, expected) => {
  const main = await showIsland(state)
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  // The filter follows the order of the list above, so a result of two names says that both were
  // called, not which came first.
  const ops = ['dismiss', 'cancelTask', 'endPeek', 'endRealtime'] as const
  await soon(() => ops.filter((op) => main.calls(island, `jarn:island:${op}`).length > 0)).toEqual(expected)
})

// Each case holds what lies behind the answer, the mode that follows, and the calls of
// `cancelTask`, each as its list of arguments. `closes` is true only with nothing behind; for a
// next step, a paused task or a voice line no cancel is sent at all.
it.each<[string, IslandState, IslandMode, unknown[]]>([
  ['nothing', {}, 'answer', [[{ userInitiated: true, closes: true }]]],
  ['a permission', { permission: SCREEN_CARD }, 'answer', [[{ userInitiated: true, closes: false }]]],
  ['a next step', { nextAction: { label: 'Next', ask: 'Next' } }, 'panel', []],
  ['a paused task', { paused: { text: 'Sign in first' } }, 'panel', []],
  ['an open voice line', { realtime: { status: 'live' } }, 'realtime', []],
])('closes an answer on Escape, with %s behind it', async (_name, state, mode, cancelled) => {
  const main = await showIsland({ answer: 'Noon. `date`', ...state })
  await soon(shownMode).toBe('answer')
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await soon(shownMode).toBe(mode)
  expect(main.calls(island, 'jarn:island:cancelTask')).toEqual(cancelled)
  expect(main.calls(island, 'jarn:island:endRealtime')).toEqual([])
})

it('leaves with the answer that it shows, also when the cancelled task clears it', async () => {
  const main = await showIsland({ answer: 'Noon. `date`' })
  main.emit(island, 'island:leaving', true, false)
  // Clears the answer while the island is on its way out. The view must not switch to the panel
  // before the eyes of the user, so it changes only after the leaving has ended.
  main.update({ answer: '', active: false })
  await new Promise(requestAnimationFrame)
  expect(shownMode()).toBe('answer')
  main.emit(island, 'island:leaving', false)
  await soon(shownMode).toBe('panel')
})

// The last value is the title of the opened task, undefined when just the list is shown. The first
// line names no task that is in the list.
it.each([
  ['the list of tasks', 'The build of shop failed.', undefined],
  ['the newest task that has this line', 'shop finished. Its changes wait for “Apply”.', 'Second'],
])('opens %s at a click on the line “%s”, and takes the next ask', async (_what, sessionPeek, title) => {
  const main = await showIsland({ sessionPeek })
  // Both tasks have ended with changes, so the line about waiting changes fits either, and the
  // time has to decide between them.
  const task = { status: 'completed', workspaceChanges: true, summary: '' } as const
  main.emit(IPC_DOMAIN.background, 'jarn:backgroundTasks:update', [
    sampleTask({ ...task, id: '1', title: 'First', goal: 'First', updatedAt: '2026-03-02T11:58:00.000Z' }),
    sampleTask({ ...task, id: '2', title: 'Second', goal: 'Second' }),
  ])
  await button(sessionPeek).click()
  await expect.element(page.getByRole('tab', { name: 'Tasks', selected: true })).toBeVisible()
  await soon(() => document.querySelector('article h2')?.textContent).toBe(title)
  // The island asks the main process for the keyboard, so that the next ask can be typed without
  // another click.
  expect(main.calls(island, 'jarn:island:nudgeFocus')).toContainEqual([true])
  await expect.element(askField).toHaveFocus()
})

it.each<[string, boolean, IslandState]>([
  ['below an answer', true, { answer: 'Noon. `date`' }],
  ['in a strip without a field', false, { active: true }],
])(
  'leaves the cursor where it is at a press on a notice %s, and takes the keyboard: %s',
  async (_where, taken, state) => {
    const main = await showIsland({ ...state, voiceNotice: 'shop finished.' })
    // The strip of a running task has no field, and then the focus stays where it was.
    document.querySelector<HTMLElement>('.notch-view textarea')?.focus()
    const focused = document.activeElement
    // The window counts as without the keyboard, which gives the press a reason to ask for it. It
    // is asked for only where there is a field to type in.
    vi.spyOn(document, 'hasFocus').mockReturnValue(false)
    onTestFinished(() => void vi.restoreAllMocks())
    await page.getByText('shop finished.').click()
    expect(document.activeElement).toBe(focused)
    expect(main.calls(island, 'jarn:island:nudgeFocus')).toEqual(taken ? [[true]] : [])
  },
)

it('shows nothing of the last ask or answer after a reset', async () => {
  // Each leftover that could come back has "Old" in its words, so one pattern finds them all. The
  // check is made twice, since a step would show during the work and a chip with the answer.
  const main = await showIsland({
    answer: 'First.',
    answerChips: ['Old chip'],
    intent: 'Old step',
    review: true,
  })
  main.update(RESET_STATE)
  await soon(shownMode).toBe('panel')
  main.update({ active: true, task: 'New ask' })
  await soon(shownMode).toBe('working')
  await soon(() => document.body.textContent).not.toMatch(/Old/)
  main.update({ active: false, answer: 'Second.' })
  await expect.element(page.getByText('Second.')).toBeVisible()
  expect(document.body.textContent).not.toMatch(/Old/)
})

it('closes a plain reply by itself, but not under the pointer, and then shows the permission that waited', async () => {
  const main = await showIsland({ answer: 'Noon. `date`', permission: SCREEN_CARD })
  await page.getByText(/Noon/).hover()
  await soon(() => main.calls(island, 'jarn:island:pointerOver').at(-1)).toEqual([true])
  // Faked only now, as the hover and its report to the main process needed real time. Two minutes
  // are then more than a plain reply is given.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  main.update({ answer: 'One.' })
  await expect.element(page.getByText('One.')).toBeVisible()
  await vi.advanceTimersByTimeAsync(120_000)
  await new Promise(requestAnimationFrame)
  expect(shownMode()).toBe('answer')

  // The pointer jumps away, of which only the main process knows.
  main.emit(island, 'island:cursor', null)
  await soon(() => vi.advanceTimersByTimeAsync(120_000).then(shownMode)).toBe('permission')
  // The reply has gone, but the permission behind it is still to be seen, so the main process must
  // not be told to dismiss the island.
  expect(main.calls(island, 'jarn:island:dismiss')).toEqual([])
})

it('offers a reply that closed by itself again, until the next ask', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const task = 'What is the capital of Peru and how many people live there?'
  const main = await showIsland({ answer: 'Lima.', task })
  await soon(() => {
    // The pointer may still be where an earlier test left it.
    main.emit(island, 'island:cursor', null)
    return vi.advanceTimersByTimeAsync(120_000).then(() => main.calls(island, 'jarn:island:dismiss').length)
  }).toBe(1)
  main.update(RESET_STATE)
  // The offer shortens the ask to its first words and an ellipsis.
  const again = page.getByRole('button', { name: /^Last answer\s*What is the capital of Peru and how…$/ })
  await again.click()
  await expect.element(page.getByText('Lima.')).toBeVisible()

  // The next reset takes the offer away, even though the answer has been opened from it in
  // between.
  main.update(RESET_STATE)
  await soon(shownMode).toBe('panel')
  expect(again.query()).toBeNull()
})

it('shows which agent calls instead of an answer that was left open, but not over one that is read', async () => {
  const sessions = [
    sampleSession({ state: 'awaiting_input', question: { text: 'Keep the map?', options: [] } }),
    sampleSession({ sessionId: 'finished', state: 'done', doneSummary: 'The menu is there.' }),
  ]
  const main = await showIsland({ answer: 'Lima. `ls`', task: 'What is the capital of Peru?' })
  main.emit(IPC_DOMAIN.background, 'jarn:agentSessions', sessions)
  // Tells the island which session wants the user; the sessions themselves came with the event
  // before.
  const call = () => main.emit(island, 'island:attention', [sessions[0]!.sessionId])
  // The answer has just been opened and may still be read, so the call must not cover it.
  call()
  await new Promise(requestAnimationFrame)
  expect(shownMode()).toBe('answer')

  main.emit(island, 'island:leaving', true, false)
  await soon(() => document.querySelector('[data-presence="shown"]')).toBeNull()
  // Now the answer is one that was left open. The question takes its place, and the answer is
  // still on offer as the last one.
  main.emit(island, 'island:opened')
  call()
  await expect.element(page.getByText(/Keep the map/)).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^Last answer/ })).toBeVisible()

  // A session that has merely finished does not push away one that waits for a reply.
  main.emit(island, 'island:attention', ['finished'])
  await new Promise(requestAnimationFrame)
  await expect.element(page.getByText(/Keep the map/)).toBeVisible()
})

it('takes a word on the running task after a summons, until Escape', async () => {
  const main = await showIsland({ active: true, intent: 'Click File, then Export' })
  // A running task shows a strip without a field until the user summons one.
  expect(askField.query()).toBeNull()
  main.emit(island, 'island:compose')
  await expect.element(askField).toHaveFocus()
  await userEvent.keyboard('which menu?{Enter}')
  expect(main.asks()).toEqual(['which menu?'])
  // This Escape closes only the field. The task has to go on, so no cancel may reach the main
  // process.
  await userEvent.keyboard('{Escape}')
  await soon(() => askField.query()).toBeNull()
  expect(shownMode()).toBe('working')
  expect(main.calls(island, 'jarn:island:cancelTask')).toEqual([])
})

it('says on the resting panel what the last task did, also after a reset', async () => {
  const main = await showIsland({ taskReceipt: { askId: 'a', text: 'Opened Notes.', ok: true } })
  // The details of the ask are gone in the main process, so opening the line has to say that
  // instead of staying empty.
  main.answer(IPC_DOMAIN.loop, LOOP_IPC.receipt, () => null)
  // The line outlives the reset and goes only when the receipt itself is set to null below.
  main.update(RESET_STATE)
  await button('Last task Opened Notes.').click()
  await expect.element(page.getByText('Nothing is recorded of this ask any more.')).toBeVisible()
  main.update({ taskReceipt: null })
  await soon(() => page.getByText('Opened Notes.').query()).toBeNull()
})

it('tells on the resting panel how the background task of the last ask stands, and opens it', async () => {
  const receipt = { askId: 'a', text: 'Fixing the tests in the background.', ok: true }
  const result = { answer: 'The tests pass.', answerTitle: 'Fix the tests', backgroundResult: { id: 'task' } }
  const main = await showIsland({ taskReceipt: receipt })
  // The shared `askId` ties the task to the receipt of the last ask.
  const list = (fields: Partial<BackgroundTask>) =>
    main.emit(IPC_DOMAIN.background, 'jarn:backgroundTasks:update', [sampleTask({ askId: 'a', ...fields })])
  list({})
  await expect.element(button('Last task Fixing the tests in the background.')).toBeVisible()
  const ended = { status: 'completed', workspaceChanges: true } as const
  list(ended)
  // The task's own card was closed for another app.
  main.update(result)
  // With `true` the summons opens the panel in place of the answer.
  main.emit(island, 'island:compose', true)
  // The id is made from the same task, so this outcome is one more report of what the receipt, the
  // task and the answer already tell.
  const outcome = {
    id: 'o',
    operationId: operationId('background', 'task'),
    title: 'Fix the failing test',
    state: 'away',
  } as OperationOutcome
  main.emit(IPC_DOMAIN.background, OPERATIONS_IPC.update, {
    operations: [],
    outcomes: [outcome],
    available: 0,
    delivered: 0,
  })
  await expect.element(button('Ready for review Fix the failing test')).toBeVisible()
  // Four sources know of the same task, and the panel must show it once, as ready for review.
  await soon(() => document.body.textContent).not.toMatch(/Last task|Last answer|While you were away/)
  await button('Ready for review Fix the failing test').click()
  await expect.element(page.getByRole('region', { name: 'Jarn task details' })).toBeVisible()
  // Once the task is dismissed the older receipt must not come back in its place.
  list({ ...ended, dismissedAt: '2026-03-02T12:00:00.000Z' })
  await soon(() => button('Ready for review Fix the failing test').query()).toBeNull()
  expect(document.body.textContent).not.toContain('Last task')
})

it('keeps a plain reply that the user has summoned until they turn to another app', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const main = await showIsland({ answer: 'Noon.' })
  const dismissals = () => main.calls(island, 'jarn:island:dismiss').length
  main.emit(island, 'island:compose')
  // The summons has put the cursor into the field, which marks the reply as wanted. Two minutes
  // then pass without closing it.
  await soon(() => document.activeElement).toBe(page.getByRole('textbox').element())
  await vi.advanceTimersByTimeAsync(120_000)
  expect(dismissals()).toBe(0)

  await soon(() => {
    // The pointer may still be where an earlier test left it.
    main.emit(island, 'island:cursor', null)
    // The blur stands for the turn to another app, after which the reply has its usual time again.
    window.dispatchEvent(new Event('blur'))
    return vi.advanceTimersByTimeAsync(120_000).then(dismissals)
  }).toBe(1)
})

it('closes a plain reply that has got the keyboard by itself, unless the user has pressed a key since', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const main = await showIsland({ answer: 'Noon.' })
  async function dismissals() {
    // The pointer may still be where an earlier test left it.
    main.emit(island, 'island:cursor', null)
    await new Promise(requestAnimationFrame)
    // Two minutes per round, more than the time of a plain reply. A call that comes back with 0
    // therefore means that the reply is being kept.
    await vi.advanceTimersByTimeAsync(120_000)
    return main.calls(island, 'jarn:island:dismiss').length
  }
  // The key shows that the user is there, so the reply stays although its time is over.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }))
  expect(await dismissals()).toBe(0)
  // The window loses the keyboard and gets it back without a key. The earlier press no longer
  // counts, and the reply closes by itself.
  window.dispatchEvent(new Event('blur'))
  window.dispatchEvent(new Event('focus'))
  await soon(dismissals).toBe(1)
})

it('opens the panel in place of an old answer from the menu bar, and offers the answer there', async () => {
  const main = await showIsland({
    answer: 'Noon.',
    answerSections: [{ text: 'In Lima.' }],
    permission: SCREEN_CARD,
  })
  main.emit(island, 'island:compose')
  // A permission's card has no field to ask in, so the answer stays before it.
  main.emit(island, 'island:compose', true)
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  expect(shownMode()).toBe('answer')
  main.update({ permission: null })
  main.emit(island, 'island:compose', true)
  await expect.element(page.getByRole('tab', { name: 'Connections' })).toBeVisible()
  await expect.element(askField).toHaveFocus()
  await page.getByRole('button', { name: /Last answer/ }).click()
  await expect.element(page.getByText('In Lima.')).toBeVisible()
})

it('rechecks once at a time, and offers a restart only when the permission is still missing', async () => {
  const main = await showIsland({ permission: { ...SCREEN_CARD, relaunch: true } })
  // Holds the first check open, so that the second click meets it under way.
  const check = Promise.withResolvers<never>()
  main.answer(permissions, 'jarn:permissions:recheck', () => check.promise)
  await button('Recheck').dblClick()
  // The card allows a restart from the start, yet it is not offered while the check could still
  // find the permission granted.
  await expect.element(button('Restart Jarn')).not.toBeInTheDocument()
  check.resolve({ screenRecording: 'denied' } as never)
  await expect.element(page.getByText(/still reports Screen Recording unavailable/)).toBeVisible()
  await expect.element(button('Restart Jarn')).toBeVisible()
  expect(main.calls(permissions, 'jarn:permissions:recheck')).toHaveLength(1)
})

it.each([
  ['ok', 'Hold fn + control to talk'],
  ['starting', 'Getting push-to-talk ready…'],
  ['not-trusted', 'Push-to-talk is off. Jarn needs Accessibility'],
] as const)('explains the keys in the tooltip of the talk button when they are "%s"', async (reason, tip) => {
  const main = await showIsland({})
  main.emit(IPC_DOMAIN.ptt, 'ptt:health', { alive: reason === 'ok', reason })
  // Follows the button's description to the tooltip, and looks it up again at each try because the
  // id may change with the view.
  const tooltip = () => button('Click to talk').element().getAttribute('aria-describedby')!
  await soon(() => document.getElementById(tooltip())?.textContent).toBe(tip)
})

it('names the pages while the island has the pointer or the keyboard, and moves between them by arrow', async () => {
  const main = await showIsland({})
  const tabs = page.getByRole('tab')
  // Takes away both reasons to name the pages: the pointer, and the keyboard. Repeated within
  // `soon`, since a pointer left over from an earlier test may be noticed late.
  const leave = () => {
    main.emit(island, 'island:cursor', null)
    window.dispatchEvent(new Event('blur'))
  }
  await soon(() => {
    leave()
    return tabs.elements().length
  }).toBe(0)
  await askField.hover()
  await soon(() => tabs.elements().length).toBe(8)
  await soon(() => {
    leave()
    return tabs.elements().length
  }).toBe(0)

  main.emit(island, 'island:compose')
  await expect.element(page.getByRole('tab', { name: 'Connections' })).toBeVisible()
  const first = tabs.elements()[0] as HTMLElement
  first.focus()
  // Arrows to the side and down both move within the same row of tabs.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}')
  expect(document.activeElement?.textContent).toBe('Connections')
})

it('moves nothing under the pointer when a line above the tabs goes by itself', async () => {
  const taskReceipt = { askId: 'a', text: 'Opened Notes.', ok: true }
  const paused = { text: 'Sign in first' }
  const main = await showIsland({ taskReceipt, paused })
  const today = page.getByRole('tab', { name: 'Today' })
  // Measured from the top of the window, so a smaller number is higher up.
  const top = () => today.element().getBoundingClientRect().top
  const heightOfOther = () => page.getByTitle(paused.text).element().getBoundingClientRect().height
  await page.getByText('Opened Notes.').hover()
  await expect.element(today).toBeVisible()
  const below = top()
  // With the pointer on the line itself, the tabs may move up to fill the gap. This gives the two
  // positions, with the line and without it, that are compared below.
  main.update({ taskReceipt: null })
  await soon(top).toBeLessThan(below)
  const above = top()
  main.update({ taskReceipt })
  await soon(top).toBe(below)

  const height = heightOfOther()
  await today.hover()
  // Now the pointer rests on a tab. The line goes, but its space must stay empty, or the click
  // would hit something else.
  main.update({ taskReceipt: null })
  await soon(() => page.getByText('Opened Notes.').query()).toBeNull()
  expect(top()).toBe(below)
  // The freed space must not be filled by stretching the other line either.
  expect(heightOfOther()).toBe(height)
  await today.click()
  await page.getByRole('tab', { name: 'Profile' }).hover()
  expect(top()).toBe(below)
  // Once the pointer has left, nobody can misclick and the gap closes.
  main.emit(island, 'island:cursor', null)
  await soon(top).toBe(above)
})
