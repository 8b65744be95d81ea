import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'

/** The first of the folders whose name the goal contains as a whole word. */
export function resolveProjectPath(goal: string, folders: readonly string[]): string | null {
  const isNamed = (folder: string) => {
    const name = folder.split(/[/\\]/).findLast(Boolean)
    return (
      !!name && new RegExp(`(?<![\\p{L}\\p{N}_])${escapeRegExp(name)}(?![\\p{L}\\p{N}_])`, 'iu').test(goal)
    )
  }
  return folders.find(isNamed) ?? null
}
