/*
 * Runs the real readers together against a practice Mac, with fixed answers for permissions and
 * some application lookups. The readers are created once and shared, and the tests depend on their
 * order: the text that the first one writes is what the second one selects. `mac.person` opens
 * applications, copies files and breaks single helper commands, while `capture` takes a dump,
 * registers its handles and returns the point to act on.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { createClipboard } from '../../../platform/chromium/clipboard.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { createDumpReader } from './dump-reader.ts'
import { createFocusedElementReader } from './focused-element.ts'
import { createFrontWindowReader } from './front-window.ts'
import { createReadHelper } from './helper-reads.ts'
import { elementCenter } from './observed-element.ts'
import { createPointQueries } from './point-queries.ts'
import { createSelectedTextReader } from './selected-text.ts'
import { createStableHandles } from './stable-handles.ts'
import { createTerminalTextReader } from './terminal-text.ts'

const mac = macForTests()
const reportError = vi.fn()
let reads: Awaited<ReturnType<typeof createReads>>

async function createReads() {
  const input = await inputOnMac(mac)
  const { runHelper, macBackend } = input
  const { ax, app } = macBackend()
  const readHelper = createReadHelper(input)
  // Each factory picks what it needs from this one object. Later entries win, so `reportError` is
  // the mock whatever the spreads contain.
  const deps = { ...input, ...ax, frontWindow: app.frontWindow, readHelper, reportError }
  const clipboard = createClipboard(mac.person)
  return {
    runHelper,
    clipboard,
    readFocusedElement: createFocusedElementReader(deps),
    frontWindowRect: createFrontWindowReader(deps),
    getTerminalText: createTerminalTextReader({
      ...deps,
      // Asks the helper directly, as the module for applications is not set up here.
      runningAppsDetailed: async () => JSON.parse((await runHelper(['runningapps'])).stdout),
    }),
    ...createStableHandles(),
    ...createPointQueries(deps),
    ...createDumpReader({
      ...deps,
      accessibilityTrusted: () => true,
      isBrowser: (app) => app === 'Browser',
      pointer: () => ({ x: 0, y: 0 }),
    }),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...createSelectedTextReader({
      ...deps,
      clipboard,
      synthCopyKeystroke: async () => JSON.parse((await runHelper(['keys', 'cmd+c'])).stdout).ok,
      getFrontmostAppInfo: async () => JSON.parse((await runHelper(['frontapp'])).stdout),
      // Nothing counts as the app itself, and the two lookups below supply neither an earlier
      // application nor a pid.
      isJarnApp: () => false,
      getLastUserFrontmostApp: () => null,
      pidOfRunningApp: async () => null,
    }),
  }
}

// Runs once for the whole file, so state inside the readers carries over from test to test.
beforeAll(async () => {
  reads = await createReads()
})
// `void` matters: Vitest calls a function returned from `beforeEach` as a cleanup, and a spy is a
// function.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => void reportError.mockClear())

/** Takes a capture and finds an element in it. */
async function capture(label: string) {
  // The dump is taken inside the repeated callback, so each attempt sees the screen anew and not a
  // list from before the application had opened.
  return soon.passes(async () => {
    const { elements } = await reads.elementsAtDetailed({ focusedWindow: true })
    // Registered before the element is handed out, because the first test later resolves its
    // `handleId`.
    reads.registerStableHandlesForCapture(elements)
    const element = elements.find((each) => each.label === label)
    expect(element, label).toBeDefined()
    return { elements, element: element!, at: elementCenter(element!)! }
  })
}

test('finds and focuses a field, and finds it again after its text has changed', async () => {
  await mac.person.call('openApp', { name: 'Notes' })
  // This element and its point are kept from before the edit, to be compared with the later
  // capture.
  const { element, at } = await capture('Note')
  expect(element).toMatchObject({ tag: 'textarea', ax: { role: 'AXTextArea' }, target: { source: 'ax' } })
  const hit = { ok: true, label: 'Note', tag: 'textarea' }
  await soon.passes(async () => expect(await reads.runHitTestDaemon(at)).toMatchObject(hit))
  await soon.passes(async () => {
    // A null frame throws at the destructuring, which counts as a failed attempt like any other.
    const { x, y, w, h } = (await reads.frontWindowRect())!
    expect([at.x > x, at.x < x + w, at.y > y, at.y < y + h]).toEqual([true, true, true, true])
  })

  expect(await reads.runAxSemanticDaemon(at, 'focus')).toMatchObject({ handled: true, result: { ok: true } })
  const field = { role: 'AXTextArea', label: 'Note', editable: true }
  await soon.passes(async () => expect(await reads.readFocusedElement()).toMatchObject(field))
  await reads.runAxSemanticDaemon(at, 'set-value', 'Bring a lamp')
  // The handle has to be resolved against a list taken after the edit, since the first list still
  // holds the old text.
  const again = await capture('Note')
  expect(again.element.value).toBe('Bring a lamp')
  // The old handle must lead to the same centre, although the field's value is different now.
  expect(await reads.resolveStableAxHandle(element.handleId!, again.elements)).toMatchObject({
    ok: true,
    ...at,
  })
})

test('reads the selection, by copying where necessary, and keeps copied files on the clipboard', async () => {
  // The focus has to come first, so that cmd+a selects the text of this field.
  await reads.runAxSemanticDaemon((await capture('Note')).at, 'focus')
  await reads.runHelper(['keys', 'cmd+a'])
  expect(await reads.getSelectedText()).toBe('Bring a lamp')

  const files = ['/Users/practice/one.txt', '/Users/practice/two.txt']
  await mac.person.call('copy', { files })
  // With the selection command dead, the text can only come from a copy, which would replace the
  // files that were just put on the clipboard.
  await mac.person.call('breakHelper', { command: 'selection', how: 'die' })
  expect(await reads.getSelectedText()).toBe('Bring a lamp')
  await mac.person.call('breakHelper', { command: 'selection', how: null })
  // The files must be back after that copy, in the same order.
  expect((await reads.clipboard.read()).files).toEqual(files)
})

test('reads a terminal', async () => {
  await mac.person.call('openApp', { name: 'Terminal' })
  // Used only to wait until the terminal shows up in a dump; the result is dropped.
  await capture('Command line')
  const shown = { app: 'Terminal', text: expect.stringContaining('robin') }
  await soon.passes(async () => expect(await reads.getTerminalText()).toMatchObject(shown))
})

test('returns in time when the helper hangs or dies, and continues with a new one', async () => {
  // Null mends the command again.
  const breakDump = (how: 'hang' | 'die' | null) => mac.person.call('breakHelper', { command: 'dump', how })
  // Both rounds use the same readers, so the second also shows that they recovered from the first.
  for (const how of ['hang', 'die'] as const) {
    await breakDump(how)
    // The break must surface as a rejection and not as an empty list, which would look like an
    // application without elements.
    await expect(reads.elementsAtDetailed({ frontApp: 'Terminal' })).rejects.toThrow()
    await breakDump(null)
    // Recovery is given time, and an empty list does not count as recovered.
    await soon.passes(async () => {
      expect((await reads.elementsAtDetailed({ frontApp: 'Terminal' })).elements).not.toEqual([])
    })
  }
})
