/*
 * Adds up the lines and files that edits changed, from the tool results in transcript rows. Each
 * tool call is counted once, by its id, even when its row appears again.
 */
import type { EditStats } from '../../../../../shared/coding/live-work.ts'
import { asObject, type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../../../shared/util/present.ts'
import { partsOf } from './rows.ts'

/** What the successful edits in these rows changed. */
export function claudeEditStats(rows: readonly JsonObject[]): EditStats | undefined {
  const counted = new Set<string>()
  const files = new Set<string>()
  let [additions, deletions] = [0, 0]
  for (const row of rows) {
    const result = partsOf(row).find(
      ({ type, tool_use_id }) => type === 'tool_result' && typeof tool_use_id === 'string',
    )
    const id = result?.tool_use_id as string | undefined
    // Results come in rows of type "user". A failed call is skipped, and an id that was counted
    // before would add its lines twice.
    if (row.type !== 'user' || !id || result?.is_error === true || counted.has(id)) continue
    const { filePath, structuredPatch, type, content } = asObject(row.toolUseResult) ?? {}
    const hunks = objectsOf(structuredPatch)
    // A new file has its content in place of a patch.
    const lines =
      type === 'create' && hunks.length === 0
        ? textOr(content, '')
            .trimEnd()
            .split('\n')
            .map((line) => `+${line}`)
        : hunks.flatMap((hunk) => listOf(hunk.lines)).map(String)
    // Results without a path or changed lines aren't edits, and their ids stay uncounted.
    if (typeof filePath !== 'string' || lines.length === 0) continue
    counted.add(id)
    files.add(filePath)
    // Context lines start with neither sign: " a", "-b", "+c", "+d" give 2 additions and 1
    // deletion.
    additions += lines.filter((line) => line.startsWith('+')).length
    deletions += lines.filter((line) => line.startsWith('-')).length
  }
  return files.size > 0 ? { additions, deletions, files: [...files], scope: 'observed' } : undefined
}
