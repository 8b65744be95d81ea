import { expect, test } from 'vitest'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import {
  computeTileRect,
  pickTiledApp,
  resolveTileTargetWindow,
  type TileTarget,
  type WindowPlacement,
} from './tile-plan.ts'
import { display, type Row, windowsForTests } from './windows.testing.ts'

test.each([
  ['co', ['Code', 'Console'], ''],
  ['code', ['Code', 'Console', 'Xcode'], 'Code'],
  ['visual studio code', ['Code', 'Mail'], 'Code'],
  ['word', ['1Password', 'Microsoft Word'], 'Microsoft Word'],
  ['studio', ['Studio One', 'Studio Two'], ''],
  [' ', ['Mail', 'Code'], 'Mail'],
  ['x', [], ''],
])('“%s” among %j means “%s”', (query, apps, name) => {
  expect(
    pickTiledApp(
      query,
      apps.map((app) => ({ app })),
    ),
  ).toBe(name)
})

test.each<[WindowPlacement, number[]]>([
  ['left', [0, 25, 755, 957]],
  ['right', [755, 25, 756, 957]],
  ['top', [0, 25, 1511, 478]],
  ['bottom', [0, 503, 1511, 479]],
  ['maximize', [0, 25, 1511, 957]],
  ['center', [227, 131, 1058, 746]],
])('%s is %j', (placement, frame) => {
  expect(Object.values(computeTileRect({ x: 0, y: 25, w: 1511, h: 957 }, placement))).toEqual(frame)
})

test.each<[TileTarget, number | undefined]>([
  [{ windowId: 42, pid: 7 }, 3],
  [{ windowId: 42 }, 42],
  [{ windowId: Number.NaN, app: 'notes' }, 3],
  [{ pid: 5, app: 'mail' }, 42],
  [{ app: 'nothing' }, undefined],
  [{}, 3],
])('%j is window %s', (target, id) => {
  const row = (window: Partial<DesktopWindow>) => ({ onScreen: true, ...window }) as DesktopWindow
  const windows = [
    row({ id: 1, pid: 7, app: 'Notes', overlay: true }),
    row({ id: 2, pid: 7, app: 'Notes', minimized: true }),
    row({ id: 3, pid: 7, app: 'Notes' }),
    row({ id: 42, pid: 9, app: 'Mail' }),
  ]
  expect(resolveTileTargetWindow(windows, target)?.id).toBe(id)
})

const changes = (asked: string[]) => asked.filter((line) => /^(?:raise|move)/.test(line))
const own: Row = { pid: process.pid, app: 'Jarn' }

test('the two front windows of an application share the display that has most of them', async () => {
  const desk = display(99, 9000, 1511, 982)
  const onDesk = Array.from({ length: 4 }, () => ({ x: 9000 }))
  const rows = [own, ...onDesk, { x: 1600 }, { x: 10 }, { x: 20 }, { x: 30 }]
  const displays = [display(1, 0, 1511, 982), display(2, 1511, 2560, 1440), desk]
  const { tileTwoWindows, asked } = windowsForTests('darwin', rows, {}, displays)
  expect(await tileTwoWindows('')).toEqual({ ok: true, app: 'Notes', moved: 2, left: 1 })
  expect(changes(asked)).toEqual([
    'movewindow 7 0 25 755 957 10 0 500 400 --id=7',
    'movewindow 7 755 25 756 957 20 0 500 400 --id=8',
  ])
})

test.each<[string, Row[], object]>([
  ['one-window', [own, {}, { x: 1600 }], { app: 'Notes' }],
  ['one-window', [{}, { minimized: true }, { onScreen: false }], { app: 'Notes' }],
  ['one-window', [{ minimized: true }], { app: 'Notes' }],
  ['not-running', [own, own], { app: 'notes' }],
  ['fullscreen', [{}, { y: 1 }], { app: 'Notes', moved: 1 }],
])('two windows aren’t tiled: %s', async (error, rows, facts) => {
  const answers = { movewindow: (args: string[]) => (args[6] === '1' ? { ok: false, error } : { ok: true }) }
  const { tileTwoWindows } = windowsForTests('darwin', rows, answers)
  expect(await tileTwoWindows('notes')).toEqual({ ok: false, moved: 0, left: 0, error, ...facts })
})

test('one window goes to a place on its own display', async () => {
  const { tileWindow, settings, asked } = windowsForTests('darwin', [own, { id: 42, x: 1600 }])
  const about = { placement: 'top', app: 'Notes', pid: 7, windowId: 42 }
  expect(await tileWindow({}, 'top')).toMatchObject({
    ok: true,
    ...about,
    targetRect: { x: 1511, y: 25, w: 2560, h: 707 },
  })
  expect(changes(asked)).toEqual(['movewindow 7 1511 25 2560 707 1600 0 500 400 --id=42'])
  expect(await tileWindow({}, 'middle' as never)).toEqual({ ok: false, placement: 'middle', error: 'usage' })
  expect(await tileWindow({ app: 'Mail' }, 'top')).toMatchObject({ error: 'not-running' })
  settings.setup = true
  expect(await tileWindow({}, 'top')).toMatchObject({ ok: false, error: 'setup-active' })
})
