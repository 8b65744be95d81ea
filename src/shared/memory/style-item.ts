import type { MemoryItem } from './item.ts'

export const STYLE_CLAIM_PREFIX = 'style:'

/** Whether the item is a saved answer style. */
export const isStyleItem = ({ kind, claimKey }: MemoryItem): boolean =>
  kind === 'preference' && claimKey?.startsWith(STYLE_CLAIM_PREFIX) === true
