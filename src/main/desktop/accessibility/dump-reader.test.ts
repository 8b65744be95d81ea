import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { AX_CONTROL_CAP } from './completeness.ts'
import { createDumpReader, looksLikeLazyBrowserShell, windowRowsAround } from './dump-reader.ts'
import { AX_DUMP_BUDGET_MS, HUNG_APP_BUDGET_MS, HUNG_APP_MS } from './hung-apps.ts'

let log: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  log = vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

const NOTE = { tag: 'textarea', label: 'Note', value: 'Milk', x: 10, y: 20, w: 300, h: 200 }

function setUp({ system = 'darwin' as SystemName, trusted = true } = {}) {
  const clock = { now: 1000 }
  const readHelper = vi.fn(async (_args: readonly string[], _options: object) =>
    JSON.stringify({ ok: true, elements: [NOTE], partial: false, ms: 40 }),
  )
  const reader = createDumpReader({
    os: { name: system },
    readHelper,
    accessibilityTrusted: () => trusted,
    isBrowser: (app) => app === 'Browser',
    pointer: () => ({ x: 0, y: 0 }),
    now: () => clock.now,
  })
  return { ...reader, readHelper, clock }
}

const asked = ({ readHelper }: ReturnType<typeof setUp>) => readHelper.mock.lastCall![0].slice(3)

test('reads an element with its box, value and target', async () => {
  const { elementsAtDetailed, readHelper } = setUp()
  const target = { source: 'ax', id: '5:1', pid: 7 }
  const far = { tag: 'button', label: 'x'.repeat(200), x: 5, y: 5, w: 0, h: 10, win: 1, target }
  const nameless = { tag: 'slider', label: null }
  const windows = [{ pid: 7 }, { pid: 8 }]
  readHelper.mockResolvedValue(
    JSON.stringify({ elements: [NOTE, far, nameless], partial: true, ms: 900, windows }),
  )
  expect(await elementsAtDetailed()).toEqual({
    elements: [
      {
        index: 0,
        tag: 'textarea',
        label: 'Note',
        value: 'Milk',
        bbox: { x: 10, y: 20, w: 300, h: 200 },
        inViewport: true,
      },
      {
        index: 1,
        tag: 'button',
        label: 'x'.repeat(120),
        bbox: { x: 5, y: 5, w: 0, h: 10 },
        inViewport: false,
        target,
        ax: { elsewhere: 'app' },
      },
      { index: 2, tag: 'slider', label: '', bbox: { x: 0, y: 0, w: 0, h: 0 }, inViewport: false },
    ],
    partial: true,
    ms: 900,
    completeness: { complete: false, reasons: ['deadline'], omissionsReported: false },
  })
  expect(log.mock.calls).toEqual([['[jarn-ax-dump] ok=1 ms=0 rows=3 partial=1 via=front platform=darwin']])
})

test('keeps the lines of a document when text is asked for, and cuts no emoji in half', async () => {
  const { elementsAtDetailed, readHelper } = setUp()
  const value = 'Milk\n'.repeat(400)
  const party = { ...NOTE, tag: 'button', label: `${'x'.repeat(119)}🎉` }
  readHelper.mockResolvedValue(JSON.stringify({ elements: [{ ...NOTE, value }, party] }))
  const [document, button] = (await elementsAtDetailed({ textMax: 1500 })).elements
  expect(document?.value).toBe(value.slice(0, 1499))
  expect(button?.label).toBe('x'.repeat(119))
  expect((await elementsAtDetailed()).elements[0]?.value).not.toContain('\n')
})

test.each([
  ['darwin', { focusedWindow: true, textMax: 500 }, ['--focused-window', '--text-max=500'], 'focused-window'],
  ['darwin', { pid: 12, hwnd: 7 }, ['--pid=12'], 'pid'],
  ['darwin', { focusedWindow: true, scrolled: true }, ['--focused-window', '--scrolled'], 'focused-window'],
  ['win32', { pid: 12, hwnd: 7, textMax: 500 }, ['--hwnd=7'], 'hwnd'],
  ['win32', { pid: -1 }, [], 'front'],
] as const)('targets the read on %s by %o', async (system, options, args, via) => {
  const desk = setUp({ system })
  await desk.elementsAtDetailed(options)
  expect(asked(desk)).toEqual(args)
  expect(log.mock.lastCall?.[0]).toContain(`via=${via} platform=${system}`)
})

test('gives a hung application less time, until it answers or the penalty expires', async () => {
  const { elementsAtDetailed, recentDumpKills, readHelper, clock } = setUp()
  const budget = () => readHelper.mock.lastCall![0][1]
  const normal = `--budget-ms=${AX_DUMP_BUDGET_MS}`
  const short = `--budget-ms=${HUNG_APP_BUDGET_MS}`
  const hang = (facts: object = { killed: true }) => {
    readHelper.mockRejectedValueOnce(new HelperRunError('too late', facts))
    return expect(elementsAtDetailed({ frontApp: 'Mail' })).rejects.toThrow('too late')
  }
  await hang()
  expect(budget()).toBe(normal)
  expect(log.mock.lastCall?.[0]).toContain('ok=0 ms=0 rows=0 partial=0')
  await elementsAtDetailed({ frontApp: 'Notes', quiet: true })
  expect(budget()).toBe(normal)
  await elementsAtDetailed({ frontApp: Promise.resolve(' mail '), quiet: true })
  expect(budget()).toBe(short)
  await elementsAtDetailed({ frontApp: 'Mail', quiet: true })
  expect(budget()).toBe(normal)
  await hang({ reason: 'timeout' })
  await elementsAtDetailed({ frontApp: 'Mail', quiet: true })
  expect(budget()).toBe(short)
  await hang()
  expect(recentDumpKills()).toBe(3)
  clock.now += HUNG_APP_MS
  await elementsAtDetailed({ frontApp: 'Mail', quiet: true })
  expect(budget()).toBe(normal)
  expect(log).toHaveBeenCalledTimes(3)
})

const building = { elements: [{ tag: 'button', label: 'Back' }], incomplete: ['tree-unhealthy'] }

test.each([
  ['darwin', building, 'Note', 2],
  // A small window, or a browser's dialog, has nothing more to come.
  ['darwin', { elements: building.elements }, 'Back', 1],
  ['win32', { elements: building.elements }, 'Note', 2],
] as const)('reads a browser window on %s again after %j', async (system, first, label, reads) => {
  const { elementsAtDetailed, readHelper } = setUp({ system })
  readHelper.mockResolvedValueOnce(JSON.stringify(first))
  const { elements, completeness } = await elementsAtDetailed({ frontApp: 'Browser' })
  expect([elements[0]?.label, completeness.complete]).toEqual([label, true])
  expect(readHelper).toHaveBeenCalledTimes(reads)
})

test('says that elements are missing when a browser never builds its page', async () => {
  const { elementsAtDetailed, readHelper } = setUp({ system: 'win32' })
  readHelper.mockResolvedValue(JSON.stringify({ elements: building.elements }))
  expect(await elementsAtDetailed({ frontApp: 'Browser' })).toMatchObject({
    elements: [{ label: 'Back' }],
    completeness: { reasons: ['tree-unhealthy'] },
  })
})

test('distinguishes a window without elements from one that may not be read', async () => {
  const empty = '{"elements":[],"partial":false}'
  const allowed = setUp()
  allowed.readHelper.mockResolvedValue(empty)
  expect(await allowed.elementsAtDetailed()).toMatchObject({ elements: [], completeness: { complete: true } })
  const refused = setUp({ trusted: false })
  refused.readHelper.mockResolvedValue(empty)
  await expect(refused.elementsAtDetailed()).rejects.toThrow('not-trusted')
})

test('keeps the rows around the pointer when there are too many', async () => {
  const { elementsAtDetailed, readHelper } = setUp()
  const cells = Array.from({ length: AX_CONTROL_CAP + 2 }, (_, at) => {
    return { tag: 'cell', label: `${at}`, x: 0, y: 20 * (AX_CONTROL_CAP + 2 - at), w: 10, h: 10 }
  })
  readHelper.mockResolvedValue(
    JSON.stringify([...cells, { tag: 'text', label: 'Total', x: 0, y: 0, w: 1, h: 1 }]),
  )
  const { elements, completeness } = await elementsAtDetailed()
  expect([elements.length, elements[0]?.label, elements.at(-1)?.label]).toEqual([
    AX_CONTROL_CAP + 1,
    '2',
    'Total',
  ])
  expect(completeness.reasons).toEqual(['node-cap'])
})

test('ranks a row on the next line as further away than one on the same line', () => {
  const at = (label: string, x: number, y: number) => ({ label, x, y, w: 0, h: 0 })
  const rows = [at('below', 0, 10), { label: 'nowhere' }, at('along', 39, 0), at('as far', 0, -10)]
  const kept = (cap: number, anchor?: object) => windowRowsAround(rows, cap, anchor).map(({ label }) => label)
  expect(kept(1, { x: 0, y: 0 })).toEqual(['along'])
  expect(kept(2, { x: 0, y: 0 })).toEqual(['below', 'along'])
  expect(kept(2)).toEqual(['below', 'nowhere'])
  expect(kept(9, { x: 0, y: 0 })).toHaveLength(4)
})

test.each([
  [[], true, false],
  [['button', 'text'], true, true],
  [['button', 'text'], false, false],
  [['button'], false, true],
  [['button', 'webarea'], true, false],
  [Array<string>(20).fill('button'), false, false],
])('decides whether rows %o are only a window frame (browser: %s)', (tags, browser, expected) => {
  expect(
    looksLikeLazyBrowserShell(
      tags.map((tag) => ({ tag })),
      browser,
    ),
  ).toBe(expected)
})
