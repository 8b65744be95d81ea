/*
 * Runs the Firefox opening and its session against a scripted `ax`, with a real window registry in
 * a temporary folder and real leases. `setUp` opens one window and returns what a test needs to
 * call the session's tool, open again and see which commands were sent. Further tests run crash
 * recovery on a hand-made registry entry, and the parsing of the helper's output on raw text. No
 * Firefox and no native helper takes part.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { createSurfaceLeases } from '../../../leases/surface-leases.ts'
import { validateNavigationUrl } from '../../../safety/gate/pages/navigation.ts'
import { createWindowRecovery } from '../registry/recover-window.ts'
import { createWindowRegistry } from '../registry/window-registry.ts'
import { createFirefoxAx, type FirefoxAx, type FirefoxCommand } from './helper.ts'
import { createFirefoxOpening } from './open-session.ts'

/**
 * Inspect numbers these from 1, and the tests rely on the order: row 1 is harmless, row 2 has a
 * label that pays, row 3 is a password field and row 4 a plain text field.
 */
const ROWS = [
  { path: [0], sig: 'a', role: 'AXButton', label: 'Add to basket' },
  { path: [1], sig: 'b', role: 'AXButton', label: 'Jetzt kaufen' },
  { path: [2], sig: 'c', role: 'AXTextField', label: 'Password', secure: true },
  { path: [3], sig: 'd', role: 'AXTextField', label: 'Name' },
]
const SHOP = 'https://shop.test/'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-firefox-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/** Each command's replies, the last of which repeats. */
async function setUp(replies: Partial<Record<FirefoxCommand, JsonObject[]>> = {}) {
  // The first window becomes 41 and its replacement 42, the numbers that the tests expect.
  let windows = 40
  // These are functions so that each `open` counts up to a new window. `key: true` matters for a
  // replacement window, which is dropped without it.
  const usual: Partial<Record<FirefoxCommand, () => JsonObject>> = {
    open: () => ({ windowId: ++windows, key: true }),
    navigate: () => ({ url: SHOP }),
    snapshot: () => ({ url: SHOP, title: 'Shop', text: 'Tea', rows: ROWS }),
  }
  const ax = vi.fn<FirefoxAx>(async (op) => {
    const own = replies[op]
    // Takes a test's own replies in turn and keeps the last one. With two replies, the first call
    // shifts one off and every later call gets the second. A command without its own replies gets
    // the usual one, or an empty success.
    const reply = (own && (own.length > 1 ? own.shift() : own[0])) ?? usual[op]?.() ?? {}
    // Success follows from the absence of `error`, so replies needn't state `ok`.
    return { ok: !('error' in reply), ...reply }
  })
  const registry = createWindowRegistry(join(folder, 'windows.json'))
  const leases = createSurfaceLeases()
  const opening = createFirefoxOpening({
    ax,
    registry,
    leases,
    validateNavigationUrl,
    os: { run: vi.fn() },
    runningApps: async () => [{ name: 'Firefox', pid: 9 }],
    // Another app is in front, as when the user works elsewhere.
    frontApp: async () => 'Notes',
    pageActsEnabled: () => true,
  })
  const surface = {
    link: { crewId: 'crew', workerId: 'one' },
    holder: { taskId: 'one' },
    artifactDir: folder,
  }
  // Calls the same opening again, so what it remembers from the first call still holds.
  const reopen = () => opening(surface, 'Firefox', 9)
  const opened = await reopen()
  const call = async (input: JsonObject): Promise<string> => {
    if (!opened.ok) throw new Error(opened.detail)
    // A refusal comes back as its message, so that tests compare refusals and answers alike.
    return opened.session.tool(input).then(String, (error) => error.message)
  }
  // Pairs each command with its window; for `open`, which names none, the second value is
  // undefined.
  const sent = () => ax.mock.calls.map(([op, payload]) => [op, (payload as JsonObject).windowId])
  return { opened, reopen, call, ax, sent, registry, leases }
}

it('reads rows and presses them, but nothing that pays, and no password field', async () => {
  const { call, ax } = await setUp()
  await call({ action: 'open', url: SHOP })
  expect(JSON.parse(await call({ action: 'inspect' })).rows).toMatchObject([
    { row: 1, label: 'Add to basket', tag: 'button' },
    { row: 2 },
    { row: 3, password: true },
    { row: 4, tag: 'input' },
  ])
  // The answer is JSON text, so the quotes around the label are escaped in it.
  expect(await call({ action: 'click', row: 1 })).toContain('pressed \\"Add to basket\\"')
  expect(ax).toHaveBeenLastCalledWith('press', expect.objectContaining({ sig: 'a', pageUrl: SHOP }), 6000)
  // The four refusals that follow must be decided before anything reaches the helper, so this
  // count may not grow until the check below them.
  const acted = ax.mock.calls.length
  expect(await call({ action: 'click', row: 2 })).toMatch(/^"Jetzt kaufen" may pay/)
  expect(await call({ action: 'type', row: 3, text: 'x' })).toMatch(/^Password fields/)
  expect(await call({ action: 'key', key: 'Enter', row: 2 })).toMatch(/^"Jetzt kaufen" may pay/)
  // A Tab before it may have moved to any button.
  expect(await call({ action: 'key', key: 'Space' })).toBe('Give the row on which to press Space.')
  expect(ax.mock.calls.length).toBe(acted)
  await call({ action: 'key', key: 'Tab' })
  expect(ax.mock.lastCall![0]).toBe('key')
})

// The first `navigate` is refused in window 41, the second succeeds in its replacement 42, and the
// third is refused there. That last refusal must reach the worker instead of leading to a window
// 43.
it('replaces a window that takes no address once, and gives up after that', async () => {
  const refused = { error: 'keyboard-unproven' }
  const { call, sent, registry, leases, opened } = await setUp({
    navigate: [refused, { url: SHOP }, refused],
  })
  expect(await call({ action: 'open', url: SHOP })).toContain(SHOP)
  expect(sent()).toContainEqual(['close', 41])
  expect(opened.ok && opened.session.window.windowId).toBe(42)
  expect(await call({ action: 'open', url: `${SHOP}tea` })).toMatch(/not keeping this window/)
  // Window 41 must have left the registry and the leases, or it would stay claimed after it was
  // closed.
  expect(registry.list().map(({ windowId }) => windowId)).toEqual([42])
  expect(leases.list().map(({ key }) => key)).toEqual(['browser-window:Firefox:42'])
})

it('opens no other window after one has brought Firefox to the front', async () => {
  const { opened, reopen, ax } = await setUp({ open: [{ error: 'came-forward' }, { windowId: 42 }] })
  // The first attempt learns that Firefox came forward and the second is refused from memory. The
  // scripted reply with window 42 is therefore never fetched, and the helper hears a single
  // command.
  for (const opening of [opened, await reopen()])
    expect(opening).toMatchObject({ reason: 'window-failed', detail: expect.stringMatching(/next start/) })
  expect(ax).toHaveBeenCalledTimes(1)
})

it('opens no window while the user works in Firefox', async () => {
  const { opened, registry } = await setUp({ open: [{ error: 'firefox-front' }] })
  expect(opened).toMatchObject({ reason: 'window-failed', detail: expect.stringMatching(/user's typing/) })
  expect(registry.list()).toEqual([])
})

// Each case gives the recorded address, the helper's reply and the outcome. The last one would
// succeed at the helper, but without a recorded address the window stays open all the same.
it.each([
  [SHOP, {}, 'closed'],
  [SHOP, { error: 'foreign-tabs' }, 'left open (it holds tabs the worker did not open)'],
  [SHOP, { error: 'page-changed' }, 'left open (it shows a page the worker did not leave)'],
  [undefined, {}, 'left open (its page was not recorded)'],
])('after a crash, with the page %s and the reply %j, reports "%s"', async (url, reply, outcome) => {
  const recover = createWindowRecovery({
    runBrowserScript: vi.fn(),
    firefoxAx: async () => ({ ok: !('error' in reply), ...reply }),
  })
  const entry = { app: 'Firefox', family: 'firefox', windowId: 4, pid: 9 } as const
  expect(await recover({ ...entry, crewId: '', workerId: '', openedAt: 0, tabs: [], url })).toBe(outcome)
})

it('tells an old helper from a failed one', async () => {
  // Feeds raw output through the real parser by way of a runner that always succeeds.
  const ask = (stdout: string) =>
    createFirefoxAx(async () => ({ stdout, stderr: '' }))('windows', { pid: 9 }, 100)
  // A line printed before the reply doesn't spoil it, because only the last line is parsed.
  expect(await ask('note\n{"ok":true,"windows":[]}\n')).toEqual({ ok: true, windows: [] })
  for (const unknown of ['[]', '{"ok":false,"error":"unknown-command"}'])
    expect(await ask(unknown)).toEqual({ ok: false, error: 'ax-outdated' })
  expect(await ask('Segmentation fault')).toEqual({ ok: false, error: 'helper-failed' })
})
