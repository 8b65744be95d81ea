/*
 * Counts the lines and files of Codex's applied patches. A call and its output are separate rows
 * joined by `call_id`, so the counts of a call wait in `pending` until an output reports success.
 * The rows must therefore be in order, with each call before its output.
 */
import type { EditStats } from '../../../../../shared/coding/live-work.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'

const EDIT_TOOL = /^(?:functions\.)?apply_patch$/
const APPLIED = /^Success\. Updated the following files:/m
const FILE_LINE = /^\*\*\* (?:Add|Update) File: (.+)$/
const MOVE_PREFIX = '*** Move to: '

type Stats = Omit<EditStats, 'scope'>

/** Counts a patch in the form that Codex's apply_patch takes. A patch that deletes files is not counted. */
export function patchStats(patch: string): Stats | undefined {
  const lines = patch.replaceAll('\r\n', '\n').trimEnd().split('\n')
  // Both markers must be there, so a patch that was cut short isn't counted in part.
  if (lines[0] !== '*** Begin Patch' || lines.at(-1) !== '*** End Patch') return undefined
  const files: string[] = []
  let [file, additions, deletions] = ['', 0, 0]
  for (const line of lines.slice(1, -1)) {
    const path = FILE_LINE.exec(line)?.[1]?.trim()
    if (path) {
      file = path
      if (!files.includes(path)) files.push(path)
    } else if (line.startsWith('*** Delete File:') || (!file && line.trim())) {
      // A deletion doesn't list the lines it removes, so the totals would be too low. Text before
      // the first file header isn't in the expected form either.
      return undefined
    } else if (line.startsWith(MOVE_PREFIX)) {
      const moved = line.slice(MOVE_PREFIX.length).trim()
      // The new path takes the old one's place: "a.ts" moved to "b.ts" is listed as "b.ts" alone.
      files[files.indexOf(file)] = moved
      file = moved
    } else if (line.startsWith('+')) additions++
    else if (line.startsWith('-')) deletions++
  }
  return files.length > 0 ? { additions, deletions, files } : undefined
}

function patchOf({ type, name, input, arguments: args }: JsonObject): string {
  if (!EDIT_TOOL.test(textOr(name, ''))) return ''
  // A custom call has the patch as plain text, a function call has it in the `patch` field of its
  // JSON arguments.
  if (type === 'custom_tool_call') return textOr(input, '')
  return type === 'function_call' ? textOr(asObject(parseJson(textOr(args, '')))?.patch, '') : ''
}

/** What the patches in these rows changed that Codex reports as applied. */
export function codexEditStats(rows: readonly JsonObject[]): EditStats | undefined {
  const pending = new Map<string, Stats>()
  const total: EditStats = { additions: 0, deletions: 0, files: [], scope: 'observed' }
  for (const row of rows) {
    const payload = asObject(row.payload)
    const id = payload?.call_id
    if (row.type !== 'response_item' || !payload || typeof id !== 'string') continue
    // A row that holds no patch call gives an empty patch and thus undefined, which leaves
    // `pending` as it is.
    const proposed = patchStats(patchOf(payload))
    if (proposed) pending.set(id, proposed)
    const stats = pending.get(id)
    if (
      !stats ||
      !/_call_output$/.test(textOr(payload.type, '')) ||
      !APPLIED.test(textOr(payload.output, ''))
    )
      continue
    // A repeated output with this id then finds no counts to add again.
    pending.delete(id)
    total.additions += stats.additions
    total.deletions += stats.deletions
    total.files = [...new Set([...total.files, ...stats.files])]
  }
  return total.files.length > 0 ? total : undefined
}
