export const CLIPBOARD_CATEGORIES = ['url', 'path', 'code', 'text'] as const
export type ClipboardCategory = (typeof CLIPBOARD_CATEGORIES)[number]

export interface ClipboardItem {
  id: string
  text: string
  /** The start of the text, on one line. */
  preview: string
  category: ClipboardCategory
  pinned: boolean
  /** Epoch milliseconds. */
  copiedAt: number
}

export interface ClipboardFilter {
  query?: string
  category?: 'all' | 'pinned' | ClipboardCategory
}

export type ClipboardCopyResult = { ok: true } | { ok: false; error: string }
