/*
 * Turns the commits in the candidates' folders into memories, and records for each folder how far
 * it has come. A run takes the folders one after another, reads the commits since the stored sha,
 * groups them into stretches and remembers these from the oldest on. The stored sha and time move
 * on only when a stretch has been remembered or was seen before, so a failed or unfinished one is
 * met again at a later check.
 */
import type { MemoryDraft } from '../../../../../../shared/memory/item.ts'
import { presentFields } from '../../../../../../shared/util/present.ts'
import { normaliseCommit, worthRemembering } from './commits.ts'
import { gitHistoryStore, type PageStorage, type ProjectProgress, progressOf } from './store.ts'
import { STRETCH_GAP_MS, signatureFile, stretchesOf, stretchFingerprint, stretchText } from './stretches.ts'

const MAX_PROJECTS_PER_CHECK = 6
const DUE_AFTER_MS = 30 * 60_000
/**
 * A lease that was never given back, as when the page closes during a check, lapses after a
 * minute.
 */
const LEASE_MS = 60_000

interface Project {
  path: string
  name?: string
}

export interface GitHistoryDeps {
  storage: PageStorage
  /** The scope of the memory that is written. */
  account(): string
  memoryEnabled(): boolean
  /** Resolves to whether the memory is on disk. */
  remember(draft: MemoryDraft): Promise<boolean>
  /** The folders of coding sessions, then of terminals, then of the roadmap's projects. */
  candidates(): readonly Project[]
  refreshMirrors(): void
  getGitSince(
    path: string,
    sinceSha?: string,
  ): Promise<{ ok: boolean; commits: { otherAuthor?: string }[]; changedFiles: string[] }>
  now?(): number
}

/** Returns a check that saves one memory for each finished stretch of commits in the user's projects. */
export function createGitHistoryCheck({ now = Date.now, ...deps }: GitHistoryDeps) {
  let running = false

  async function checkOneProject({ path, name }: Project, reason: string): Promise<void> {
    // Kept for the whole check and compared again before each stretch, so that commits read under
    // one account are not remembered under another.
    const account = deps.account()
    const store = gitHistoryStore(deps.storage, account)
    const before = progressOf(store.read().projects[path])
    // A manual check ignores the 30 minutes since the last one, but still respects a running
    // lease.
    if (now() - before.leaseAt < LEASE_MS || (reason !== 'manual' && now() - before.checkedAt < DUE_AFTER_MS))
      return

    // Reads the store anew each time, so that the progress of other projects is kept. New
    // fingerprints go to the front, because the store cuts the list at its end.
    function save(change: Partial<ProjectProgress>, ...remembered: string[]): void {
      const { projects, seen } = store.read()
      const progress = { ...progressOf(projects[path]), ...change }
      store.write({ projects: { ...projects, [path]: progress }, seen: [...remembered, ...seen] })
    }

    save({ leaseAt: now(), checkedAt: now() })
    try {
      const reading = await deps.getGitSince(path, before.sha || undefined)
      // A failed reading counts as no commits: the sha and the time stay, and a later check starts
      // from the same place.
      const own = reading.ok ? reading.commits.filter(({ otherAuthor }) => !otherAuthor) : []
      const commits = own.flatMap((commit) => normaliseCommit(commit) ?? [])
      const stretches = stretchesOf(
        commits.filter((commit) => commit.at > before.at && worthRemembering(commit)),
      )
      // The changed files are those of all the commits together.
      const isAlone = stretches.length === 1 && own.length === reading.commits.length
      const file = isAlone ? signatureFile(reading.changedFiles) : undefined
      // The oldest goes first, because a saved sha and time mark everything before them as done.
      // Starting with the newest would lose the older stretches after a failed write.
      for (const stretch of stretches.reverse()) {
        const { sha, at } = stretch[0]!
        // A stretch whose newest commit is three hours old or less may still grow, so it waits.
        // The stretches after it are newer still, so the loop can end here.
        if (now() - at <= STRETCH_GAP_MS || deps.account() !== account) return
        const fingerprint = stretchFingerprint(stretch)
        const draft: MemoryDraft = {
          kind: 'artifact',
          source: 'observation',
          stableId: `git-${fingerprint}`,
          text: stretchText(stretch, now()),
          entities: presentFields({ project: name || path.split(/[/\\]/).findLast(Boolean), file }),
          staleAt: null,
        }
        // A known fingerprint only moves the progress on, without a second memory.
        if (store.read().seen.includes(fingerprint)) save({ sha, at })
        else if (await deps.remember(draft)) save({ sha, at }, fingerprint)
        else return
      }
    } finally {
      // Gives the lease back on an early return and on an error too, while checkedAt stays.
      save({ leaseAt: 0 })
    }
  }

  return async function runGitHistoryCheck(reason = 'manual'): Promise<void> {
    if (running || !deps.memoryEnabled()) return
    running = true
    try {
      // Candidates that differ only in outer spaces share one entry, and the first of them gives
      // the name. A Map keeps the order of insertion, so the candidates' order decides which six
      // folders are checked.
      const byPath = Map.groupBy(deps.candidates(), ({ path }) => path.trim())
      byPath.delete('')
      if (byPath.size === 0) deps.refreshMirrors()
      for (const [path, [first]] of [...byPath].slice(0, MAX_PROJECTS_PER_CHECK))
        await checkOneProject({ path, name: first?.name }, reason)
    } catch (error) {
      console.warn('[jarn-git] history check failed; nothing was written', error)
    } finally {
      running = false
    }
  }
}
