/*
 * Builds a page memory for tests, with a `Map` as page storage and recall sources that return
 * nothing unless a test overrides them.
 */
import { onTestFinished } from 'vitest'
import { createPageMemory } from './page-memory.ts'
import type { RecallSources } from './recall/memory-for-ask.ts'
import type { PageStorage } from './store/backing.ts'
import type { MemoryBridge } from './store/bridge-backing.ts'

/**
 * Pass in a `Map` to fill the storage beforehand or to inspect it afterwards.
 */
export function testStorage(stored = new Map<string, string>()): PageStorage {
  return {
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => void stored.set(key, value),
    removeItem: (key) => void stored.delete(key),
  }
}

const NO_SOURCES: RecallSources = {
  userModelLines: () => [],
  roadmapProjects: () => [],
  matchRoadmapProject: () => null,
  resolveProjectName: () => null,
}

/** A page's memory. Without a bridge it keeps its items in the storage. */
export function testPageMemory({
  bridge,
  storage = testStorage(),
  sources,
}: {
  bridge?: MemoryBridge
  storage?: PageStorage
  sources?: Partial<RecallSources>
} = {}) {
  const memory = createPageMemory({ bridge, storage, sources: { ...NO_SOURCES, ...sources } })
  // Registers the clean-up with the running test, so call this from within one.
  onTestFinished(memory.dispose)
  return memory
}
