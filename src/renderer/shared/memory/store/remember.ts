/*
 * Turns a draft into an item, merges it with the stored list and writes the result. A repeated
 * statement takes over the id of the one already held, while older items that the new one replaces
 * are closed and stay in the list. `rememberDurably` wraps the immediate `remember` with the load
 * before it and the save after it, and checks at both points that the account and wipe count are
 * unchanged.
 */
import { currencyHorizonOf } from '../../../../shared/memory/currency.ts'
import { isCurrent, isStatement, type MemoryDraft, type MemoryItem } from '../../../../shared/memory/item.ts'
import { maskToldSecretsForUser } from '../../../../shared/memory/looks-secret.ts'
import { scopeOf } from '../../../../shared/memory/project.ts'
import { plainStatement } from '../../../../shared/memory/same-claim.ts'
import { newMemoryId, sanitize } from '../../../../shared/memory/sanitize.ts'
import { applySupersession } from '../../../../shared/memory/slots.ts'
import type { MemoryCache } from './memory-cache.ts'

const DEFAULT_SALIENCE = { explicit: 0.9, observation: 0.6, voice: 0.6, task: 0.4 }

function itemOf(draft: MemoryDraft, now: number): MemoryItem | null {
  // A draft that sets `staleAt`, even to null, keeps it. Otherwise a horizon of 1000 at time 5000
  // gives 6000.
  const horizon = draft.staleAt === undefined ? currencyHorizonOf(draft) : null
  const text = draft.kind === 'vocab' && !draft.text ? `"${draft.heard}" means "${draft.meant}"` : draft.text
  return sanitize({
    ...draft,
    id: draft.stableId || newMemoryId(),
    text: maskToldSecretsForUser(text),
    salience: draft.salience ?? DEFAULT_SALIENCE[draft.source],
    createdAt: now,
    validFrom: now,
    staleAt: horizon === null ? draft.staleAt : now + horizon,
  })
}

const restates = (item: MemoryItem, held: MemoryItem) =>
  (isStatement(item) || item.kind === 'vocab') &&
  (['kind', 'source', 'claimKey', 'deviceId', 'scope'] as const).every(
    (field) => held[field] === item[field],
  ) &&
  scopeOf(held.entities) === scopeOf(item.entities) &&
  isCurrent(held) &&
  (isStatement(item) ? plainStatement(held.text) === plainStatement(item.text) : held.text === item.text)

export function createRemember(cache: MemoryCache) {
  /** Does not wait for the write. Returns null when memory is off or the draft is refused. */
  function remember(draft: MemoryDraft): MemoryItem | null {
    const now = Date.now()
    const drafted = cache.memoryEnabled() && itemOf(draft, now)
    if (!drafted) return null
    const stored = cache.copyItems()
    // A statement that is saved again is refreshed and keeps its id.
    const same = draft.stableId ? undefined : stored.find((held) => restates(drafted, held))
    // The text and dates come from the new draft; the use count carries over, and a pin on either
    // side holds.
    const item = same
      ? { ...drafted, id: same.id, useCount: same.useCount, pinned: same.pinned || drafted.pinned }
      : drafted
    const others = stored.filter(({ id }) => id !== item.id)
    applySupersession(others, item, now)
    // An item that is no longer current keeps the end it already has.
    const replaced = others.find((other) => other.id === draft.supersedesId && isCurrent(other, now))
    if (replaced) Object.assign(replaced, { validTo: now, supersededBy: item.id })
    // Naming the id as required makes the write fail when the cap would drop the new item itself.
    return cache.writeMemory([...others, item], [item.id]) ? item : null
  }

  /** Resolves to the item only once it is saved, for the account that was current at the call. */
  async function rememberDurably(draft: MemoryDraft): Promise<MemoryItem | null> {
    const isOwned = cache.memoryMutationOwnership()
    await cache.memoryReady()
    const item = isOwned() && remember(draft)
    if (!item || !(await cache.memoryPersisted()) || !isOwned()) return null
    // Read back by id and text, since the list may have changed while the save was pending.
    return (
      cache.readMemory().find((held) => held.id === item.id && held.text === item.text && isCurrent(held)) ??
      null
    )
  }

  return { remember, rememberDurably }
}
