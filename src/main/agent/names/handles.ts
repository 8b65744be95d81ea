export interface WindowHandle {
  kind: 'window'
  app: string
  pid: number
  windowId: number
}

export interface TabHandle {
  kind: 'tab'
  app: string
  pid: number
  window: number
  tab: number
  /** How many tabs its window had when it showed this page. */
  tabCount?: number
  /** How many other tabs of that window had the same title. */
  twins?: number
  title: string
  url?: string
}

export interface SessionHandle {
  kind: 'session'
  app: string
  tty?: string
  /** The first process of the tab. A closed tab's tty can come back with another one. */
  shellPid?: number
  cwd?: string
  agent?: string
  sessionId?: string
  pid?: number
  window?: number
  tab?: number
}

export type HandleRecord = WindowHandle | TabHandle | SessionHandle
export type HandlePrefix = 'w' | 't' | 's'

/** Compares the strongest identifier that both readings have. */
function sameSession(a: SessionHandle, b: SessionHandle): boolean {
  if (a.sessionId && b.sessionId) return a.sessionId === b.sessionId
  if (a.shellPid && b.shellPid && a.shellPid !== b.shellPid) return false
  if (a.tty && b.tty) return a.tty === b.tty
  if (a.tty || b.tty || a.sessionId || b.sessionId) return false
  return a.app === b.app && a.pid === b.pid && a.window === b.window && a.tab === b.tab && a.cwd === b.cwd
}

function same(a: HandleRecord, b: HandleRecord): boolean {
  if (a.kind === 'window' && b.kind === 'window') return a.pid === b.pid && a.windowId === b.windowId
  if (a.kind === 'tab' && b.kind === 'tab') {
    return a.pid === b.pid && a.window === b.window && a.tab === b.tab && a.title === b.title
  }
  return a.kind === 'session' && b.kind === 'session' && sameSession(a, b)
}

/**
 * Short ids for windows, tabs and sessions. An id keeps its meaning across asks and is never reused,
 * but it resolves only in an ask that has read the thing again.
 */
export class Handles {
  readonly #records = new Map<string, HandleRecord>()
  readonly #counters = { w: 0, t: 0, s: 0 }
  /** Null until the first ask begins. */
  #live: Set<string> | null = null
  #previous = new Set<string>()

  beginAsk(preserveLive = false): void {
    if (this.#live?.size) this.#previous = new Set(this.#live)
    this.#live = new Set(preserveLive ? this.#live : [])
  }

  idFor(prefix: HandlePrefix, record: HandleRecord): string {
    const known = this.#find(record, prefix)
    const id = known ?? `${prefix}${++this.#counters[prefix]}`
    const url = record.kind === 'tab' && !record.url ? this.urlOf(id) : undefined
    const held = this.#records.get(id)
    const shellPid = record.kind === 'session' && held?.kind === 'session' ? held.shellPid : undefined
    this.#records.set(id, { ...(shellPid && { shellPid }), ...record, ...(url && { url }) })
    this.#live?.add(id)
    return id
  }

  get(id: string): HandleRecord | undefined {
    return this.#live && !this.#live.has(id) ? undefined : this.#records.get(id)
  }

  /** Returns the record even when this ask has not read it. */
  peek(id: string): HandleRecord | undefined {
    return this.#records.get(id)
  }

  urlOf(id: string): string | undefined {
    const record = this.#records.get(id)
    return record?.kind === 'tab' ? record.url : undefined
  }

  /** Returns the live id of a tab that has moved or changed its title since it had this id. */
  rebind(id: string): string | undefined {
    const stale = this.#records.get(id)
    if (stale?.kind !== 'tab' || this.get(id)) return undefined
    return this.liveIds().find((liveId) => {
      const tab = this.#records.get(liveId)
      if (tab?.kind !== 'tab' || tab.app !== stale.app) return false
      // Another tab that had the title keeps it when this one shows another page.
      return (
        (!!tab.title && !stale.twins && tab.title === stale.title) || (!!tab.url && tab.url === stale.url)
      )
    })
  }

  /** Makes the previous ask's ids live again, for when this ask's reading failed. */
  carry(prefix: HandlePrefix): string[] {
    const ids = [...this.#previous].filter((id) => id.startsWith(prefix) && this.#records.has(id))
    for (const id of ids) this.#live?.add(id)
    return ids
  }

  find(record: HandleRecord): string | undefined {
    return this.#find(record, '')
  }

  liveIds(): string[] {
    return [...(this.#live ?? [])]
  }

  /** Forgets the oldest ids that are not live, until at most `keep` remain. */
  prune(keep: number): void {
    for (const id of this.#records.keys()) {
      if (this.#records.size <= keep) return
      if (!this.#live?.has(id)) this.#records.delete(id)
    }
  }

  get size(): number {
    return this.#records.size
  }

  #find(record: HandleRecord, prefix: string): string | undefined {
    // Of two tabs that had the same tty, the later one is open.
    return [...this.#records].findLast(([id, held]) => id.startsWith(prefix) && same(held, record))?.[0]
  }
}
