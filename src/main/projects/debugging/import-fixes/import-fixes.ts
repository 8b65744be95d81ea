import { readFileSync, realpathSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { BuildRun } from '../evidence/build.ts'
import {
  isIntact,
  keepSnapshot,
  latestFix,
  loadSnapshot,
  makeFoldersFor,
  restoreSnapshot,
  type Snapshot,
  takeSnapshot,
} from './fix-snapshot.ts'
import {
  type FixChange,
  type FixWrite,
  type MissingImport,
  missingImportsFrom,
  planAttempts,
} from './plan-fix.ts'
import { safeInsidePath } from './safe-path.ts'

const FILES_MAX = 12

export type FixResult =
  | { ok: true; id: string; changes: FixChange[] }
  | {
      ok: false
      reason:
        | 'invalid-folder'
        | 'no-build'
        | 'already-passing'
        | 'no-plan'
        | 'too-many-files'
        | 'snapshot-failed'
        | 'write-failed'
        | 'verify-failed'
        | 'cancelled'
      /** A sentence for the user. */
      note: string
    }

interface ImportFixesDeps {
  /** The folder that holds the snapshots. */
  store: string
  runBuild(folder: string, signal?: AbortSignal): Promise<BuildRun | null>
  /** Saves the whole working tree in git. Resolves to the ref, if the project is a repository. */
  snapshotBefore(root: string): Promise<string | undefined>
}

const textAt = (path: string): string | undefined => attempt(() => readFileSync(path, 'utf8'))

const refuse = (reason: Extract<FixResult, { ok: false }>['reason'], note: string): FixResult => ({
  ok: false,
  reason,
  note,
})

const stopped = () => refuse('cancelled', 'I stopped, and left the files as they were.')

/** Repairs imports of missing files, so that a build passes again, and undoes such a repair. */
export function createImportFixes({ store, runBuild, snapshotBefore }: ImportFixesDeps) {
  /**
   * Adds what it touches to `begun` and `made`, also when it throws: for a path that could lead out of the project, and
   * for a file that the user has changed since the fix was planned.
   */
  function write(root: string, writes: readonly FixWrite[], begun: FixWrite[], made: string[]): void {
    for (const each of writes) {
      const { file, content, replaces } = each
      const path = resolve(root, file)
      if (!safeInsidePath(root, path)) throw new Error(`${file} is no safe path.`)
      if (textAt(path) !== replaces) throw new Error(`${file} has changed meanwhile.`)
      made.push(...makeFoldersFor(root, file))
      if (!safeInsidePath(root, path)) throw new Error(`${file} is no safe path.`)
      begun.push(each)
      writeFileSync(path, content)
    }
  }

  /** Returns a refusal when the project could not be put back. */
  function putBack(
    snapshot: Snapshot,
    writes: readonly FixWrite[],
    made: string[],
    reason: 'write-failed' | 'verify-failed',
  ) {
    try {
      restoreSnapshot(
        snapshot,
        writes.map(({ file }) => file),
        made,
      )
      return undefined
    } catch {
      return refuse(reason, `I could not put every file back. The backup is in ${snapshot.folder}.`)
    }
  }

  /** Tries to repair these imports. Returns further ones when the build gets past these only to report more. */
  async function repair(
    root: string,
    missing: readonly MissingImport[],
    signal?: AbortSignal,
  ): Promise<FixResult | MissingImport[]> {
    const attempts = planAttempts(root, missing)
    if (!attempts) return refuse('no-plan', 'I found no safe way to repair these imports.')
    const count = attempts[0]!.length
    if (count > FILES_MAX)
      return refuse('too-many-files', `The fix would change ${count} files, so I left them alone.`)

    const tried = attempts.filter((writes) => writes.length <= FILES_MAX)
    const files = [...new Set(tried.flat().map(({ file }) => file))]
    let snapshot: Snapshot
    try {
      const gitRef = await snapshotBefore(root).catch(() => undefined)
      snapshot = takeSnapshot(store, root, files, gitRef)
    } catch (error) {
      return refuse('snapshot-failed', `The files could not be backed up first: ${messageOf(error)}`)
    }

    for (const writes of tried) {
      if (signal?.aborted) return stopped()
      const begun: FixWrite[] = []
      const made: string[] = []
      try {
        write(root, writes, begun, made)
      } catch (error) {
        const note = `A file could not be written, so I put everything back: ${messageOf(error)}`
        return putBack(snapshot, begun, made, 'write-failed') ?? refuse('write-failed', note)
      }
      const build = await runBuild(root, signal).catch(() => null)
      if (build?.ok) {
        // Without this record the fix can't be undone, but it still holds.
        attempt(() => keepSnapshot(snapshot, writes, made))
        return { ok: true, id: snapshot.manifest.id, changes: writes.map(({ change }) => change) }
      }
      // A build takes minutes, in which the user may have gone on writing.
      const edited = writes.filter(({ file, content }) => textAt(resolve(root, file)) !== content)
      const own = writes.filter((each) => !edited.includes(each))
      const stuck = putBack(snapshot, own, made, 'verify-failed')
      if (stuck) return stuck
      if (edited.length > 0)
        return refuse(
          'verify-failed',
          `The build ${signal?.aborted ? 'was stopped' : 'still failed'}. You have changed ${edited.map(({ file }) => file).join(', ')} meanwhile, so I did not put that back. The backup is in ${snapshot.folder}.`,
        )
      if (signal?.aborted) return stopped()
      const isKnown = (found: MissingImport) =>
        missing.some(
          ({ importer, specifier }) => importer === found.importer && specifier === found.specifier,
        )
      const more = missingImportsFrom(root, build?.out ?? '')
      if (more.length > 0 && !more.some(isKnown)) return more
    }
    return refuse(
      'verify-failed',
      'The build still failed with every fix that I tried, so I put everything back.',
    )
  }

  async function applyInPlaceFix(folder: string, signal?: AbortSignal): Promise<FixResult> {
    const root = attempt(() => realpathSync(folder))
    if (!root) return refuse('invalid-folder', 'The project folder could not be read.')
    let build: BuildRun | null
    try {
      build = await runBuild(root, signal)
    } catch (error) {
      if (!signal?.aborted) throw error
      return stopped()
    }
    if (!build) return refuse('no-build', 'The project defines no build that could show whether a fix works.')
    if (build.ok) return refuse('already-passing', 'The build passes already.')
    let missing = missingImportsFrom(root, build.out)
    if (missing.length === 0) return refuse('no-plan', 'The error is not a missing file I can fix on my own.')
    // Some bundlers stop at the first import that they can't resolve.
    for (;;) {
      const outcome = await repair(root, missing, signal)
      if (!Array.isArray(outcome)) return outcome
      missing = [...missing, ...outcome]
    }
  }

  return {
    applyInPlaceFix,

    /** What became of a fix, by default of the latest. Null when there is none. */
    inPlaceFixStatus(
      folder: string,
      id?: string,
    ): { state: 'intact' | 'changed'; changes: readonly FixChange[] } | null {
      const root = attempt(() => realpathSync(folder))
      const snapshot = root && loadSnapshot(store, root, id || latestFix(store, root))
      if (!snapshot) return null
      return { state: isIntact(snapshot) ? 'intact' : 'changed', changes: snapshot.manifest.changes ?? [] }
    },

    /** Undoes a fix, by default the latest. Returns the files that it has brought back, or why it changed nothing. */
    undoInPlaceFix(
      folder: string,
      id?: string,
    ): { ok: true; restored: string[] } | { ok: false; note: string } {
      const root = attempt(() => realpathSync(folder))
      const snapshot = root && loadSnapshot(store, root, id || latestFix(store, root))
      if (!snapshot) return { ok: false, note: 'There is no such fix in this project.' }
      if (!isIntact(snapshot))
        return { ok: false, note: 'A file of this fix has changed since, so I left everything as it is.' }
      try {
        return { ok: true, restored: restoreSnapshot(snapshot) }
      } catch (error) {
        return {
          ok: false,
          note: `Not every file could be brought back. The backup is in ${snapshot.folder}: ${messageOf(error)}`,
        }
      }
    },
  }
}
