import { randomUUID } from 'node:crypto'
import type { ClipboardCopyResult, ClipboardFilter, ClipboardItem } from '../../../shared/daily/clipboard.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { categorizeClipboardText } from './category.ts'

const ITEMS_MAX = 50
/** A longer text would cost more memory than its place in the history is worth. */
const TEXT_MAX = 50_000
const PREVIEW_MAX = 200

interface HistoryDeps {
  write(text: string): Promise<{ ok: boolean; error?: string }>
  /** Called with all entries after each change. */
  onChange(items: readonly ClipboardItem[]): void
}

/** The texts that the user has copied while Jarn ran, the newest first. */
export function createClipboardHistory({ write, onChange }: HistoryDeps) {
  let items: readonly ClipboardItem[] = []

  function change(next: readonly ClipboardItem[]): void {
    items = next
    onChange(items)
  }

  return {
    /** A text that is already there moves to the front. */
    add(text: string, copiedAt = Date.now()): void {
      if (!text.trim() || text.length > TEXT_MAX) return
      const known = items.find((item) => item.text === text)
      const item: ClipboardItem = {
        id: randomUUID(),
        text,
        preview: ellipsize(oneLine(text), PREVIEW_MAX),
        pinned: false,
        category: categorizeClipboardText(text),
        ...known,
        copiedAt,
      }
      const others = items.filter((each) => each !== known)
      let room = ITEMS_MAX - 1
      change([item, ...others.filter(({ pinned }) => pinned || room-- > 0)])
    },
    list({ query = '', category = 'all' }: ClipboardFilter = {}): ClipboardItem[] {
      const words = query.trim().toLowerCase()
      const isWanted = (item: ClipboardItem) =>
        category === 'all' || (category === 'pinned' ? item.pinned : item.category === category)
      return items.filter(
        (item) => isWanted(item) && `${item.text}\n${item.category}`.toLowerCase().includes(words),
      )
    },
    /** Returns whether there is such an entry. */
    pin(id: string, pinned: boolean): boolean {
      if (!items.some((item) => item.id === id)) return false
      change(items.map((item) => (item.id === id ? { ...item, pinned } : item)))
      return true
    },
    async copyBack(id: string): Promise<ClipboardCopyResult> {
      const item = items.find((each) => each.id === id)
      if (!item) return { ok: false, error: 'This entry is no longer in the history.' }
      const { ok, error = 'The text could not be copied.' } = await write(item.text)
      return ok ? { ok } : { ok, error }
    },
    remove(id: string): boolean {
      const left = items.filter((item) => item.id !== id)
      if (left.length === items.length) return false
      change(left)
      return true
    },
    /** Pinned entries stay. */
    clear: (): void => change(items.filter(({ pinned }) => pinned)),
    /** Pinned entries go too. */
    forget: (): void => change([]),
  }
}
