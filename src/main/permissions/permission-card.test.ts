/*
 * Runs the permission card through its life on a fake computer: requests that share it, timed
 * rechecks, visits to System Settings, asks that wait for a permission, and one-time suggestions.
 * `start` builds the computer and sets what is missing; a test then surfaces a card, changes the
 * permissions with `deny`, and moves the fake clock or calls `becomeActive` so that the change is
 * noticed. Results are read from `island.permission`, which is null while no card shows, and from
 * `steps`, the ordered log of what was done to the windows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startFakeSystem } from './system.testing.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Longer than any interval between a card's permission checks. */
const A_WHILE_MS = 60_000

/** A computer on which the helper has been asked once. */
async function start(options: Parameters<typeof startFakeSystem>[0] = {}, missing: string[] = []) {
  const fake = startFakeSystem(options)
  // Sets the whole state, not a difference: whatever isn't named becomes granted, so `deny()`
  // grants everything. Screen is written both to the helper's answer and to the process's own
  // view, while the microphone is written only to the latter.
  const deny = (...ids: string[]) => {
    for (const id of ['screen', 'ax', 'input'])
      fake.computer.native![id] = ids.includes(id) ? 'denied' : 'granted'
    fake.computer.own.screen = ids.includes('screen') ? 'denied' : 'granted'
    fake.computer.own.microphone = ids.includes('mic') ? 'denied' : 'granted'
  }
  deny(...missing)
  // Surfacing a card answers synchronously from the state already known, so that state has to be
  // read after `deny` and before the test begins.
  await fake.refreshPermissionState(true)
  // `rows()` is undefined without a card, but an empty list for a card that only offers a restart
  // or a suggestion.
  return { ...fake, deny, rows: () => fake.island.permission?.missing.map(({ id }) => id) }
}

test('shares one card among requests, and closes it and runs the retries once everything is granted', async () => {
  const { surfacePermissionCard, island, rows, deny, steps } = await start({}, ['screen', 'mic'])
  const retry = vi.fn()
  expect(surfacePermissionCard({ scope: ['mic'], reason: 'To hear you.', retry })).toBe(true)
  expect(surfacePermissionCard({ scope: ['screen'] })).toBe(true)
  // The microphone was requested first, so the rows don't follow the order of the requests. The
  // second request gave no reason and must not erase the first one's.
  expect(rows()).toEqual(['screen', 'mic'])
  expect(island.permission).toMatchObject({ reason: 'To hear you.', relaunch: true, relaunchFor: 'mic' })
  expect(steps).toEqual(['island show', 'island show'])

  // This grants the microphone. Its row goes, but the retry still waits, although it was given for
  // the microphone alone: retries run when the whole card is done.
  deny('screen')
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect([rows(), retry.mock.calls.length]).toEqual([['screen'], 0])
  deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
  expect(retry).toHaveBeenCalledOnce()
})

test('drops the retries and the reason of a dismissed card', async () => {
  const { surfacePermissionCard, dismissPermissionCard, island, deny } = await start({}, ['ax'])
  const retry = vi.fn()
  surfacePermissionCard({ reason: 'To click here.', retry })
  dismissPermissionCard()
  expect(island.permission).toBeNull()
  // A new card for the same missing permission must start empty. When it closes after the grant
  // below, the first card's retry must not run.
  surfacePermissionCard()
  expect(island.permission).toMatchObject({ reason: '' })
  deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
  expect(retry).not.toHaveBeenCalled()
})

test.each([
  ['nothing is missing', {}, {}],
  ['there is nothing to grant', { system: 'linux' as const }, { relaunch: true }],
])('no card where %s', async (_why, options, request) => {
  const { surfacePermissionCard, steps } = await start(options)
  expect(surfacePermissionCard(request)).toBe(false)
  expect(steps).toEqual([])
})

test('discards a card that setup suppressed', async () => {
  const { surfacePermissionCard, computer, island } = await start({}, ['ax'])
  computer.onboarding = true
  expect(surfacePermissionCard({ reason: 'To click.' })).toBe(false)
  // The refused request must leave nothing behind, so the card that follows has no reason.
  computer.onboarding = false
  expect(surfacePermissionCard()).toBe(true)
  expect(island.permission?.reason).toBe('')
})

test('does not repeat a suggestion that setup suppressed', async () => {
  const { surfaceAutomationSoftPrompt, surfacePageJsPrompt, computer } = await start()
  // The second pass runs with setup finished and still gets false: a suggestion held back during
  // setup counts as made.
  for (const onboarding of [true, false]) {
    computer.onboarding = onboarding
    expect([surfaceAutomationSoftPrompt('click', 'Mail'), surfacePageJsPrompt('Safari')]).toEqual([
      false,
      false,
    ])
  }
})

test('a card that only offers a restart stays until the user dismisses it', async () => {
  const { surfaceMicStaleGrantCard, pages, island, run } = await start()
  expect(surfaceMicStaleGrantCard()).toBe(true)
  // Forgets the helper runs made by `start`, so that the check below covers only the wait. With no
  // missing row there is nothing to poll for.
  run.mockClear()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(run).not.toHaveBeenCalled()
  // Everything is granted, which would close an ordinary card, but this one had no missing
  // permission to begin with and needs the user's decision.
  await pages.island.recheckPermissions()
  expect(island.permission).toMatchObject({ missing: [], relaunch: true, relaunchFor: 'mic' })
  await pages.island.dismissPermission()
  expect(island.permission).toBeNull()
})

test('offers a restart for the microphone only on macOS', async () => {
  for (const [system, relaunch] of [['darwin', true] as const, ['win32', false] as const]) {
    const { surfaceMicPermissionCard, island } = await start({ system }, ['mic'])
    expect(surfaceMicPermissionCard()).toBe(true)
    expect(island.permission).toMatchObject({ missing: [{ id: 'mic' }], relaunch })
  }
})

test.each([
  ['closes the card for the microphone', { scope: ['mic'] }, true],
  ['closes the card of an ask that could not click', { scope: ['ax'], relaunchFor: 'ax' }, true],
  ['leaves a card open that asks for more', { scope: ['screen', 'mic'] }, false],
] as const)('an ask that begins %s', async (_what, options, isClosed) => {
  // The table is `as const`, so its scopes are read-only and must be copied into the mutable array
  // that `start` takes.
  const { surfacePermissionCard, noteAskBegun, island } = await start({}, [...options.scope])
  surfacePermissionCard(options)
  // The permissions are still denied at this point, so a card that closes does so because of the
  // ask and not because of a grant.
  noteAskBegun()
  expect(island.permission === null).toBe(isClosed)
})

test('asks for a restart, not System Settings, when Screen Recording awaits one', async () => {
  const { surfaceScreenPendingRelaunchCard, computer, island } = await start()
  expect(await surfaceScreenPendingRelaunchCard()).toBe(false)
  // Only the process's own view is denied, while the helper still reports the permission as
  // granted. That disagreement is what calls for a restart, and it is why no row is listed as
  // missing.
  computer.own.screen = 'denied'
  expect(await surfaceScreenPendingRelaunchCard()).toBe(true)
  expect(island.permission).toMatchObject({ missing: [], relaunch: true, relaunchFor: 'screen' })
})

test('opens System Settings from the card, and closes the card when the user returns with the permission', async () => {
  const fake = await start({}, ['screen'])
  const { surfacePermissionCard, pages, island, rows, deny, opened, steps, becomeActive } = fake
  const retry = vi.fn()
  surfacePermissionCard({ scope: ['screen'], retry })
  // Empties the array in place, because the fake computer keeps writing to this same array.
  steps.length = 0
  expect(await pages.island.openPermission('screen')).toEqual({ ok: true })
  expect(opened).toEqual(['x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'])
  // The card is hidden rather than dropped: it returns with its retry when Jarn becomes active
  // again.
  expect(island.permission).toBeNull()
  // The full list is compared in order, so a step that is added, left out or moved in the hiding
  // of the windows fails here.
  expect(steps).toEqual([
    'character notch:close',
    'stop ring',
    'clear highlights permissions-settings',
    'cancel picker',
    'hide pointer',
    'no companion',
    'coach ring false',
    'overlay click-through true true',
    'overlay focusable false',
    'stop snow',
    'overlay overlay:ringHide',
    'overlay overlay:char',
    'overlay hide',
    'character exit text input',
    'character engaged false',
    'character click-through true true',
    'character focusable false',
    'character hide',
    'island click-through true true',
    'island focusable false',
    'island hide',
  ])

  // No card covers the settings, whatever is requested meanwhile.
  expect(surfacePermissionCard({ scope: ['ax', 'screen'] })).toBe(true)
  // The request above returned true, but neither it nor the timed rechecks may bring the card back
  // during the visit.
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
  steps.length = 0
  becomeActive()
  // Accessibility was requested meanwhile too, but it is granted, so it gets no row.
  expect(rows()).toEqual(['screen'])
  expect(steps.slice(0, 2)).toEqual(['character show', 'island show'])
  // Advancing by 0 ms lets the recheck started by the return finish. Screen is still denied, so
  // the card stays and the retry waits.
  await vi.advanceTimersByTimeAsync(0)
  expect([rows(), retry.mock.calls.length]).toEqual([['screen'], 0])

  await pages.island.openPermission('screen')
  // Granted during the second visit, so this return closes the card and runs the retry that was
  // kept through both visits.
  deny()
  becomeActive()
  await vi.advanceTimersByTimeAsync(0)
  expect(island.permission).toBeNull()
  expect(retry).toHaveBeenCalledOnce()
})

/** A card for an ask that could not click, with the ask waiting. */
async function startDenied() {
  const fake = await start({}, ['ax'])
  const retry = vi.fn()
  fake.surfacePermissionCard({ scope: ['ax'], relaunch: true, relaunchFor: 'ax' })
  // The waiting ask is registered apart from the card's own retries, so the tests below can check
  // when it is dropped.
  fake.retryAskWhenAllowed(retry)
  return { ...fake, retry }
}

test('ends the visit to System Settings by itself once the ask that waits can go on', async () => {
  const { pages, deny, retry, steps, island, isInSettings, run } = await startDenied()
  await pages.island.openPermission('ax')
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  // Still denied after a minute, so the visit goes on and the windows stay away.
  expect([isInSettings(), retry.mock.calls.length]).toEqual([true, 0])
  steps.length = 0
  // Nothing calls `becomeActive` from here on: a timed check alone must notice the grant, bring
  // the windows back and run the ask.
  deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(steps).toEqual(['character show', 'island show'])
  expect([isInSettings(), island.permission]).toEqual([false, null])
  expect(retry).toHaveBeenCalledOnce()
  run.mockClear()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  // Once the ask has run, the polling must stop, so the helper isn't started again.
  expect(run).not.toHaveBeenCalled()
})

test.each<[string, (fake: Awaited<ReturnType<typeof startDenied>>) => unknown]>([
  ['the user closes its card', ({ pages }) => pages.island.dismissPermission()],
  ['another ask begins', ({ noteAskBegun }) => noteAskBegun()],
  [
    'another ask begins while its card also asks for the microphone',
    ({ surfaceMicStaleGrantCard, noteAskBegun }) => {
      // The card now covers the microphone as well, but the new ask must still drop the one that
      // waits.
      surfaceMicStaleGrantCard()
      noteAskBegun()
    },
  ],
  ['ten minutes have passed', () => vi.advanceTimersByTimeAsync(10 * A_WHILE_MS)],
  [
    'they have passed in System Settings',
    async ({ pages }) => {
      await pages.island.openPermission('ax')
      await vi.advanceTimersByTimeAsync(10 * A_WHILE_MS)
    },
  ],
])('drops the ask that waits when %s', async (_when, happens) => {
  const fake = await startDenied()
  await happens(fake)
  // Grants everything, so an ask that was still held would now run, either on a timed check or on
  // the return to Jarn.
  fake.deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  fake.becomeActive()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(fake.island.permission).toBeNull()
  expect(fake.retry).not.toHaveBeenCalled()
})

test('ends the visit to System Settings for a card requested while the summoned island appears', async () => {
  const { surfacePermissionCard, pages, island, rows, steps, summonIsland } = await start({}, ['screen'])
  surfacePermissionCard({ scope: ['screen'] })
  await pages.island.openPermission('screen')
  // Push-to-talk shows the island and does not activate Jarn.
  const appear = summonIsland()
  // The island has been summoned but has not appeared until `appear()` is called. A card requested
  // in between is accepted and held back, then shown without Jarn becoming active.
  steps.length = 0
  expect(surfacePermissionCard({ scope: ['screen'] })).toBe(true)
  expect(island.permission).toBeNull()
  appear()
  expect(rows()).toEqual(['screen'])
  expect(steps).toContain('character show')
})

test('leaves the card unchanged while System Settings opens and until capture has been retried', async () => {
  const fake = await start({}, ['screen'])
  const { surfacePermissionCard, recheckAndUpdate, pages, computer, run, rows, deny, becomeActive } = fake
  surfacePermissionCard()
  const opening = Promise.withResolvers<{ code: number; stdout: string; stderr: string }>()
  // Keeps the command that opens System Settings unfinished, so that the activation below arrives
  // while the page is still opening. That must not be taken for the user's return.
  run.mockImplementationOnce(() => opening.promise)
  const opened = pages.island.openPermission('screen')
  await vi.advanceTimersByTimeAsync(0)
  becomeActive()
  expect(rows()).toBeUndefined()
  opening.resolve({ code: 0, stdout: '', stderr: '' })
  await opened

  deny()
  // Keeps the working capture function before it is replaced, so that the delayed version can call
  // it in the end.
  const { screens } = computer
  const captured = Promise.withResolvers<void>()
  computer.screens = () => captured.promise.then(screens)
  becomeActive()
  await recheckAndUpdate()
  // Both permission records say granted by now, but the row stays until the capture attempt has
  // finished, even though a recheck ran in the meantime.
  expect(rows()).toEqual(['screen'])
  captured.resolve()
  await vi.advanceTimersByTimeAsync(0)
  expect(rows()).toBeUndefined()
})

test('restores the card at once when the settings page can’t be opened', async () => {
  const { surfacePermissionCard, pages, computer, rows, opened, steps } = await start({}, ['ax'])
  surfacePermissionCard()
  // Only System Settings itself opens, not the requested page. The result is `ok: false`, but the
  // card stays hidden because the user now has the settings in front of them.
  computer.opens = (target) => target === '-b com.apple.systempreferences'
  expect(await pages.island.openPermission('ax')).toEqual({ ok: false })
  expect([opened, rows()]).toEqual([['-b com.apple.systempreferences'], undefined])
  // Now nothing opens, so there is no visit to wait for and the card returns at once.
  computer.opens = () => false
  expect(await pages.island.openPermission('ax')).toEqual({ ok: false })
  expect(rows()).toEqual(['ax'])
  steps.length = 0
  // Looking up this key in a plain object finds its prototype instead of nothing. The id must be
  // refused before any window is hidden.
  expect(await pages.island.openPermission('__proto__' as 'ax')).toEqual({ ok: false })
  expect(steps).toEqual([])
})

test('restores the windows after a settings visit without a card, and still rechecks later cards', async () => {
  const fake = await start()
  const { surfacePermissionCard, refreshPermissionState, pages, island, deny } = fake
  await pages.onboarding.openPane('automation')
  // Two panes opened in a row still make one visit: a single resume restores the windows once, and
  // returns false because there is no card to bring back.
  await pages.onboarding.openPane('input')
  fake.steps.length = 0
  expect(fake.resumePermissionCardAfterSettings()).toBe(false)
  expect(fake.steps).toEqual(['character show', 'island show'])
  // A visit that ended without a card must not leave the rechecks switched off for the next one.
  deny('ax')
  await refreshPermissionState(true)
  expect(surfacePermissionCard()).toBe(true)
  deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
})

test('rechecks no card while the user is away, but soon after they are back', async () => {
  const { surfacePermissionCard, computer, island, deny } = await start({}, ['screen'])
  surfacePermissionCard()
  // Ten minutes without input counts as being away, so the grant below goes unnoticed until the
  // idle time falls back to 0.
  computer.idleSeconds = 600
  deny()
  await vi.advanceTimersByTimeAsync(10 * A_WHILE_MS)
  expect(island.permission).not.toBeNull()
  computer.idleSeconds = 0
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
})

test('keeps rechecking a card that changes while the user returns', async () => {
  const { surfacePermissionCard, pages, island, deny, becomeActive } = await start({}, ['screen'])
  surfacePermissionCard()
  await pages.island.openPermission('screen')
  becomeActive()
  // Changes the card before the recheck started by `becomeActive` has finished. The timed rechecks
  // must survive this, or the later grant would never close the card.
  surfacePermissionCard({ reason: 'To see this page.' })
  await vi.advanceTimersByTimeAsync(0)
  deny()
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()
})

test('tests real capture on a recheck, unless the user has disabled it', async () => {
  const { surfacePermissionCard, pages, computer, rows, deny } = await start({}, ['screen'])
  surfacePermissionCard()
  deny()
  const { screens } = computer
  // Capture yields no screen although the permission reads as granted, so the status is "unknown"
  // and the row stays. With capture working again, the same recheck closes the card.
  computer.screens = async () => []
  expect(await pages.island.recheckPermissions()).toMatchObject({ screenRecording: 'unknown' })
  expect(rows()).toEqual(['screen'])
  computer.screens = screens
  expect(await pages.island.recheckPermissions()).toMatchObject({ screenRecording: 'granted' })
  expect(rows()).toBeUndefined()
})

test('suggests Automation once in general and once for each application, and hides the suggestion automatically', async () => {
  const fake = await start()
  const { surfaceAutomationSoftPrompt, noteAutomation, dismissPermissionCard, island } = fake
  expect(surfaceAutomationSoftPrompt('click')).toBe(true)
  // The click on its button reaches the card first.
  fake.becomeActive()
  await vi.advanceTimersByTimeAsync(0)
  expect(island.permission).toMatchObject({ missing: [], automation: true, relaunch: false })
  // Refused while the general suggestion is open, without using up Safari's own turn, as the later
  // call for Safari shows.
  expect(surfaceAutomationSoftPrompt('click', 'Safari')).toBe(false)
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  expect(island.permission).toBeNull()

  // This name goes into the text as the application that needs the switch: "Turn on Safari for
  // Terminal".
  fake.computer.countedApp = 'Terminal'
  expect(surfaceAutomationSoftPrompt('click')).toBe(false)
  expect(surfaceAutomationSoftPrompt('click', 'Safari')).toBe(true)
  expect(island.permission?.reason).toBe(
    "Jarn can't control Safari yet. Turn on Safari for Terminal in Privacy and Security, Automation, so clicks there are precise.",
  )
  dismissPermissionCard()
  // Dismissing doesn't give the turn back: each application is suggested once.
  expect(surfaceAutomationSoftPrompt('click', 'Safari')).toBe(false)
  noteAutomation('granted')
  // Mail has never been suggested, but once Automation is known to be granted there is nothing
  // left to suggest.
  expect(surfaceAutomationSoftPrompt('click', 'Mail')).toBe(false)
})

test('prompts once for a browser’s page scripts, until they are allowed', async () => {
  const { surfacePageJsPrompt, resolvePageJsPrompt, island } = await start()
  // A refusal by `enabled` doesn't count as the one prompt, so the next call still shows it.
  expect(surfacePageJsPrompt('Safari', { enabled: () => false })).toBe(false)
  expect(surfacePageJsPrompt('Safari')).toBe(true)
  expect(island.permission).toMatchObject({
    pageJs: { app: 'Safari' },
    reason: 'Jarn is reading this Safari page from Accessibility, so some clicks use the mouse.',
  })
  // Unlike the Automation suggestion, this one outlasts the minute, and resolving another browser
  // leaves it open too.
  await vi.advanceTimersByTimeAsync(A_WHILE_MS)
  resolvePageJsPrompt('Chrome')
  await vi.advanceTimersByTimeAsync(0)
  expect(island.permission).not.toBeNull()
  resolvePageJsPrompt('Safari')
  await vi.advanceTimersByTimeAsync(0)
  expect(island.permission).toBeNull()
  expect(surfacePageJsPrompt('Safari')).toBe(false)
})
