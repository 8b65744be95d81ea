import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import type { ClipboardItem } from '../../../../shared/daily/clipboard.ts'
import type { HeadsUp } from '../../../../shared/daily/meetings.ts'
import { ROUTINE_PRESETS } from '../../../../shared/daily/routine-presets.ts'
import type { RoutinePresetView } from '../../../../shared/daily/routines.ts'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import { DAILY_IPC } from '../../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { JOBS_IPC } from '../../../../shared/ipc/jobs.ts'
import { button, showIsland } from '../../show-island.testing.tsx'

const { background, island } = IPC_DOMAIN
const routine = (name: string) => page.getByRole('switch', { name, exact: true })

// Storage outlives a single test in the same browser page, so what one test leaves there could
// change the next.
beforeEach(() => localStorage.clear())

async function openToday(jobs: ScheduledJob[] = []) {
  const main = await showIsland({})
  const [preset] = ROUTINE_PRESETS
  // The list answer returns this very object, and the caller gets it too. A test that changes its
  // fields changes what the next listing says.
  const view: RoutinePresetView = { preset: preset!, job: null, enabled: false, running: false }
  // The answers are in place before the tab is clicked, so the cards find them when they ask.
  main.answer(background, DAILY_IPC.routinesList, () => [view])
  main.answer(background, JOBS_IPC.list, () => jobs)
  main.answer(background, DAILY_IPC.prioritize, () => ({
    ok: true,
    generatedAt: 0,
    headline: '1 prioritized task ready.',
    items: [
      {
        id: 'a',
        title: 'Push the commits',
        bucket: 'work',
        urgency: 'today',
        blocking: false,
        quickWin: false,
        ask: 'Push storefront',
        source: 'plan-day',
        score: 1,
      },
    ],
  }))
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Today' }).click()
  return { ...main, view }
}

/**
 * A job past its trial and confirmed, on the first preset's trigger. Tests override just the
 * fields they are about.
 */
const jobOf = (fields: Partial<ScheduledJob>): ScheduledJob => ({
  id: 'j',
  name: 'Morning brief',
  ask: 'a',
  createdAt: '',
  updatedAt: '',
  runs: [],
  failures: 0,
  trigger: ROUTINE_PRESETS[0]!.trigger,
  paused: false,
  dryRunDone: true,
  confirmed: true,
  askFirst: false,
  ...fields,
})

test('hands the most urgent task to Jarn', async () => {
  const main = await openToday()
  await page.getByRole('button', { name: /Push the commits/ }).click()
  // What is sent is the item's `ask`, not the title on the button.
  await soon(main.asks).toEqual(['Push storefront'])
})

test('turns a routine on, keeps it after its trial, and changes its time', async () => {
  const { answer, calls, view } = await openToday()
  // Not yet confirmed, which is the state in which the page offers "Keep".
  const tried = jobOf({ confirmed: false })
  answer(background, DAILY_IPC.routineToggle, () => {
    // Changes `view` in place. A new object would not reach the list answer set up in `openToday`.
    Object.assign(view, { enabled: true, job: tried })
    return { ok: true, view }
  })
  answer(background, DAILY_IPC.jobStep, () => {
    // Confirmed by default in `jobOf`, so from here on the routine counts as kept.
    view.job = jobOf({ nextRun: new Date().toISOString() })
    return { ok: true, handled: true, line: 'Kept. "Morning brief" is live.' }
  })
  answer(background, DAILY_IPC.routineTime, () => ({ ok: true, view }))
  await routine('Morning brief').click()
  await expect.element(routine('Morning brief')).toBeChecked()
  await button('Keep').click()
  await expect.element(page.getByText('Kept. "Morning brief" is live.')).toBeVisible()
  // Each entry is the argument list of one call, and 'j' is the id that `jobOf` gives.
  expect(calls(background, DAILY_IPC.jobStep)).toEqual([['j', 'confirm']])

  await page.getByRole('button', { name: /^Time of Morning brief/ }).click()
  await page.getByRole('spinbutton', { name: /hour/i }).fill('7')
  // Just the hour is typed, so the ':30' has to come from the time the routine already had.
  // Looking at the last call leaves room for earlier ones while the field changes.
  await soon(() => calls(background, DAILY_IPC.routineTime).at(-1)).toEqual(['morning_brief', '07:30'])
})

test('trusts a job further when the user says so, and deletes it only after a yes', async () => {
  const main = await openToday([jobOf({ id: 'own', name: 'Watch the prices', ask: 'b' })])
  const menu = button('Actions for Watch the prices')
  const pick = async () => {
    await menu.click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
  }
  // The job leaves the list when the delete step is answered, not before, so a row that disappears
  // shows that the step went through.
  main.answer(background, DAILY_IPC.jobStep, () => {
    main.answer(background, JOBS_IPC.list, () => [])
    return { ok: true, handled: true, line: 'Deleted.' }
  })
  await button('Trust in Watch the prices: Asks first').click()
  await page.getByRole('menuitemradio', { name: 'Runs quietly' }).click()
  // The menu's "Runs quietly" is rung 4 in the call.
  await soon(() => main.calls(background, JOBS_IPC.setRung)).toEqual([[{ jobId: 'own', rung: 4 }]])
  await pick()
  await button('Cancel').click()
  // Cancelling must not send a step, so the single call checked at the end can come only from the
  // second round.
  expect(main.calls(background, DAILY_IPC.jobStep)).toEqual([])
  await pick()
  await button('Delete').click()
  await expect.element(menu).not.toBeInTheDocument()
  expect(main.calls(background, DAILY_IPC.jobStep)).toEqual([['own', 'delete']])
})

test('leaves a routine as it was, and says why, when it could not be turned on', async () => {
  const { answer } = await openToday()
  // The answer leaves `view` untouched, so the switch has to end up off again, and the text shown
  // is the error from the answer.
  answer(background, DAILY_IPC.routineToggle, () => ({ ok: false, error: 'You have 50 jobs.' }))
  await routine('Morning brief').click()
  await expect.element(page.getByText('You have 50 jobs.')).toBeVisible()
  await expect.element(routine('Morning brief')).not.toBeChecked()
})

/**
 * The start is worked out once, when the module loads, five minutes ahead of that moment.
 */
const meeting: HeadsUp = {
  key: 'k',
  title: 'Standup',
  line: 'Standup starts in 5 minutes.',
  startsAt: new Date(Date.now() + 5 * 60_000).toISOString(),
  joinUrl: 'https://acme.zoom.us/j/1',
}

test('no longer offers a meeting that is long under way', async () => {
  // Just the interval functions are faked. Timeouts and the clock stay real, so waiting for
  // elements still works.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  // Registered before anything can fail, so a failed expectation does not leave fake timers to the
  // tests after it.
  onTestFinished(() => void vi.useRealTimers())
  const main = await showIsland({})
  main.answer(background, DAILY_IPC.headsUpsList, () => [])
  main.emit(background, DAILY_IPC.headsUpEvent, [meeting])
  await expect.element(button('Join')).toBeVisible()
  // Each try moves the intervals on by another minute, so the test does not fix how many minutes
  // it takes. `query` gives null for a missing button where other lookups would throw.
  await soon(() => {
    vi.advanceTimersByTime(60_000)
    return button('Join').query()
  }).toBeNull()
})

test('offers to join a meeting until it is joined', async () => {
  const main = await showIsland({})
  // Lets the first press fail and the second succeed within one test.
  let works = false
  main.answer(background, DAILY_IPC.joinMeeting, () => {
    if (!works) return { ok: false, error: 'no browser' }
    // The empty event is what takes the card away; a failed join sends none, so the offer stays
    // for another press.
    main.emit(background, DAILY_IPC.headsUpEvent, [])
    return { ok: true }
  })
  main.emit(background, DAILY_IPC.headsUpEvent, [meeting])
  await button('Join').click()
  await expect.element(page.getByText('Could not open meeting link.')).toBeVisible()
  works = true
  await button('Join').click()
  await expect.element(page.getByText('Standup')).not.toBeInTheDocument()
  // Two calls: the failed press and the one that worked.
  expect(main.calls(background, DAILY_IPC.joinMeeting)).toHaveLength(2)
})

// Once the first item is gone, the next one can move up under the pointer. The second click of the
// pair must not remove Quito as well.
test('removes one copied item at a double click', async () => {
  const main = await openToday()
  // Id, text and preview are the same word, so the id in the recorded call can be compared with
  // the name on screen.
  const itemOf = (id: string): ClipboardItem => ({
    id,
    text: id,
    preview: id,
    category: 'text',
    pinned: false,
    copiedAt: Date.now(),
  })
  let items = ['Lima', 'Quito', 'Oslo'].map(itemOf)
  main.answer(background, DAILY_IPC.clipboardList, () => items)
  main.answer(background, DAILY_IPC.clipboardRemove, (removed) => {
    items = items.filter(({ id }) => id !== removed)
    // Emitted before the answer returns, so the list can already have moved when the second click
    // lands.
    main.emit(background, DAILY_IPC.clipboardChangedEvent, items)
    return true
  })
  await button('Clipboard').click()
  await button('Remove clipboard item').first().dblClick()
  await soon(() => page.getByText('Lima').elements().length).toBe(0)
  expect(main.calls(background, DAILY_IPC.clipboardRemove)).toEqual([['Lima']])
})
