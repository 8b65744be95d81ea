import { listWords } from '../../../../shared/util/words.ts'
import type { SettledChange } from '../../contract/project-copies.ts'
import { isSameVersion, keptVersions, readVersions, type Version, writeAll } from './kept-versions.ts'

const FILES_NAMED = 3

/** Whether the file may be what a write of one of the versions left when it was cut off. */
const isCutOff = (current: Version, versions: readonly Version[]): boolean =>
  !current ||
  versions.some((version) => version?.bytes.subarray(0, current.bytes.length).equals(current.bytes))

/**
 * Ends an apply or undo that was cut off: takes back a part of the task's change, or takes out the rest of it. Files that
 * the user has edited since stay as they are.
 */
export async function settleChange(
  project: string,
  folder: string,
  paths: readonly string[],
  action: 'apply' | 'undo',
): Promise<SettledChange> {
  const kept = keptVersions(folder, action)
  const applied = keptVersions(folder)
  if (!(await kept.isComplete())) {
    const isApplied = action === 'undo' && (await applied.isComplete())
    if (!isApplied) await applied.clear()
    return {
      applied: isApplied,
      note: isApplied
        ? 'Jarn closed before it undid these changes. They are still in your project.'
        : `Jarn closed while it ${action === 'apply' ? 'applied' : 'undid'} these changes. They are not in your project.`,
    }
  }
  const current = await readVersions(project, paths)
  const next = new Map<string, Version>()
  const edited: string[] = []
  let isDone = action === 'apply'
  for (const [path, version] of current) {
    const { before, after } = await kept.read(path)
    if (!isSameVersion(version, after)) isDone = false
    const isKnown = [before, after].some((each) => isSameVersion(version, each))
    if (isKnown || isCutOff(version, [before, after])) next.set(path, action === 'apply' ? before : after)
    else edited.push(path)
  }
  if (isDone)
    return {
      applied: true,
      note: 'Jarn closed while it applied these changes. All of them are in your project.',
    }
  await writeAll(project, next)
  await applied.clear()
  await kept.clear()
  const named = listWords(edited.slice(0, FILES_NAMED))
  const end =
    action === 'apply'
      ? 'Jarn closed while it applied these changes, so it took them out again.'
      : 'Jarn closed while it undid these changes, and has finished that now.'
  return {
    applied: false,
    note: `${end} ${named ? `Compare ${named} with the review.` : 'Your project is as it was before the task.'}`,
  }
}
