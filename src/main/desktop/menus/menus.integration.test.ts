/*
 * Drives the menu, mutation and UI map modules against a simulated Mac that has Notes and Terminal
 * open. One setup serves all the tests, so the document and the application in front carry over
 * from one test to the next. Tests act through the modules, or as the Mac's user through
 * `mac.person`, then read the result from the Notes page or the helper, not only from the module's
 * own answer.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createHelperChildren } from '../helper/helper-children.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { type ControlEvent, createControlHelper } from './control-helper.ts'
import { createDesktopMutator } from './desktop-mutator.ts'
import { createMenuBridge } from './menu-bridge.ts'
import { createMenus } from './menus.ts'
import { createRunningAppLookup } from './running-app.ts'
import { createUiMap } from './ui-map/ui-map.ts'

const mac = macForTests()
let menus: ReturnType<typeof createMenus>
let bridge: ReturnType<typeof createMenuBridge>
let mutator: ReturnType<typeof createDesktopMutator>
let control: ReturnType<typeof createControlHelper>
let map: ReturnType<typeof createUiMap>
let notes: { pid: number; windowId: number }

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

beforeAll(async () => {
  const input = await inputOnMac(mac)
  const appOf = createRunningAppLookup({
    os: input.os,
    // Runs the helper on each call and ignores `fresh`, so the lookup's second attempt for an
    // unknown pid reads the processes anew.
    runningAppsDetailed: async () => JSON.parse((await input.runHelperOnce(['runningapps'])).stdout),
    winDesktopSnapshot: async () => null,
  })
  menus = createMenus({ ...input, inputSignal: input.cancel.inputSignal, appOf })
  bridge = createMenuBridge({ os: input.os, menus, appOf })

  // The pack and the store supply no controls, so labels that a scan returns can't have come from
  // them.
  map = createUiMap({
    ...input,
    appOf,
    appVersion: async () => '',
    packControls: () => [],
    store: { record: () => 0, controlsFor: () => [] },
  })

  const children = createHelperChildren()
  mac.atEnd(() => children.killAllHelperChildren('test', { hard: true }))
  control = createControlHelper({ ...input, ...children })
  mutator = createDesktopMutator({
    ...input,
    // A busy machine may need longer than a user's Mac, also to start the helper.
    helperTransport: (request, timeoutMs) => control.helperTransport(request, 10 * timeoutMs),
    backgroundMutationEnabled: () => true,
  })

  await mac.person.call('setPermission', { permission: 'input', word: 'granted' })
  // The order matters: Terminal is opened last and so is in front when the first test expects it
  // as `frontBefore`.
  for (const name of ['Notes', 'Terminal']) await mac.person.call('openApp', { name })
  const { windows } = await mac.ask(['listwindows'])
  const { pid, id } = windows.find(({ app }: { app: string }) => app === 'Notes')
  notes = { pid, windowId: id }
})

/**
 * Gives 'closed' when nothing matches the selector. An empty property stays '', because `??`
 * replaces only null and undefined, so '' shows an open, empty document.
 */
const inNotes = (selector: string, property: string) =>
  mac.person.call('run', {
    script: `document.querySelector('[data-app=Notes] ${selector}')?.${property} ?? 'closed'`,
  })

test('opens a new document by its menu, and quits nothing', async () => {
  const { pid } = notes
  expect(await inNotes('textarea', 'value')).toContain('Shopping')
  expect(await menus.pressMenu(pid, ['File', 'New Note'])).toMatchObject({
    ok: true,
    pressed: true,
    frontBefore: { name: 'Terminal' },
    frontAfter: { name: 'Notes', pid },
    activated: true,
  })
  expect(await inNotes('textarea', 'value')).toBe('')

  // The title alone decides this, before the helper is asked to press anything.
  expect(await menus.pressMenu(pid, ['Notes', 'Quit Notes'])).toEqual({ ok: false, reason: 'quit-item' })
  expect(await bridge.menuPressBridge({ pid, path: ['Notes', 'Quit Notes'] })).toMatchObject({ ok: false })
  // No listed command matches "Print" in another spelling either, so the first press's answer is
  // returned with the title that was missing.
  expect(await menus.pressMenu(pid, ['File', 'Print'])).toEqual({
    ok: false,
    reason: 'not-found',
    missing: 'Print',
  })
  const { rows } = await bridge.menuListBridge({ pid })
  const titles = rows.map(({ path }) => path.join(' > '))
  expect(titles).toContain('File > New Note')
  expect(titles).not.toContain('Notes > Quit Notes')
  // Would read 'closed' if one of the refused commands had quit Notes after all.
  expect(await inNotes('textarea', 'value')).toBe('')
  expect((await mac.ask(['frontapp'])).pid).toBe(pid)
})

test('writes into a window behind the one in front, and saves it', async () => {
  // Puts Terminal in front, so that the changes below go to a window in the background.
  await mac.person.call('openApp', { name: 'Terminal' })
  expect(await mutator.probe(notes)).toEqual({ ok: true })
  const inspection = await mutator.inspect(notes)
  if (!inspection.ok) throw new Error(inspection.refusal)
  const { sequence, rows } = inspection
  // `target` is a row's index and means something only together with the `sequence` of the
  // inspection that listed the row.
  const change = { ...notes, sequence, target: rows.find(({ tag }) => tag === 'textarea')!.index }

  expect(await mutator.mutate({ ...change, action: 'set-value', text: 'Milk' })).toMatchObject({
    ok: true,
    receipt: { delivery: 'exact', focusDisturbed: false },
  })
  expect(await inNotes('textarea', 'value')).toBe('Milk')
  // Uses the same sequence again after a change. The save is checked on the page, which may show
  // it a little later.
  await mutator.mutate({ ...change, action: 'keys', keys: ['cmd+s'] })
  await soon(() => inNotes('main [role=status]', 'textContent')).toBe('Saved')
  expect((await mac.ask(['frontapp'])).name).toBe('Terminal')
  // Even a number ahead of the inspection's counts as stale, since it names no inspection that the
  // caller has seen.
  expect(await mutator.mutate({ ...change, sequence: sequence + 1, action: 'keys', text: 'x' })).toEqual({
    ok: false,
    refusal: 'stale-sequence',
  })
})

test('finds an application’s own buttons apart from the user’s content', async () => {
  const scan = await map.uiMapScanBridge({ pid: notes.pid })
  if (!scan.ok) throw new Error(scan.error)
  const labels = scan.controls.map(({ label }) => label)
  expect(labels).toEqual(expect.arrayContaining(['New note', 'Save']))
  // Comparing the matching labels with an empty list makes a failure show which ones slipped in.
  expect(labels.filter((label) => label.startsWith('Delete'))).toEqual([])
})

test('answers every caller when the helper hangs or dies, and keeps watching for the user', async () => {
  const events: ControlEvent[] = []
  const stopListening = control.onControlEvent((event) => events.push(event))
  // The pid given twice and the invalid -1 are accepted here, but the 'watch-lost' event below
  // names Notes just once.
  expect(await mutator.watch([notes.pid, notes.pid, -1])).toEqual({
    ok: true,
    tap: true,
    syntheticFocus: true,
  })

  const look = (timeoutMs: number) => control.helperTransport({ kind: 'window-inspect', ...notes }, timeoutMs)
  await mac.person.call('breakHelper', { command: 'control', how: 'hang' })
  // Two callers with very different limits wait for the same hung helper, and both must get an
  // answer.
  expect(await Promise.all([look(300), look(20_000)])).toEqual(['timeout', 'timeout'])
  // The helper has to work again before the watch can be replayed.
  await mac.person.call('breakHelper', { command: 'control', how: null })
  await soon.passes(() => expect(events.at(-1)).toMatchObject({ event: 'watch-replayed', tap: true }))
  expect(events[0]).toEqual({ event: 'watch-lost', pids: [notes.pid] })

  await mac.person.call('breakHelper', { command: 'control', how: 'die' })
  // A helper that dies is reported as 'ended', which callers can tell from the 'timeout' of one
  // that hangs.
  expect(await look(20_000)).toBe('ended')
  await mac.person.call('breakHelper', { command: 'control', how: null })
  expect(await look(20_000)).toMatchObject({ status: 'ok' })

  // Typing before the watch is replayed could go unnoticed, so this waits for it first.
  await soon.passes(() => expect(events.at(-1)).toMatchObject({ event: 'watch-replayed', tap: true }))
  // Brings Notes forward, so that the typed text reaches the watched process.
  await mac.person.call('openApp', { name: 'Notes' })
  await mac.person.call('typeText', { text: 'x' })
  await soon.passes(() => expect(events.at(-1)).toMatchObject({ event: 'user-input', pid: notes.pid }))
  stopListening()
})
