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
  /** Returns a copy of the value. */
  get(key: string): unknown
  has(key: string): boolean
  set(key: string, value: unknown): WriteResult
  delete(key: string): WriteResult
}

/** Values are held as JSON text, so that callers can't mutate a stored value. */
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

export interface KeyValueStores {
  /** Returns the same store for the same name. The file is read on first use. */
  open(name: string): KeyValueStore
}

/** Create one per folder: two stores on the same file would overwrite each other's values. */
export function createKeyValueStores(folder: string): KeyValueStores {
  const stores = new Map<string, KeyValueStore>()
  return {
    open(name) {
      const store = stores.get(name) ?? createStore(join(folder, `${name}.json`), name)
      stores.set(name, store)
      return store
    },
  }
}
