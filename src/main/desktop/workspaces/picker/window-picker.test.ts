/*
 * Runs the window picker against a fake desktop whose overlay pages record what they are sent and
 * can answer like a user. The helper builds a picker with its guide overlay and extra overlays,
 * and the tests then start a run, wait for the offer and act on a page or window. They cover what
 * is offered, how a choice is shared between displays, how a run ends and when the picker is
 * unavailable.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { createEvents } from '../../../../platform/chromium/events.ts'
import type { PageEvents } from '../../../../platform/pages.ts'
import { createJarnOverlay } from '../../../../preload/jarn-overlay.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import type { PickOffer } from '../../../../shared/ipc/workspaces.ts'
import type { AppKey } from '../../../../shared/workspaces/workspaces.ts'
import { fakeDesktop, laptop } from '../../../surfaces/desktop.testing.ts'
import { createPageReadiness } from '../../../surfaces/overlay/page-readiness.ts'
import { osDisplayIdentity } from '../../windows/display-identity.ts'
import { EXTRA_OVERLAY_LOAD_MS } from './pick-surfaces.ts'
import { createWindowPicker, PICK_TTL_MS, type WindowPickerDeps } from './window-picker.ts'

// Some tests switch to fake timers; restoring them here also works after a failed test.
afterEach(() => void vi.useRealTimers())

/**
 * Begins where the laptop's 1440 pixels end, so a window at x 1500 lies on this display, 60 from
 * its left edge.
 */
const monitor = { ...laptop, id: 2, bounds: { x: 1440, y: 0, width: 2000, height: 1200 }, builtIn: false }

/**
 * The x position decides the display and also serves as the id, so windows at the same x share an
 * id unless a test overrides it.
 */
const window = (app: string, x: number, more: Partial<DesktopWindow> = {}): DesktopWindow => ({
  app,
  pid: 7,
  title: '',
  x,
  y: 100,
  w: 600,
  h: 400,
  display: 0,
  z: 0,
  id: x,
  onScreen: true,
  ...more,
})

/** Fake overlays whose pages record their offers and can be clicked. */
function pickerForTests(windows: DesktopWindow[], displays = [laptop], more: Partial<WindowPickerDeps> = {}) {
  const desktop = fakeDesktop(displays)
  const { platform } = desktop
  // In order of creation: the guide overlay's page comes first, those of the extra overlays
  // follow.
  const pages: (ReturnType<typeof createJarnOverlay> & {
    offer?: PickOffer
    selection?: AppKey[]
    hidden?: boolean
  })[] = []
  // Has the same indexes as pages, so crashes[1] ends the page of the second overlay.
  const crashes: (() => void)[] = []
  const readiness = createPageReadiness()
  readiness.listenForReadyPages(platform.messages)

  function createOverlay({ width, height, x, y }: typeof laptop.bounds, isReady = true) {
    const created = platform.windows.create({
      x,
      y,
      width,
      height,
      show: false,
      page: { name: 'overlay', bootArguments: [] },
    })
    const events = createEvents<PageEvents>()
    // Must precede the readiness call below, so that what it subscribes to on the page comes from
    // the events that this test emits.
    Object.assign(created.page, { address: () => 'file:///app/overlay.html', on: events.on })
    readiness.queueSendsUntilReady(created.page)
    events.emit('loaded')
    crashes.push(() => events.emit('process-gone', { reason: 'crashed', exitCode: 1 }))
    // Takes the newest window of the fake desktop as the one just created, so no other window may
    // be created in between.
    const page: (typeof pages)[number] = createJarnOverlay(desktop.windows.at(-1)!.client)
    page.onWorkspacePick((offer) => Object.assign(page, { offer, hidden: false }))
    page.onWorkspacePickSelection(({ apps }) => Object.assign(page, { selection: apps }))
    page.onWorkspacePickHide(() => Object.assign(page, { hidden: true }))
    pages.push(page)
    // Comes after the listeners, so that no offer can reach the page before it can record it.
    if (isReady) page.overlayReady()
    return created
  }

  let guide: ReturnType<typeof createOverlay> | undefined
  const picker = createWindowPicker({
    ...platform,
    listWindows: async () => ({
      ok: true,
      windows,
      caps: { platform: 'darwin', supported: true, axTrusted: true, titles: true },
    }),
    currentDisplayIdentities: async () =>
      platform.screen.displays().map((each) => osDisplayIdentity(each, each.id === 1)),
    // One guide serves all runs of a picker, as the test with two runs needs.
    ensureOverlayWindow: () => {
      guide ??= createOverlay(laptop.bounds)
      return guide
    },
    // Drops the name that the picker also passes, which would otherwise land in isReady.
    createPickOverlayWindow: (bounds) => createOverlay(bounds),
    waitForSurface: readiness.waitForSurface,
    destroyExtraOverlay: (overlay) => overlay.destroy(),
    isJarnApp: (name) => name === 'Jarn',
    ...more,
  })
  return {
    ...picker,
    desktop,
    pages,
    crashes,
    createOverlay,
    // Waits for the guide's offer, so it suits only runs that have a window on the laptop.
    offered: () => soon.passes(() => expect(pages[0]?.offer).toBeDefined()),
  }
}

test('on one display, what can be seen of the user’s windows is offered', async () => {
  const { runWorkspacePicker, workspacePickerActive, offered, pages, desktop } = pickerForTests([
    window('Notes', -50, { z: 1 }),
    window('Mail', 300),
    window('Jarn', 300),
    window('Dock', 300),
    window('Music', 300, { onScreen: false }),
    window('Files', 1420),
  ])
  const picked = runWorkspacePicker()
  await offered()
  // Notes begins at -50 with a width of 600, so 550 remain from x 0. Files shows only 20 pixels
  // (1440 - 1420), fewer than the 24 required. Mail precedes Notes because its z is lower.
  const target = (app: string, x: number, w: number) => expect.objectContaining({ app, x, y: 100, w, h: 400 })
  expect(pages[0]!.offer).toEqual({
    targets: [target('Mail', 300, 600), target('Notes', 0, 550)],
    bar: { x: 0, y: 38, w: 1440, h: 790 },
    ttlMs: PICK_TTL_MS,
  })
  const { facts, window: overlay } = desktop.windows[0]!
  expect([facts.clickThrough, facts.focusable, workspacePickerActive()]).toEqual([false, true, true])
  expect(overlay.focus).toHaveBeenCalledOnce()

  // Both spellings of Notes merge into one key, and Calendar is dropped because it was never
  // offered.
  pages[0]!.workspacePickDone({ apps: ['NOTES', 'notes', 'Calendar'] })
  expect(await picked).toEqual({ available: true, cancelled: false, apps: ['notes'], names: ['Notes'] })
  expect([facts.clickThrough, facts.focusable, workspacePickerActive()]).toEqual([true, false, false])
  expect(pages[0]!.hidden).toBe(true)
})

test('each display has its own overlay, and all show the same choice', async () => {
  const { runWorkspacePicker, offered, pages, desktop } = pickerForTests(
    [window('Notes', 100), window('Mail', 1500), window('Mail', 200)],
    [laptop, monitor],
  )
  const picked = runWorkspacePicker()
  await offered()
  const [first, second] = pages
  // Overlay coordinates: 1500 on the desktop minus the monitor's 1440.
  expect(second!.offer!.targets).toMatchObject([{ key: 'mail', x: 60 }])

  second!.workspacePickToggle({ key: 'mail', selected: true })
  // The page that sent the toggle isn't told about it; only the other one is.
  expect([first!.selection, second!.selection]).toEqual([['mail'], undefined])
  first!.selection = undefined
  // Neither selecting Mail again nor selecting an application that isn't offered changes the
  // choice, so nothing is sent.
  second!.workspacePickToggle({ key: 'mail', selected: true })
  second!.workspacePickToggle({ key: 'calendar', selected: true })
  expect(first!.selection).toBeUndefined()
  first!.workspacePickDone({ apps: ['notes'] })
  // The list sent with the answer comes first, then the shared selection made on the other
  // display.
  expect(await picked).toMatchObject({ apps: ['notes', 'mail'], names: ['Notes', 'Mail'] })
  // The guide is kept for later runs, while the extra overlay goes.
  expect(desktop.windows.map(({ facts }) => facts.destroyed)).toEqual([false, true])
})

test('a display without windows needs no overlay, and one whose overlay fails is left out', async () => {
  const alone = pickerForTests([window('Notes', 100)], [laptop, monitor])
  void alone.runWorkspacePicker()
  await alone.offered()
  expect(alone.pages.length).toBe(1)

  // The error costs only the windows on the monitor; the guide still makes its offer.
  const failing = pickerForTests([window('Notes', 100), window('Mail', 1500)], [laptop, monitor], {
    createPickOverlayWindow() {
      throw new Error('No window')
    },
  })
  void failing.runWorkspacePicker()
  await failing.offered()
  expect(failing.pages[0]!.offer!.targets).toMatchObject([{ app: 'Notes' }])
})

test('sends an overlay its windows once its page is ready, or after a timeout', async () => {
  vi.useFakeTimers()
  const picker = pickerForTests([window('Notes', 100), window('Mail', 1500)], [laptop, monitor], {
    ensureOverlayWindow: () => guide,
    createPickOverlayWindow: (bounds) => picker.createOverlay(bounds, false),
  })
  // The functions above read guide and picker only once a run starts, so they may mention them
  // before they are set.
  const guide = picker.createOverlay(laptop.bounds, false)
  void picker.runWorkspacePicker()
  await vi.advanceTimersByTimeAsync(1000)
  // A single page exists so far: the extra overlay isn't created before the guide is ready.
  expect(picker.pages.map(({ offer }) => offer)).toEqual([undefined])
  picker.pages[0]!.overlayReady()
  // Reaches 15000 ms in all, but the extra overlay began to wait only at 1000, so its limit ends
  // at 16000. Until then the guide gets no offer either.
  await vi.advanceTimersByTimeAsync(EXTRA_OVERLAY_LOAD_MS - 1000)
  expect(picker.pages[0]!.offer).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1000)
  // The second page never reported, yet gets its windows once the time is up.
  expect(picker.pages.map(({ offer }) => offer?.targets[0]?.app)).toEqual(['Notes', 'Mail'])
})

// Each case names who ended the run. Cancelling wins over applications sent along with it, and an
// empty choice counts as cancelled by the user.
test.each<[string, 'user' | 'timeout' | 'system', (picker: ReturnType<typeof pickerForTests>) => void]>([
  [
    'the user cancels',
    'user',
    ({ pages }) => pages[0]!.workspacePickDone({ apps: ['notes'], cancelled: true }),
  ],
  ['the user chooses nothing', 'user', ({ pages }) => pages[0]!.workspacePickDone({ apps: [] })],
  ['nobody answers', 'timeout', () => vi.advanceTimersByTime(PICK_TTL_MS)],
  ['the overlay closes', 'system', ({ desktop }) => desktop.windows[0]!.window.destroy()],
  ['its page dies', 'system', ({ crashes }) => crashes[0]!()],
  ['something else is drawn', 'system', ({ cancelWorkspacePicker }) => cancelWorkspacePicker()],
])('ends when %s', async (_case, cancelledBy, act) => {
  // Precedes the run, so that the picker's time limit is set on the fake clock.
  vi.useFakeTimers()
  const picker = pickerForTests([window('Notes', 100)])
  const picked = picker.runWorkspacePicker()
  await picker.offered()
  act(picker)
  expect(await picked).toEqual({ available: true, cancelled: true, apps: [], names: [], cancelledBy })
})

test('releases another display when its page dies, and continues', async () => {
  const picker = pickerForTests([window('Notes', 100), window('Mail', 1500)], [laptop, monitor])
  const picked = picker.runWorkspacePicker()
  await picker.offered()
  picker.crashes[1]!()
  expect(picker.desktop.windows.map(({ facts }) => facts.destroyed)).toEqual([false, true])
  picker.pages[0]!.workspacePickDone({ apps: ['notes'] })
  expect(await picked).toMatchObject({ apps: ['notes'] })
})

test('ends when the page with the only windows dies', async () => {
  const picker = pickerForTests([window('Mail', 1500)], [laptop, monitor])
  const picked = picker.runWorkspacePicker()
  // The guide has no windows and gets no offer here, so the wait is for the second page.
  await soon.passes(() => expect(picker.pages[1]?.offer).toBeDefined())
  picker.crashes[1]!()
  // Checked before anything is awaited: the run is over as soon as the page dies.
  expect(picker.workspacePickerActive()).toBe(false)
  expect(await picked).toMatchObject({ cancelled: true, cancelledBy: 'system' })
})

test('a second choice ends the first and keeps its own overlays', async () => {
  const picker = pickerForTests([window('Notes', 100), window('Mail', 1500)], [laptop, monitor])
  const first = picker.runWorkspacePicker()
  await picker.offered()
  const second = picker.runWorkspacePicker()
  expect(await first).toMatchObject({ cancelled: true, cancelledBy: 'system' })
  await soon.passes(() => expect(picker.pages[2]?.offer).toBeDefined())
  // In order: the shared guide, the first run's extra overlay and the second run's, which must
  // survive the end of the first.
  expect(picker.desktop.windows.map(({ facts }) => facts.destroyed)).toEqual([false, true, false])
  // Ending the first run must not hide the guide after the second has made its offer there.
  expect(picker.pages[0]!.hidden).toBe(false)
  // A page of the first run is ignored now.
  picker.pages[1]!.workspacePickDone({ apps: ['notes'] })
  picker.pages[2]!.workspacePickDone({ apps: ['mail'] })
  expect(await second).toMatchObject({ apps: ['mail'] })
})

// Each case must also leave the picker inactive. The window at x 5000 lies far outside the laptop,
// so no target remains.
test.each<[string, DesktopWindow[], Partial<WindowPickerDeps>]>([
  ['there are no windows', [], {}],
  ['none can be seen', [window('Notes', 5000)], {}],
  ['Jarn ends', [window('Notes', 100)], { ensureOverlayWindow: () => null }],
  ['the system is no Mac', [window('Notes', 100)], { os: { name: 'win32' } }],
])('is unavailable when %s', async (_case, windows, more) => {
  const { runWorkspacePicker, workspacePickerActive } = pickerForTests(windows, [laptop], more)
  expect(await runWorkspacePicker()).toMatchObject({ available: false })
  expect(workspacePickerActive()).toBe(false)
})
