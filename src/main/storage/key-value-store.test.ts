/*
 * Checks the key-value store against real files in a temporary folder. `launch` makes a fresh set
 * of stores with nothing in memory, so a second call in a test stands for a restart and reads what
 * the first left on the disk.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createKeyValueStores } from './key-value-store.ts'

let folder: string
let path: string
const launch = () => createKeyValueStores(folder).open

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-store-'))
  path = join(folder, 'jarn-desktop.json')
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

it('keeps every kind of JSON value for the next launch, in a private file', async () => {
  const store = launch()('jarn-desktop')
  // The computed key makes `__proto__` an entry of its own; written plainly it would concern the
  // prototype, and Object.entries would skip it.
  const values = {
    text: 'a\n"b"',
    zero: 0,
    no: false,
    list: [1, { a: null }],
    nothing: null,
    ['__proto__']: 'x',
  }
  for (const [key, value] of Object.entries(values)) expect(store.set(key, value)).toEqual({ ok: true })
  store.set('gone', 1)
  store.delete('gone')
  store.set('unset', 1)
  store.set('unset', undefined)
  // The mask leaves only the permission bits. The store asks for no mode, so this is the writer's
  // default.
  expect(statSync(path).mode & 0o777).toBe(0o600)

  const next = launch()('jarn-desktop')
  for (const [key, value] of Object.entries(values)) expect(next.get(key)).toEqual(value)
  expect([next.has('nothing'), next.has('gone'), next.has('unset')]).toEqual([true, false, false])
  expect(next.get('gone')).toBeUndefined()
})

it('shares one state among all handles of a name, and returns copies', async () => {
  const open = launch()
  const list = [1]
  open('jarn-desktop').set('list', list)
  list.push(2)
  ;(open('jarn-desktop').get('list') as number[]).push(3)
  expect(open('jarn-desktop').get('list')).toEqual([1])
  expect(open('other').get('list')).toBeUndefined()
})

// The list is valid JSON but no object, so it counts as damage too.
it.each(['{"a": 1', '[1, 2]', ''])('starts empty after damage and keeps the file: %j', async (text) => {
  writeFileSync(path, text)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const store = launch()('jarn-desktop')
  expect(store.get('a')).toBeUndefined()
  store.set('b', 2)
  const kept = readdirSync(folder).find((name) => /^jarn-desktop\.json\.invalid-\d+$/.test(name))
  expect(readFileSync(join(folder, kept!), 'utf8')).toBe(text)
  // The file also holds the mark of the damage, which lets the next launch report 'a' as possibly
  // lost.
  expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({ b: 2 })
  const next = launch()('jarn-desktop')
  expect([next.mayHaveLost('a'), next.mayHaveLost('b')]).toEqual([true, false])
  expect(warn).toHaveBeenCalledTimes(1)
})

it('never overwrites a file that it could not read', async () => {
  // A folder in the file's place makes reading fail with an error other than that of a missing
  // file, so both calls throw before anything is written.
  mkdirSync(path)
  const store = launch()('jarn-desktop')
  expect(() => store.get('a')).toThrow()
  expect(() => store.set('a', 2)).toThrow()
  rmSync(path, { recursive: true })
  writeFileSync(path, '{"a": 1}')
  // A failed load is not remembered, so the same store reads the file once it can.
  expect(store.get('a')).toBe(1)
})
