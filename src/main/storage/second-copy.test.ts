/*
 * Damages stored files in several ways and checks that reads fall back on a second copy beside
 * them. Every access opens a new store or list, so no instance carries content over.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { createKeyValueStores } from './key-value-store.ts'
import { onLostStore } from './persistence-events.ts'
import { StoredList } from './stored-list.ts'

/**
 * The last case is valid JSON, so parsing alone would accept it; the check of the parsed type has
 * to reject it.
 */
const DAMAGE: [string, (text: string) => string][] = [
  ['cut in half', (text) => text.slice(0, text.length / 2)],
  ['zeroed', (text) => '\0'.repeat(text.length)],
  ['empty', () => ''],
  ['of another type', () => '7'],
]

let folder: string
const path = () => join(folder, 'store.json')
const inFolder = (text: string) =>
  readdirSync(folder).filter((name) => readFileSync(join(folder, name), 'utf8').includes(text))
const settings = () => createKeyValueStores(folder).open('store')
const list = () => new StoredList(path(), 'list')

beforeEach(() => {
  folder = tempFolder()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

it.each(DAMAGE)('reads what was saved last when the file is %s', (_name, damage) => {
  settings().set('blocked', ['/Users/ada/Diary'])
  writeFileSync(path(), damage(readFileSync(path(), 'utf8')))
  expect([settings().get('blocked'), settings().mayHaveLost('other')]).toEqual([['/Users/ada/Diary'], false])

  rmSync(path())
  list().write([{ id: 'earlier' }])
  list().write([{ id: 'erased next' }])
  list().write([])
  // Both list rows contain "er", and so does "/Users" from the settings above. An emptied list
  // must therefore leave none of them behind, in the copy either.
  expect(inFolder('er')).toEqual([])
  list().write([{ id: 'milk' }])
  writeFileSync(path(), damage(readFileSync(path(), 'utf8')))
  expect([list().read(), list().read()]).toEqual([[{ id: 'milk' }], [{ id: 'milk' }]])
})

it('reports a store once that is damaged together with its copy', async () => {
  const lost = vi.fn()
  const stop = onLostStore(lost)
  list().write([{ id: 'milk' }])
  // With both files broken there is nothing to fall back on, so the list reads as empty and the
  // loss is reported once despite two reads.
  for (const name of [path(), `${path()}.copy`]) writeFileSync(name, '[{')
  expect([list().read(), list().read()]).toEqual([[], []])
  await Promise.resolve()
  stop()
  expect(lost.mock.calls).toEqual([[path()]])
})
