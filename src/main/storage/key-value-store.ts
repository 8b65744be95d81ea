import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { asObject, parseJson } from '../../shared/util/json.ts'
import { moveAside } from './atomic-files.ts'
import { errorCode } from './disk-full.ts'
import { DurableFile, type WriteResult } from './durable-file.ts'

/**
 * Small JSON values by key, in one file. Every operation is synchronous. Reads and writes throw while the
 * file is there but can't be read; a value that could not be written yet is kept and tried again.
 */
export interface KeyValueStore {
  /** The caller's own copy of the value. */
  get(key: string): unknown
  has(key: string): boolean
  set(key: string, value: unknown): WriteResult
  delete(key: string): WriteResult
}

/** Values are held as JSON text, so that nobody changes a stored value from outside. */
function readValues(path: string): Map<string, string> {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return new Map()
    throw error
  }
  const values = asObject(parseJson(text))
  if (values) return new Map(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)]))
  const kept = moveAside(path)
  console.warn(
    `[jarn-durable] ${basename(path)} is damaged; starting empty and keeping it as ${basename(kept)}`,
  )
  return new Map()
}

function createStore(path: string, name: string): KeyValueStore {
  const file = new DurableFile(path, { store: name })
  let loaded: Map<string, string> | undefined

  function load(): Map<string, string> {
    loaded ??= readValues(path)
    return loaded
  }

  function save(values: Map<string, string>): WriteResult {
    const lines = Array.from(values, ([key, text]) => `  ${JSON.stringify(key)}: ${text}`)
    return file.write(`{\n${lines.join(',\n')}\n}\n`)
  }

  const store: KeyValueStore = {
    get(key) {
      const text = load().get(key)
      return text === undefined ? undefined : JSON.parse(text)
    },
    has: (key) => load().has(key),
    set(key, value) {
      const text = JSON.stringify(value)
      if (text === undefined) return store.delete(key)
      const values = load()
      if (values.get(key) === text) return file.flush()
      return save(values.set(key, text))
    },
    delete(key) {
      const values = load()
      return values.delete(key) ? save(values) : file.flush()
    },
  }
  return store
}

let folder: string | undefined
const stores = new Map<string, KeyValueStore>()

/** Called once at start-up with the user data folder. */
export function configureKeyValueStores(userData: string): void {
  folder = userData
}

/** Everyone who opens a name gets the same store. */
export function openKeyValueStore(name: string): KeyValueStore {
  if (folder === undefined) throw new Error(`The store "${name}" was opened before its folder was set`)
  const path = join(folder, `${name}.json`)
  let store = stores.get(path)
  if (!store) {
    store = createStore(path, name)
    stores.set(path, store)
  }
  return store
}
