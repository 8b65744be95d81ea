/*
 * Drives the profile page in a browser against a faked main process, and looks for things by role,
 * label and text as a user would. Each test opens the page through openSettings, which takes the
 * settings of the account and a hook for further answers. The test then acts on the page and
 * checks what it shows, or which calls and patches reached the fakes. Checks on work that may
 * still be under way go through soon or expect.element; a plain expect stands where an awaited
 * step has come before it.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { CONNECTORS_IPC } from '../../../../shared/ipc/connectors.ts'
import { DAILY_IPC } from '../../../../shared/ipc/daily.ts'
import { FILES_IPC } from '../../../../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { MEMORY_IPC } from '../../../../shared/ipc/memory.ts'
import type { PermissionState, PermissionValue } from '../../../../shared/ipc/permissions.ts'
import { NO_CUTOUT } from '../../main-process.testing.ts'
import { showIsland } from '../../show-island.testing.tsx'
import { dashToaster } from '../toaster.ts'

const { background, connectors, island, memory, permissions, settings, workspaces } = IPC_DOMAIN
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })
const control = (name: string) => page.getByRole('switch', { name, exact: true })

// The tests share one browser storage, so a choice that one test leaves there would reach the
// next.
beforeEach(() => localStorage.clear())

/** Opens the settings of an account with these values at the service. */
async function openSettings(
  account: Record<string, unknown> | Promise<Record<string, unknown>> = {},
  play: (main: Awaited<ReturnType<typeof showIsland>>) => void = () => {},
) {
  const main = await showIsland({})
  // Runs before the Profile tab is opened, so answers set in play are in place when the rows of
  // the page first fetch.
  play(main)
  const saved: unknown[] = []
  window.jarn.edge.vibeMemory = async ({ body }) => {
    // Object turns a missing body into an empty object. A request that only reads then has no
    // patch and is not recorded.
    const { patch } = Object(body)
    if (patch) saved.push(patch)
    // Awaits the account at each request, so a test can pass a promise and hold the settings back.
    return { ok: true, status: 200, body: { ok: true, settings: await account } }
  }
  // Keeps no state: a gate that the patch leaves out is answered as open. A patch of { axControl:
  // false } gives screenCapture true and axControl false.
  main.answer(settings, 'jarn:privacy:set', ({ screenCapture = true, axControl = true }) => ({
    screenCapture,
    axControl,
  }))
  main.answer(memory, MEMORY_IPC.load, () => ({ items: [], revision: 1, scope: 'ada', legacyImported: true }))
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Profile' }).click()
  // Leaves out calls with an empty patch, which change nothing, so tests see only the gates that
  // were really set.
  const gates = () =>
    main
      .calls(settings, 'jarn:privacy:set')
      .flatMap(([patch]) => (Object.keys(patch).length > 0 ? [patch] : []))
  return { ...main, saved, gates }
}

test('shortens a long page for a long notice and a toast below it, which the end of the screen would hide', async () => {
  const main = await openSettings()
  main.emit(island, 'island:safeArea', { ...NO_CUTOUT, maxHeight: 400 })
  // Makes a notice of 17 lines, the heading and 16 repeats, to compete with the page for the 400
  // pixels.
  main.update({ voiceNotice: `Your morning brief:${'\nRehearsal'.repeat(16)}` })
  const notice = page.getByRole('status').filter({ hasText: 'Your morning brief' })
  const bottom = () => notice.element().getBoundingClientRect().bottom
  // The notice has to fit without a toast first, so that the tighter bound further down tests the
  // toast alone.
  await soon(bottom).toBeLessThanOrEqual(400)
  // From here the notice must end higher by the height of the toast: 400 - 52 = 348.
  dashToaster.success('Rule saved.')
  // The toast covers the last 52 pixels.
  await soon(bottom).toBeLessThanOrEqual(348)
})

test('takes over the gates of the account only when they have changed there', async () => {
  const first = await openSettings({ screen_capture_enabled: true })
  // The account says that the gate is open, and the page passes this on once.
  await soon(first.gates).toEqual([{ screenCapture: true }])

  await control('See your screen').click()
  await expect
    .element(
      page.getByText(
        'Paused. Jarn takes no pictures, and reads the text of an app only when you ask for it.',
      ),
    )
    .toBeVisible()
  await button(/^Voice:/).click()
  await page.getByRole('menuitemradio', { name: 'Chill' }).click()
  // The fake answers this save with the same account as before, so screen_capture_enabled: true
  // arrives again after the user has closed the gate.
  await soon(() => first.saved).toEqual([{ voice_style: 'chill' }])
  // A third entry would mean that the unchanged value of the account had opened the gate again,
  // against the choice of the user.
  expect(first.gates()).toEqual([{ screenCapture: true }, { screenCapture: false }])
})

test('shows no state of a permission before it is known, and the new one when the user comes back', async () => {
  const reads = [Promise.withResolvers<PermissionState>(), Promise.withResolvers<PermissionState>()]
  const main = await openSettings({}, ({ answer, calls }) =>
    answer(permissions, 'jarn:permissions:state', () => {
      // The present call is already counted here, so length - 1 picks reads[0] for the first and
      // reads[1] for the second. A third read would find no promise and throw.
      return reads[calls(permissions, 'jarn:permissions:state').length - 1]!.promise
    }),
  )
  const state = (screenRecording: PermissionValue): PermissionState => ({
    screenRecording,
    accessibility: 'granted',
    automation: 'unknown',
    microphone: 'granted',
    inputMonitoring: 'granted',
  })
  const row = (state: string) => button(`Screen Recording${state}. Open System Settings`)
  // The first read is still pending, so the label must go from the name straight to “. Open System
  // Settings”, with no state between them.
  await expect.element(row('')).toBeVisible()
  reads[0]!.resolve(state('granted'))
  await expect.element(row(': On')).toBeVisible()
  await expect.element(button('Automation: Not set. Open System Settings')).toBeVisible()
  // Opening the island again has to start the second read, whose answer turns On into Off.
  main.emit(island, 'island:opened')
  reads[1]!.resolve(state('denied'))
  await expect.element(row(': Off')).toBeVisible()
})

test('takes each of two quick presses on a switch', async () => {
  const main = await openSettings()
  await control('Use your apps').dblClick()
  // Both presses count: the first closes the gate and the second opens it again. A switch that
  // ignored the second click of a double click would end up closed.
  await soon(main.gates).toEqual([{ axControl: false }, { axControl: true }])
  await expect.element(control('Use your apps')).toBeChecked()
})

test('shows the gates that the account has closed', async () => {
  // One gate is closed and the other open, so mixing up the two would show.
  await openSettings({ screen_capture_enabled: false, ax_control_enabled: true })
  await expect
    .element(
      page.getByText(
        'Paused. Jarn takes no pictures, and reads the text of an app only when you ask for it.',
      ),
    )
    .toBeVisible()
  await expect.element(control('Use your apps')).toBeChecked()
})

test('lists the apps that the screen history leaves out', async () => {
  // The configure answer assigns each change to this object, so it holds the latest setting and
  // the test can read the outcome from it.
  const stored = { enabled: false, denylist: ['mail'] }
  await openSettings({}, (main) => {
    main.answer(workspaces, 'jarn:installedApps', () => ['Google Chrome', 'Mail'])
    main.answer(memory, 'jarn:screenTimeline:configure', (change) => ({
      ...Object.assign(stored, change),
      entries: 0,
    }))
  })
  await control('Screen history').click()
  await button('Leave out an app').click()
  await page.getByRole('menuitem', { name: 'Google Chrome' }).click()
  // The list is now mail and google chrome. Removing the first must keep the one that was just
  // added.
  await button('Remove mail').click()
  await expect.element(button('Remove google chrome')).toBeVisible()
  await soon(() => stored).toEqual({ enabled: true, denylist: ['google chrome'] })
})

test('keeps what the user sets before the settings of the account arrive', async () => {
  const account = Promise.withResolvers<Record<string, unknown>>()
  const main = await openSettings(account.promise)
  await control('See your screen').click()
  await soon(main.gates).toEqual([{ screenCapture: false }])
  // The account disagrees with the user on screen capture and closes the gate that the user has
  // not touched. Only that second gate may be taken over, which adds { axControl: false } and
  // nothing else.
  account.resolve({ screen_capture_enabled: true, ax_control_enabled: false })
  await soon(main.gates).toEqual([{ screenCapture: false }, { axControl: false }])
})

test('says of each refused rule why, and of a failed write that nothing was saved', async () => {
  const main = await openSettings()
  // Lets each write fail, so a rule that passes the checks still ends in a note.
  main.answer(memory, MEMORY_IPC.write, () => ({ ok: false, revision: 1 }))
  const field = page.getByRole('textbox', { name: 'New rule' })
  // The first rule holds a password, the second has 5 characters where 8 are needed, and only the
  // third is good enough to fail at the write.
  for (const [rule, note] of [
    ['my password is hunter2hunter2', 'Secrets and keys cannot be saved as rules.'],
    ['Rhyme', 'Write a short rule (8 to 160 characters, not a question or safety bypass).'],
    ['Always answer in rhymes', 'Could not save that rule right now.'],
  ] as const) {
    await field.fill(rule)
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByText(note)).toBeVisible()
  }
  // The text stays in the field after a failed write, so the user can try again without typing it
  // anew.
  await expect.element(field).toHaveValue('Always answer in rhymes')
  await button('Brief').click()
  await expect.element(page.getByText('Could not save that preference right now.')).toBeVisible()
})

test('lists the blocked folders and says why one was not added', async () => {
  const main = await openSettings()
  // The list and the error come in one answer, and the page has to show both.
  main.answer(background, FILES_IPC.blockFolder, () => ({
    folders: ['/Users/ada/Documents/Taxes'],
    error: 'Jarn cannot block that folder.',
  }))
  main.answer(background, FILES_IPC.unblockFolder, () => ({ folders: [] }))
  await button('Add folder').click()
  await expect.element(page.getByText('Jarn cannot block that folder.')).toBeVisible()
  // The label has only the last two parts of the path: /Users/ada/Documents/Taxes becomes
  // Documents/Taxes.
  await button('Remove Documents/Taxes').click()
  await expect.element(page.getByText('Documents/Taxes')).not.toBeInTheDocument()
})

test('lets Jarn into the calendar that it needs to tell of meetings', async () => {
  // Shared by both answers below: allowing access clears it, and the next answer about the minutes
  // then no longer reports a closed calendar.
  let calendarOff = true
  const main = await openSettings({}, ({ answer }) => {
    answer(background, DAILY_IPC.headsUpMinutes, (minutes = 5) => ({ minutes, calendarOff }))
    answer(connectors, CONNECTORS_IPC.allowAccess, () => {
      calendarOff = false
      return { ok: true, state: 'granted' }
    })
  })
  const row = page.getByText('Jarn may not read your calendar yet.')
  await expect.element(row).toBeVisible()
  await button('Allow').click()
  await expect.element(row).not.toBeInTheDocument()
  await button(/^Before a meeting:/).click()
  await page.getByRole('menuitemradio', { name: '10 minutes before' }).click()
  // Calls without minutes only read, so the test looks at the last call, which carries the choice.
  await soon(() => main.calls(background, DAILY_IPC.headsUpMinutes).at(-1)).toEqual([10])
})

test('asks in its row before the memory is erased, and Escape takes the question back', async () => {
  const main = await openSettings()
  main.answer(memory, MEMORY_IPC.write, () => ({ ok: true, revision: 2 }))
  main.answer(memory, 'jarn:kept:delete', () => [])
  await button('Erase').click()
  await userEvent.keyboard('{Escape}')
  // Escape may close the question only. A dismiss call would mean that the key had closed the
  // island too.
  expect(main.calls(island, 'jarn:island:dismiss')).toEqual([])
  await button('Erase').click()
  // Takes the last button of that name, the one that confirms, in case the first is still on the
  // page.
  await button('Erase').last().click()
  await soon(() => main.calls(memory, MEMORY_IPC.write)).toEqual([[expect.objectContaining({ purge: true })]])
  // Erasing takes two calls, the purge of the memory and the deletion of what was kept of it, and
  // the test wants each exactly once.
  await soon(() => main.calls(memory, 'jarn:kept:delete')).toEqual([[{ of: 'memory' }]])
})

test('lists the machines at which tasks may look, until the user takes that back', async () => {
  // The forget answer puts a new list here and returns only true, so the page gets no list back
  // from that call.
  let grants = [{ host: 'build-box', scope: 'read-only' as const, at: '' }]
  await openSettings({}, (main) => {
    main.answer(background, 'jarn:backgroundHostGrants:list', () => grants)
    main.answer(background, 'jarn:backgroundHostGrants:forget', (host) => {
      grants = grants.filter((grant) => grant.host !== host)
      return true
    })
  })
  await button('Ask again before looking around on build-box').click()
  await expect.element(page.getByText('Looks around on build-box')).not.toBeInTheDocument()
})

test.each([
  [{}, 'Report sent.', 'Sent'],
  [{ saved: true }, 'Report saved. Send the file to whoever gave you Jarn.', 'Saved'],
])('says of a problem report with the result %j: %s', async (result, notice, label) => {
  await openSettings({}, (main) => {
    main.answer(memory, 'jarn:diag:prepare', () => ({
      summary: '',
      events: 0,
      windowMinutes: 30,
      excluded: [],
      contents: [],
      bundle: {},
    }))
    // The result of the case is spread last, so saved is there in the second case and absent in
    // the first.
    main.answer(memory, 'jarn:diag:submit', () => ({ ok: true, events: 0, bytes: 0, ...result }))
  })
  await button('Write report').click()
  await button('Send report').click()
  await expect.element(page.getByText(notice).first()).toBeVisible()
  // After a success the button tells the outcome and stays disabled, so the same report cannot go
  // twice.
  await expect.element(button(label)).toBeDisabled()
})

test.each([
  ['success', false],
  ['error', true],
] as const)(
  'of the notes that came while it was closed, shows one of the kind "%s": %s',
  async (kind, isShown) => {
    // Both notes are made before the page is open, so the test shows what is left of them when it
    // opens.
    dashToaster.success('Report sent.')
    dashToaster[kind]('Rule updated.')
    await openSettings()
    await expect.element(control('See your screen')).toBeVisible()
    // The earlier “Report sent.” is gone in both cases. “Rule updated.” is left only when it is an
    // error.
    expect(dashToaster.toasts().map(({ title }) => title)).toEqual(isShown ? ['Rule updated.'] : [])
    dashToaster.success('Rule saved.')
    await expect.element(page.getByText('Rule saved.').first()).toBeVisible()
    // In the error case one note was still there, so a length of 1 means that the new note took
    // its place.
    expect(dashToaster.toasts()).toHaveLength(1)
  },
)
