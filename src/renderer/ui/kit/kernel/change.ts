import { sameValue } from './equality.ts'
import type { Context } from './primitive.ts'
import { changeSource, type Source, trackSources, withSource } from './source.ts'

/** What a control knows about a change. Controls add fields of their own, such as the thumb that was dragged. */
export interface ChangeRequest {
  reason: string
  event?: Event | undefined
  source?: Source
}

interface CommitDetails extends ChangeRequest {
  source: Source
}

/** The second argument of a page's change callback. */
export interface ChangeDetails extends CommitDetails {
  canceled: boolean
  /** Refuses the change. */
  cancel(): void
}

const callbackOf = (options: object, key: string, kind: 'Change' | 'Commit') => {
  const callback = (options as Record<string, unknown>)[`on${key[0]!.toUpperCase()}${key.slice(1)}${kind}`]
  return typeof callback === 'function' ? callback : undefined
}

function commitDetails(request: ChangeRequest): CommitDetails {
  return { ...request, source: request.source ?? changeSource(request.reason, request.event) }
}

function changeDetails(request: ChangeRequest): ChangeDetails {
  const details = {
    ...commitDetails(request),
    canceled: false,
    cancel: () => {
      details.canceled = true
    },
  }
  return details
}

/** Writes to the console while the instance's `debug` option is on. */
export function log(
  context: { id: string; options(): object },
  key: string,
  value: unknown,
  details: object,
) {
  if ((context.options() as { debug?: boolean }).debug) console.debug(context.id, key, value, details)
}

/**
 * Returns the function that every change of an instance's state goes through. It asks the page's callback, which may
 * cancel, and writes the state only when the page doesn't control the key. It returns whether the change went through.
 */
export function createChange<State extends object>(context: Context<object, State>) {
  type Key = keyof State & string
  trackSources()
  const { store, options } = context
  /** What was asked of a page that controls the key. */
  const requested = new Map<Key, { value: unknown; source: Source }>()
  const asked = new Map<Key, number>()
  const changing = new Map<Key, unknown>()

  context.onOptions((synced) => {
    let source: Source | undefined
    for (const [key, request] of requested) {
      if (!Object.hasOwn(synced, key)) continue
      if (sameValue(synced[key], request.value)) source = request.source
      requested.delete(key)
    }
    return source
  })

  return function change<K extends Key>(key: K, value: State[K], request: ChangeRequest): boolean {
    const isNested = changing.has(key)
    const outer = changing.get(key)
    if (isNested && sameValue(outer, value)) return false
    const ask = (asked.get(key) ?? 0) + 1
    asked.set(key, ask)
    if (sameValue(store.get()[key], value)) return false

    const details = changeDetails(request)
    log(context, key, value, details)
    const isControlled = (options() as Record<string, unknown>)[key] !== undefined
    changing.set(key, value)
    try {
      withSource(details.source, () => {
        callbackOf(options(), key, 'Change')?.(value, details)
        if (!details.canceled && !isControlled && asked.get(key) === ask)
          store.set({ [key]: value } as unknown as Partial<State>)
      })
    } finally {
      if (isNested) changing.set(key, outer)
      else changing.delete(key)
    }
    if (details.canceled) return false
    if (isControlled) requested.set(key, { value, source: details.source })
    return true
  }
}

/** Returns the function that tells the page that a gesture has ended with a value. */
export function createCommit<State extends object>(context: Context<object, State>) {
  trackSources()
  return (key: keyof State & string, value: unknown, request: ChangeRequest) => {
    const details = commitDetails(request)
    withSource(details.source, () => callbackOf(context.options(), key, 'Commit')?.(value, details))
  }
}
