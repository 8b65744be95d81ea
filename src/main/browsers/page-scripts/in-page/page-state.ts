// State that outlives one script. It lasts as long as the document, in the script world that stored it.
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { PageDialogNote } from '../contract.ts'

/** What a digest saw of one control. An action checks the control against it. */
interface ControlRecord {
  element: WeakRef<Element>
  label: string
  box: Frame
}

export interface PageRecords {
  document: string
  lastId: number
  ids: WeakMap<Element, string>
  controls: Map<string, ControlRecord>
  nav: number
  rev: number
  since: number
  changedAt: number
}

interface NodeRegistry {
  nextId: number
  byEl: WeakMap<Element, { nodeId: string; backendNodeId: number }>
  byId: Map<string, Element>
}

interface Stored {
  'jarn.tab.nonce': string
  'jarn.tab.records': PageRecords
  'jarn.bridge.registry': NodeRegistry
  'jarn.crew.dialogs': PageDialogNote[]
}

export const stored = <Key extends keyof Stored>(key: Key): Stored[Key] | undefined =>
  Reflect.get(globalThis, Symbol.for(key))

export function storeOnce<Key extends keyof Stored>(key: Key, create: () => Stored[Key]): Stored[Key] {
  const value = stored(key) ?? create()
  Reflect.set(globalThis, Symbol.for(key), value)
  return value
}
