/*
 * Applies one write to the items, flushes it and builds the reply. The work runs inside
 * `store.withItems`, so no other change made through that queue falls between the edit and a
 * possible rollback. The reply carries the items only when the sender's copy may no longer match
 * the store.
 */
import type { MemoryWriteInput, MemoryWriteReply } from '../../../shared/ipc/memory.ts'
import { applyLocalWrite } from '../documents/local-write.ts'
import type { MemoryStore } from '../store/memory-store.ts'
import { dropForgottenBlobs, wipeStore } from '../store/wiping.ts'

function apply(store: MemoryStore, input: MemoryWriteInput): { differsFromSent: boolean } {
  // A purge ignores the other fields of the input.
  if (input.purge === true) {
    wipeStore(store)
    return { differsFromSent: false }
  }
  const { doc, changedA, changedB } = applyLocalWrite(store.currentDoc(), input, store.now())
  if (changedA) store.replaceDoc(doc, 'local')
  if (input.legacy === true) store.setMeta({ legacyImported: true })
  return { differsFromSent: changedB }
}

async function writeNow(
  store: MemoryStore,
  input: MemoryWriteInput,
): Promise<{ reply: MemoryWriteReply; changed: boolean }> {
  const before = store.currentDoc()
  const { legacyImported } = store.snapshot()
  const { differsFromSent } = apply(store, input)
  const written = store.currentDoc()
  try {
    await store.flush()
  } catch (error) {
    // Documents are compared by identity: the old one returns only if this write replaced it and
    // nothing has replaced it since. Otherwise a later change would be lost.
    if (written !== before && store.currentDoc() === written) store.replaceDoc(before, 'local')
    store.setMeta({ legacyImported })
    throw error
  }
  if (written.forgotten !== before.forgotten) dropForgottenBlobs(store)

  // A wipe of the user model may have changed the items during the flush.
  const mustAdopt = differsFromSent || store.currentDoc() !== written
  const { revision, items } = store.snapshot()
  return { reply: { ok: true, revision, ...(mustAdopt && { items }) }, changed: written !== before }
}

/** Resolves once the write is on disk. Otherwise the items are put back and it rejects. */
export const writeItems = (store: MemoryStore, input: MemoryWriteInput) =>
  store.withItems(() => writeNow(store, input))
