/*
 * Tests how the table picks a click route for each app, demotes routes that failed, and forgets
 * those demotions again. A settable clock drives expiry, and real files in a temporary folder
 * cover saving and loading.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createDeliveryPersistence, DELIVERY_MAX_APPS } from './delivery-file.ts'
import { createDeliveryTable } from './delivery-table.ts'

const folder = mkdtempSync(join(tmpdir(), 'delivery-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const DAYS_3 = 3 * 24 * 60 * 60 * 1000
let files = 0

/**
 * Each call gets its own file unless a path is passed, which is how a test plays a restart.
 */
function setUp({ path = join(folder, `${++files}/input-delivery.json`), at = 10 * DAYS_3 } = {}) {
  const clock = { at }
  const persistence = createDeliveryPersistence(path)
  const table = createDeliveryTable({ now: () => clock.at })
  table.attach(persistence)
  return { path, clock, persistence, table }
}

const press = (ok: boolean) => ({ route: 'ax', ok })
/**
 * The post itself succeeds either way; only seen tells whether the app reacted, and false demotes
 * the route.
 */
const post = (seen: boolean) => ({ route: 'pid', ok: true, seen })
const cursor = { route: 'hid', ok: true }

test('tries the cheapest route that the app honours', () => {
  const { table } = setUp()
  // With true as second argument the choice starts at ax instead of pid.
  expect([table.routeFor('Notes'), table.routeFor('Safari', true)]).toEqual(['pid', 'ax'])
  table.note('Notes', post(false))
  expect(table.routeFor('notes')).toBe('ax')
  table.note('NOTES', press(false))
  expect(table.routeFor('Notes')).toBe('cursor')
  expect(table.demotions()).toMatchObject([
    { app: 'notes', route: 'pid' },
    { app: 'notes', route: 'ax' },
  ])
  table.note('Safari', press(false))
  expect(table.routeFor('Safari', true)).toBe('pid')
  // A post that was seen lifts the pid demotion at once, although ax stays demoted for this app.
  table.note('Notes', post(true))
  expect(table.routeFor('Notes')).toBe('pid')
  table.note('', post(false))
  expect(table.snapshot()).toEqual({ notes: 'pid', safari: 'pid' })
})

test('retries a route after five clicks by a costlier one, or after three days', () => {
  const { table, clock } = setUp()
  table.note('Notes', post(false))
  // Four clicks leave the demotion in place; the fifth, after the loop, ends it.
  for (let click = 1; click < 5; click++) table.note('Notes', cursor)
  expect(table.routeFor('Notes')).toBe('ax')
  table.note('Notes', cursor)
  expect([table.routeFor('Notes'), table.demotions()]).toEqual(['pid', []])

  table.note('Mail', post(false))
  clock.at += DAYS_3
  // At exactly three days the demotion still holds; one millisecond more ends it.
  expect(table.routeFor('Mail')).toBe('ax')
  clock.at++
  expect(table.routeFor('Mail')).toBe('pid')
})

test('persists across a restart, and keeps what is learned while loading', async () => {
  const first = setUp()
  first.table.note('Notes', post(false))
  first.table.note('Mail', press(false))
  // Saving is not awaited by note, so the test polls until both rows can be read back.
  await soon.passes(async () => expect(await first.persistence.load()).toHaveLength(2))

  const { table, persistence } = setUp({ path: first.path, at: first.clock.at + DAYS_3 })
  // Noted right after attach, before the file can have been read. The row expected below has the
  // new time, so the loaded row for the same app did not replace it.
  table.note('Notes', post(false))
  table.note('Chess', press(false))
  await soon.passes(async () => expect(await persistence.load()).toHaveLength(3))
  expect(await persistence.load()).toEqual([
    { app: 'notes', route: 'pid', at: first.clock.at + DAYS_3, successes: 0 },
    { app: 'chess', route: 'ax', at: first.clock.at + DAYS_3, successes: 0 },
    { app: 'mail', route: 'ax', at: first.clock.at, successes: 0 },
  ])
  expect(table.routeFor('Mail', true)).toBe('pid')
})

test('loads only valid rows', async () => {
  const { path, persistence, table } = setUp()
  table.note('Notes', post(false))
  // Waits for the table's own write, which could otherwise land on top of the contents written
  // below.
  await soon.passes(() => readFileSync(path))
  const row = { app: 'mail', route: 'ax', at: 1, successes: 5 }
  // Each entry breaks one rule: a capital letter, an unknown route, a count above five, an extra
  // key, and no object at all.
  const bad = [
    { ...row, app: 'Mail' },
    { ...row, route: 'cursor' },
    { ...row, successes: 6 },
    { ...row, x: 1 },
    null,
  ]
  writeFileSync(path, JSON.stringify({ v: 1, demotions: [...bad, row] }))
  expect(await persistence.load()).toEqual([row])
  for (const text of ['{"v":1,"demotions":[', JSON.stringify({ v: 2, demotions: [row] })]) {
    writeFileSync(path, text)
    expect(await persistence.load()).toEqual([])
  }
})

test('evicts the app with the oldest demotion when full', () => {
  const { table, clock } = setUp()
  for (let app = 0; app < DELIVERY_MAX_APPS; app++) {
    clock.at++
    table.note(`app ${app}`, post(false))
  }
  clock.at++
  // A second, newer demotion for the app that had the oldest one. It makes app 1 the next to be
  // evicted.
  table.note('app 0', press(false))
  table.note('one more', post(false))
  // 200 apps remain, and app 0 has two demotions, which makes 201 rows.
  expect(table.demotions()).toHaveLength(DELIVERY_MAX_APPS + 1)
  // App 0 has lost both cheaper routes, app 1 was forgotten and starts afresh, and app 2 keeps its
  // demotion.
  expect([0, 1, 2].map((app) => table.routeFor(`app ${app}`))).toEqual(['cursor', 'pid', 'ax'])
})

test('remembers the route of an app’s last scroll', () => {
  const { table } = setUp()
  table.noteScroll('Notes', 'keys')
  // An empty app name is not recorded, as the snapshot shows.
  table.noteScroll('', 'keys')
  expect([table.scrollRouteFor('notes'), table.scrollRouteFor('Mail')]).toEqual(['keys', null])
  expect(table.scrollSnapshot()).toEqual({ notes: 'keys' })
})
