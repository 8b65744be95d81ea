import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { isCurrent, isStatement, type MemoryItem } from '../../../shared/memory/item.ts'
import { tracesOf } from '../../../shared/memory/statements.ts'
import { isStyleItem, STYLE_CLAIM_PREFIX } from '../../../shared/memory/style-item.ts'
import type { PageMemory } from '../memory/page-memory.ts'
import { parseStyleAsk } from './parse.ts'
import {
  DIMENSIONS,
  type Dimension,
  offerKey,
  parseStyleSentence,
  type StylePref,
  styleSentence,
} from './preferences.ts'

/** "0" switches the answer style off. */
const STYLE_MEMORY_KEY = PAGE_KEYS.styleOn.at

export const styleMemoryOn = (storage: Pick<Storage, 'getItem'>) => () =>
  storage.getItem(STYLE_MEMORY_KEY) !== '0'

export const DETACH_NOTICE_MS = 10 * 60_000

export interface DatedPref extends StylePref {
  at: number
}

export interface StyleState {
  /** Grows with every change, so that a prompt can tell the model which notes are out of date. */
  version: number
  prefs: DatedPref[]
  /** The last preference was dropped a short while ago. */
  detached: boolean
}

export type StyleMemory = Pick<
  PageMemory,
  'memoryEnabled' | 'readMemory' | 'rememberDurably' | 'forgetDurably'
>

/** The answer style: the saved preferences, with those of this run of the page laid over them. */
export class StyleInForce {
  readonly styleMemoryOn: () => boolean
  readonly #memory: StyleMemory
  /** Without a preference, the saved one is hidden. */
  readonly #session = new Map<Dimension, { at: number; pref?: DatedPref }>()
  #version = 0
  #signature = ''
  #emptiedAt = Number.NEGATIVE_INFINITY

  constructor(memory: StyleMemory, styleMemoryOn: () => boolean) {
    this.#memory = memory
    this.styleMemoryOn = styleMemoryOn
  }

  /** The newest first. */
  durableRows(): (DatedPref & { id: string })[] {
    return this.#memory
      .readMemory()
      .filter((item) => isStyleItem(item) && isCurrent(item) && !item.entities.project)
      .flatMap(({ id, claimKey, text, createdAt: at }) => {
        const dimension = DIMENSIONS.find((name) => claimKey === STYLE_CLAIM_PREFIX + name)
        const value = dimension && parseStyleSentence(dimension, text)
        return dimension && value ? { id, dimension, value, at } : []
      })
      .sort((a, b) => b.at - a.at)
  }

  currentStyle({ includeDurable = true } = {}): StyleState {
    if (!this.styleMemoryOn()) return { version: 0, prefs: [], detached: false }
    const saved = includeDurable ? this.durableRows() : []
    const prefs = DIMENSIONS.flatMap((dimension): DatedPref | [] => {
      const row = saved.find((pref) => pref.dimension === dimension)
      const held = this.#session.get(dimension)
      // Another window may have saved one since.
      return held && held.at >= (row?.at ?? 0) ? (held.pref ?? []) : (row ?? [])
    })
    const signature = offerKey(prefs)
    if (includeDurable && signature !== this.#signature) {
      this.#emptiedAt = signature ? Number.NEGATIVE_INFINITY : Date.now()
      this.#signature = signature
      this.#version++
    }
    const detached = prefs.length === 0 && Date.now() - this.#emptiedAt < DETACH_NOTICE_MS
    return { version: this.#version, prefs, detached }
  }

  applySessionStyle(prefs: readonly StylePref[]): void {
    const at = Date.now()
    for (const pref of prefs) this.#session.set(pref.dimension, { at, pref: { ...pref, at } })
  }

  /** Resolves to false when a saved preference could not be removed. It is then hidden until the page ends. */
  async detachStyle(which: 'all' | readonly Dimension[]): Promise<boolean> {
    const dimensions: readonly Dimension[] = which === 'all' ? DIMENSIONS : which
    // Records the style that is about to go, so that its end is noticed.
    this.currentStyle()
    for (const dimension of dimensions) this.#session.set(dimension, { at: Date.now() })
    this.currentStyle()
    const rows = this.durableRows().filter(({ dimension }) => dimensions.includes(dimension))
    // The agent loop saves "I prefer short answers" as any other fact. "My stack is Rust" and "I'm a senior
    // engineer" are more than a style.
    const items = this.#memory.readMemory()
    const facts = items.filter((item) => {
      const isFact = isStatement(item) && isCurrent(item) && !isStyleItem(item) && !item.entities.project
      const style = isFact ? parseStyleAsk(item.text) : null
      const isDropped = ({ dimension }: StylePref) =>
        dimension !== 'stack' && dimension !== 'skill' && dimensions.includes(dimension)
      return style?.standalone && style.prefs.every(isDropped)
    })
    let isForgotten = true
    for (const { id } of [...rows, ...facts.flatMap((fact) => [...tracesOf(fact, items), fact])])
      isForgotten = (await this.#memory.forgetDurably(id)) && isForgotten
    return isForgotten
  }

  /** Resolves to the rows whose write was confirmed. The other preferences stay in the session. */
  async commitStyle(prefs: readonly StylePref[], threadId?: string): Promise<MemoryItem[]> {
    const saved: MemoryItem[] = []
    for (const pref of this.styleMemoryOn() ? prefs : []) {
      const held = this.#session.get(pref.dimension)
      const item = await this.#memory.rememberDurably({
        kind: 'preference',
        text: styleSentence(pref),
        source: 'explicit',
        sourceLabel: 'You told Jarn how you like answers',
        claimKey: STYLE_CLAIM_PREFIX + pref.dimension,
        staleAt: null,
        threadId,
      })
      // The account may have changed, and the remaining preferences are not the new one's.
      if (!item) break
      saved.push(item)
      // The user may have asked for another value during the write.
      if (this.#session.get(pref.dimension) === held) this.#session.delete(pref.dimension)
    }
    return saved
  }

  clearSession(): void {
    this.#session.clear()
  }
}
