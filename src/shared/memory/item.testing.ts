import type { MemoryItem } from './item.ts'
import { sanitize } from './sanitize.ts'

export const CREATED_AT = Date.UTC(2026, 0, 15, 12)

/** An explicit fact whose id is its text, unless the fields say otherwise. */
export const memoryItem = (text: string, fields: Partial<MemoryItem> = {}): MemoryItem =>
  sanitize({ id: text, kind: 'fact', text, source: 'explicit', createdAt: CREATED_AT, ...fields })!
