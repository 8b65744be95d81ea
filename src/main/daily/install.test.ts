import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { createIpcClient } from '../../preload/client.ts'
import { dailyMembers } from '../../preload/daily.ts'
import { createJarnDaily } from '../../preload/jarn-daily.ts'
import type { StoredSession } from '../account/session.ts'
import type { LocalEvent } from '../connectors/local/calendar/event-rows.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import type { PageName } from '../ipc/own-pages.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { type DailyDeps, installDaily } from './install.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

async function setUp({ locked = false } = {}) {
  const link = createMessageLink()
  function openPage(name?: PageName) {
    const { page, endpoint } = link.connectPage(name)
    const window = { page, isDestroyed: () => false, isVisible: () => true } as AppWindow
    const client = createIpcClient(endpoint)
    return { window, jarn: { ...dailyMembers(client), ...createJarnDaily(client) } }
  }
  const pages = { character: openPage(), island: openPage() }
  const lifecycle = createLifecycle(tempFolder())
  const inMeeting = vi.fn(async () => ({ quiet: false, reasons: [] as string[] }))
  const marked = new Set<string>()
  const session = { user: { id: 'ada' } }
  const events: LocalEvent[] = []
  const calendar = { isDisconnected: false }
  const openAddress = vi.fn(async () => {})
  const startTask = vi.fn(async () => ({ id: 'task' }))
  installDaily({
    platform: {
      messages: link.messages,
      notifications: { show: async () => false },
      os: { name: 'darwin', openAddress },
      power: { isLocked: () => locked, idleSeconds: () => 0, on: () => () => {} },
      windows: { all: () => [pages.character.window, pages.island.window] },
    } as unknown as DailyDeps['platform'],
    lifecycle,
    surfaces: {
      getCharacterWindow: () => pages.character.window,
      getIslandWindow: () => pages.island.window,
      isIslandIdleVisible: () => true,
      getIslandMode: () => 'panel',
      showIsland: () => true,
      whenIslandShown() {},
      updateIsland() {},
      endIslandPeek() {},
    },
    helper: { runHelperOnce: vi.fn() },
    media: { inMeeting, busy: inMeeting },
    storage: { settings: new Map<string, unknown>() as unknown as DailyDeps['storage']['settings'] },
    readCalendar: async () => ({ ok: true, events }),
    isCalendarDisconnected: () => calendar.isDisconnected,
    startTask,
    account: { auth: { sessions: { read: async () => session as StoredSession } } },
    memory: {
      mentioned: async () => [...marked],
      mark: async ([id]) => !marked.has(id!) && marked.add(id!).has(id!),
    },
  })
  await lifecycle.startAreas()
  async function runTimer(label: string) {
    await pages.island.jarn.setTimer({ durationMs: 1000, label, reminder: true })
    await vi.advanceTimersByTimeAsync(1000)
  }
  async function signIn(id: string) {
    session.user.id = id
    lifecycle.changeAccount(true)
    // The session is read asynchronously.
    await vi.advanceTimersByTimeAsync(0)
  }
  return { pages, openPage, lifecycle, inMeeting, runTimer, signIn, events, calendar, openAddress, startTask }
}

const reminderTo = (label: string) => `This is your reminder to ${label}.`

it('holds the last four lines until the character page listens, and again when that page is replaced', async () => {
  const { pages, openPage, runTimer } = await setUp()
  for (const label of 'abcde') await runTimer(label)
  const pushed: string[] = []
  pages.character.jarn.onNotifySpeak((line) => pushed.push(line))
  expect(await pages.character.jarn.takeNotifySpoken()).toEqual([...'bcde'].map(reminderTo))
  await runTimer('f')
  pages.character = openPage()
  await runTimer('g')
  expect(pushed).toEqual([reminderTo('f')])
  expect(await pages.character.jarn.takeNotifySpoken()).toEqual([reminderTo('g')])
  // The spoken queue is the only way to the voice, so no outcome may ask for the same line.
  expect((await pages.character.jarn.getOperations()).outcomes).toEqual([])
})

it('lists a timer that the user could not see, until the island dismisses it', async () => {
  const { pages, runTimer } = await setUp({ locked: true })
  const onUpdate = vi.fn()
  pages.island.jarn.onOperationsUpdate(onUpdate)
  await runTimer('stretch')
  const { outcomes } = onUpdate.mock.lastCall![0]
  expect(outcomes).toMatchObject([{ voice: 'list', spoken: reminderTo('stretch') }])
  expect(await pages.island.jarn.deliverOutcomes([outcomes[0].id], 'lost' as never)).toBe(0)
  expect(await pages.island.jarn.deliverOutcomes([outcomes[0].id], 'dismissed')).toBe(1)
  expect(onUpdate.mock.lastCall![0].outcomes).toEqual([])
})

it('keeps what one account was told or set from the next one', async () => {
  const { pages, runTimer, signIn } = await setUp({ locked: true })
  const { jarn } = pages.island
  const outcomes = async () => (await jarn.getOperations()).outcomes.map(({ spoken }) => spoken)
  await runTimer('call the clinic')
  await jarn.setTimer({ durationMs: 1000, label: 'ask for a raise', reminder: true })
  expect(await outcomes()).toEqual([reminderTo('call the clinic')])

  await signIn('bob')
  expect(await jarn.listTimers()).toEqual([])
  expect(await jarn.cancelTimer({ all: true })).toEqual({ canceled: [], remaining: [] })
  await vi.advanceTimersByTimeAsync(1000)
  expect(await jarn.getOperations()).toMatchObject({ operations: [], outcomes: [] })

  await signIn('ada')
  expect(await outcomes()).toEqual(['call the clinic', 'ask for a raise'].map(reminderTo))
})

it('fires no timer once quitting has begun', async () => {
  const { pages, lifecycle } = await setUp()
  await pages.character.jarn.setTimer({ durationMs: 1000 })
  lifecycle.runCleanUp('will-quit')
  await vi.advanceTimersByTimeAsync(2000)
  expect(await pages.character.jarn.listTimers()).toHaveLength(1)
})

it('lists a meeting that the user may have missed only among the meetings', async () => {
  const { pages, events } = await setUp({ locked: true })
  const start = Date.now() + 3 * 60_000
  events.push({
    id: 'a',
    title: 'Standup',
    start,
    end: start,
    allDay: false,
    isOff: false,
    busy: true,
    attendees: [],
    location: '',
    video: null,
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await pages.island.jarn.listHeadsUps()).toHaveLength(1)
  expect((await pages.island.jarn.getOperations()).outcomes).toEqual([])
})

it('neither tells of meetings nor lists one while the user has disconnected the calendar', async () => {
  const { pages, events, calendar } = await setUp()
  const { jarn } = pages.island
  const addMeeting = (id: string, minutes: number) => {
    const start = Date.now() + minutes * 60_000
    events.push({
      id,
      title: id,
      start,
      end: start,
      allDay: false,
      isOff: false,
      busy: true,
      attendees: [],
      location: '',
      video: null,
    })
  }
  const listed = async () => (await jarn.listHeadsUps()).map(({ title }) => title)
  addMeeting('Standup', 3)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await listed()).toEqual(['Standup'])

  calendar.isDisconnected = true
  addMeeting('Budget call', 3)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([await listed(), (await jarn.headsUpMinutes()).disconnected]).toEqual([[], true])

  calendar.isDisconnected = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await listed()).toEqual(['Budget call'])
})

it('says that a meeting starts soon, and joins it from the island', async () => {
  const { pages, events, openAddress, startTask } = await setUp()
  const { jarn } = pages.island
  const spoken = vi.fn()
  pages.character.jarn.onNotifySpeak(spoken)
  await pages.character.jarn.takeNotifySpoken()
  expect(await jarn.headsUpMinutes(2)).toEqual({ minutes: 2, calendarOff: false, disconnected: false })
  const link = 'https://acme.zoom.us/j/1'
  const start = Date.now() + 3 * 60_000
  const video = { provider: 'Zoom', url: link }
  events.push({
    id: 'a',
    title: 'Standup',
    start,
    end: start,
    allDay: false,
    isOff: false,
    busy: true,
    attendees: [],
    location: '',
    video,
  })
  await vi.advanceTimersByTimeAsync(3 * 60_000)
  expect(spoken.mock.calls).toEqual([['Standup starts in 2 minutes.']])
  const [headsUp] = await jarn.listHeadsUps()
  expect(headsUp).toMatchObject({ title: 'Standup', joinUrl: link })

  expect(await jarn.prepMeetingBrief(headsUp!)).toMatchObject({ ok: true, taskId: 'task' })
  expect(startTask).toHaveBeenCalledWith(
    expect.objectContaining({ goal: expect.stringContaining('"Standup"') }),
  )

  for (const address of ['http://acme.zoom.us/j/1', 'file:///etc/hosts', 'zoom', ''])
    expect(await jarn.joinMeeting(address, headsUp!.key)).toEqual({ ok: false, error: 'invalid-url' })
  expect(openAddress).not.toHaveBeenCalled()
  expect(await jarn.joinMeeting(` ${link} `, headsUp!.key)).toEqual({ ok: true })
  expect(openAddress).toHaveBeenCalledWith(link)
  expect(await jarn.listHeadsUps()).toEqual([])
})

it('refuses any page but the character and the island', async () => {
  const { jarn } = (await setUp()).openPage('update')
  for (const call of [() => jarn.setTimer({ durationMs: 1000 }), jarn.takeNotifySpoken, jarn.getOperations])
    await expect(call()).rejects.toThrow('may not')
})

it.each([
  [false, { locked: false, inMeeting: true, reasons: ['mic'] }],
  [true, { locked: true, inMeeting: false, reasons: [] }],
])('looks for a meeting only on an unlocked screen (locked: %s)', async (locked, answer) => {
  const { pages, inMeeting } = await setUp({ locked })
  inMeeting.mockResolvedValue({ quiet: true, reasons: ['mic'] })
  expect(await pages.character.jarn.resultCheckQuiet()).toEqual(answer)
})

it('tells the pages of a result check only when its mark changes', async () => {
  const { pages } = await setUp()
  const onChanged = vi.fn()
  pages.island.jarn.onResultChecksChanged(onChanged)
  const mark = (id: string, flag: unknown) => pages.character.jarn.markResultChecks([id], flag as boolean)
  expect([await mark('a', true), await mark('a', true), await mark('b', 'yes')]).toEqual([true, false, false])
  expect(onChanged.mock.calls).toEqual([[['a']]])
})
