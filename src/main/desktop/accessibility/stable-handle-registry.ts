import type { ObservedElement } from './observed-element.ts'

const MAX_ENTRIES = 4096

/** The element behind a handle. */
export interface StableHandleRecord {
  pid: number
  handleId: string
  /** The element's native id, or else a signature of its appearance and its order among identical ones. */
  nativeId: string
  role: string | undefined
  label: string | undefined
  identifier: string | undefined
  /** The first and last capture that contained it, numbered across all processes. */
  firstSeen: number
  lastSeen: number
}

interface RegisteredElement extends ObservedElement {
  runtimeId?: string
  identifier?: string
}

/** A handle created here already includes its process id. */
const keyOf = (pid: number, handleId: string) =>
  handleId.startsWith(`sh_${pid}_`) ? handleId : `${pid}:${handleId}`
const nativeKeyOf = (pid: number, nativeId: string) => `${pid}\0${nativeId}`
const pidOf = (pid: number, { target }: RegisteredElement) =>
  Number.isFinite(target?.pid) ? target!.pid! : pid
const nativeIdOf = ({ handleId, runtimeId, target }: RegisteredElement) => handleId || runtimeId || target?.id

/** Whether an id is only a signature, which passes to another element once this one is gone. */
export const isSignature = (nativeId: string) => /^(?:sig|ident):/.test(nativeId)

function signatureOf({ identifier, role, tag, label }: RegisteredElement): string {
  return identifier ? `ident:${identifier}` : `sig:${role ?? tag ?? 'el'}:${label ?? ''}`
}

/** Builds an id for an element that has no native one. */
export function fallbackSignature(element: RegisteredElement, ordinal?: number): string {
  const base = signatureOf(element)
  const { x, y, index } = element
  if (Number.isFinite(ordinal)) return `${base}#${ordinal}`
  if (Number.isFinite(x) && Number.isFinite(y)) return `${base}@${Math.round(x!)},${Math.round(y!)}`
  return Number.isFinite(index) ? `${base}@idx:${Math.trunc(index!)}` : base
}

/** Gives each element an id that stays the same across captures. */
export class StableHandleRegistry {
  readonly maxEntries: number
  readonly #byKey = new Map<string, StableHandleRecord>()
  readonly #byNative = new Map<string, StableHandleRecord>()
  #nextSlot = 1
  #captures = 0

  constructor(maxEntries = MAX_ENTRIES) {
    this.maxEntries = maxEntries
  }

  get size(): number {
    return this.#byKey.size
  }

  registerElement(
    ownPid: number,
    element: RegisteredElement,
    { ordinal }: { ordinal?: number } = {},
  ): string {
    const pid = pidOf(ownPid, element)
    const { handleId: own, role = element.tag, label, identifier } = element
    const nativeId = nativeIdOf(element) || fallbackSignature(element, ordinal)
    const nativeKey = nativeKeyOf(pid, nativeId)
    const known = this.#recordOf(pid, own, nativeKey)
    if (known) {
      known.lastSeen = this.#captures
      return known.handleId
    }

    const handleId = own || `sh_${pid}_${this.#nextSlot++}`
    const seen = this.#captures
    const record = { pid, handleId, nativeId, role, label, identifier, firstSeen: seen, lastSeen: seen }
    this.#byKey.set(keyOf(pid, handleId), record)
    this.#byNative.set(nativeKey, record)
    if (this.#byKey.size > this.maxEntries) this.#forget(this.#byKey.keys().next().value!)
    return handleId
  }

  /** The ids of a capture's elements, in their order. */
  registerElements(pid: number, rows: readonly RegisteredElement[]): string[] {
    this.#captures++
    const counts = new Map<string, number>()
    return rows.map((row) => {
      if (nativeIdOf(row)) return this.registerElement(pid, row)
      const looks = nativeKeyOf(pidOf(pid, row), signatureOf(row))
      const ordinal = counts.get(looks) ?? 0
      counts.set(looks, ordinal + 1)
      return this.registerElement(pid, row, { ordinal })
    })
  }

  resolve(pid: number, handleId: string): StableHandleRecord | null {
    return this.#byKey.get(keyOf(pid, handleId)) ?? null
  }

  /** Returns the record of an element that has a native id. */
  find(ownPid: number, element: RegisteredElement): StableHandleRecord | undefined {
    const pid = pidOf(ownPid, element)
    return this.#recordOf(pid, element.handleId, nativeKeyOf(pid, element.target?.id ?? ''))
  }

  /** Forgets a process's elements. */
  invalidate(pid: number): void {
    for (const [key, record] of this.#byKey) if (record.pid === pid) this.#forget(key)
  }

  clear(): void {
    this.#byKey.clear()
    this.#byNative.clear()
  }

  /** Looks up by handle first, because a capture's elements are registered again with their handles. */
  #recordOf(pid: number, handleId: string | undefined, nativeKey: string): StableHandleRecord | undefined {
    const own = handleId ? this.#byKey.get(keyOf(pid, handleId)) : undefined
    return own ?? this.#byNative.get(nativeKey)
  }

  #forget(key: string): void {
    const { pid, nativeId } = this.#byKey.get(key)!
    this.#byKey.delete(key)
    this.#byNative.delete(nativeKeyOf(pid, nativeId))
  }
}
