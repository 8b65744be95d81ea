/*
 * Works out what an undo should write, and leaves the writing to the caller. It reads what each
 * file held before and after the task, then what the project holds now. If nothing differs from
 * the task's result, the earlier versions are returned as they are. Otherwise a three-way merge
 * brings the user's edits and the undo together, and the first blocked or clashing path ends it
 * with an error.
 */
import { join } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { NothingAppliedError } from '../refusals.ts'
import { isSameIn, isSameVersion, keptVersions, type Version, type Versions } from './kept-versions.ts'
import { mergeVersions } from './merge-versions.ts'
import { ownVersions } from './own-versions.ts'

/**
 * What the changed files hold once the task's change is taken out and the user's later edits stay. `merged` names the
 * files with such edits.
 */
export async function threeWayUndo(
  git: RunGit,
  project: string,
  folder: string,
  paths: readonly string[],
): Promise<{ versions: Versions; merged: string[] }> {
  const kept = keptVersions(folder)
  const [before, after] = [new Map<string, Version>(), new Map<string, Version>()]
  for (const path of paths) {
    const versions = await kept.read(path)
    before.set(path, versions.before)
    after.set(path, versions.after)
  }
  const { versions: current, blocked } = await ownVersions(project, paths)
  if (blocked.size === 0 && isSameIn(current, after)) return { versions: before, merged: [] }

  // The roles are turned round: `from` is the task's result and `to` the state before it, so the
  // merge applies the task's change backwards.
  const merge = { current, from: after, to: before }
  const { versions, clashes } = await mergeVersions(git, join(folder, '.undo-merge'), merge)
  const [clash] = [...blocked.keys(), ...clashes]
  if (clash !== undefined) {
    // Only `false` passes, so a path that is absent or a link in one of the three sets gets the
    // second message.
    const isText = [before, after, current].every((all) => all.get(clash)?.isLink === false)
    throw new NothingAppliedError(
      isText
        ? `Not undone: you changed the same lines the task changed in ${clash}, so taking the task's change out would also undo yours. Nothing was changed.`
        : `Not undone: ${clash} was added, deleted or renamed since, so the task's change cannot be taken out safely. Nothing was changed.`,
    )
  }
  const isKnown = (path: string, version: Version) =>
    [before, after].some((all) => isSameVersion(all.get(path) ?? null, version))
  return {
    // An unedited file gets its exact mode back, too.
    versions: new Map(
      [...versions].map(([path, version]) => {
        const earlier = before.get(path) ?? null
        return [path, isSameVersion(version, earlier) ? earlier : version]
      }),
    ),
    merged: [...current].flatMap(([path, version]) => (version && !isKnown(path, version) ? path : [])),
  }
}
