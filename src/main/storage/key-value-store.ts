import { basename, isAbsolute, join } from 'node:path'
import { asObject } from '../../shared/util/json.ts'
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
  /** Whether the key has no value because the file was damaged once. What protects the user stays closed then. */
  mayHaveLost(key: string): boolean
}

/** Written after damage, so that the next start still knows of it. */
const DAMAGED_KEY = 'storage.damaged'

/** Values are held as JSON text, so that callers can't mutate a stored value. */
function valuesIn(text: string): Map<string, string> {
  const values = asObject(JSON.parse(text))
  if (!values) throw new Error('it holds no object')
  return new Map(Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)]))
}

function createStore(path: string, name: string): KeyValueStore {
  const file = new DurableFile(path, { store: name })
  let loaded: Map<string, string> | undefined

  function load(): Map<string, string> {
    loaded ??= file.read(valuesIn) ?? startAnew()
    return loaded
  }

  function save(values: Map<string, string>): WriteResult {
    const lines = Array.from(values, ([key, text]) => `  ${JSON.stringify(key)}: ${text}`)
    return file.write(`{\n${lines.join(',\n')}\n}\n`)
  }

  function startAnew(): Map<string, string> {
    const values = new Map(file.isLost ? [[DAMAGED_KEY, 'true']] : [])
    if (file.isLost) save(values)
    return values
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
    mayHaveLost: (key) => load().has(DAMAGED_KEY) && !load().has(key),
  }
  return store
}

export interface KeyValueStores {
  /**
   * Returns the same store for the same name, which is that of a file in the folder or a whole path. The file is read
   * on first use.
   */
  open(name: string): KeyValueStore
}

/** Create one per folder: two stores on the same file would overwrite each other's values. */
export function createKeyValueStores(folder: string): KeyValueStores {
  const stores = new Map<string, KeyValueStore>()
  return {
    open(name) {
      const path = isAbsolute(name) ? name : join(folder, `${name}.json`)
      const store = stores.get(path) ?? createStore(path, basename(path, '.json'))
      stores.set(path, store)
      return store
    },
  }
}
