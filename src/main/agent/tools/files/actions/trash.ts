import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { entriesOf, linkStatOf } from '../disk.ts'
import { Refusal, throwIfCancelled } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { removablePlace } from './arrange.ts'

const REMOVES_MAX = 200

const targetsOf = ({ target = '', input }: LoopStep): string[] => [
  ...new Set([target, ...(Array.isArray(input.also) ? input.also.map(String) : [])]),
]

/** Everything that trashing the step's targets removes, one line each, for the confirm card. */
export async function trashList(files: Workspace, step: LoopStep): Promise<string[]> {
  const lists = await Promise.all(targetsOf(step).map((target) => linesOf(files, target)))
  // The card shows only the first lines, so the contents of folders come after all targets.
  return [
    ...new Set([...lists.flatMap((lines) => lines.slice(0, 1)), ...lists.flatMap((lines) => lines.slice(1))]),
  ]
}

async function linesOf(files: Workspace, target: string): Promise<string[]> {
  const { rules, tilde } = files.home
  const { path, real } = await removablePlace(files, target)
  // Trashing a link leaves its target alone.
  if (!(await linkStatOf(path))?.isDirectory()) return [tilde(path)]

  const lines = [`${tilde(path)} (the folder)`]
  const queue = [real]
  for (const folder of queue) {
    const entries = await entriesOf(folder)
    if (!entries) lines.push(`${tilde(folder)}/… (unreadable, goes too)`)
    for (const entry of entries ?? []) {
      if (lines.length >= REMOVES_MAX) return [...lines, `…and more inside ${tilde(path)}`]
      const inner = rules.join(folder, entry.name)
      lines.push(tilde(inner) + (entry.isDirectory() ? '/' : ''))
      if (!entry.isDirectory()) continue
      if (files.blockedFolders.isBlockedPath(inner))
        lines.push(`${tilde(inner)}/… (blocked for Jarn, goes too)`)
      else queue.push(inner)
    }
  }
  return lines
}

/** Throws for what can't leave its place. */
export const placesToTrash = (files: Workspace, step: LoopStep) =>
  Promise.all(targetsOf(step).map((target) => removablePlace(files, target)))

export async function trash(
  files: Workspace,
  { ask_id, step, signal }: ToolRunContext,
): Promise<ToolReceipt> {
  const places = await placesToTrash(files, step)
  // The loop shows its card by the declared effect.
  if (step.effect !== 'delete')
    throw new Refusal('needs_confirm', 'plan the trash again with effect delete so the user can approve')
  const moved: string[] = []
  const report = () => `moved ${moved.join(', ')} to the Trash`
  for (const { path, real } of places) {
    await files.withLock(real, async () => {
      throwIfCancelled(signal)
      // It went with a folder that was also listed.
      if (moved.length > 0 && !(await linkStatOf(path))) return
      await files.trash(path).catch((error) => {
        const failure = `${files.home.tilde(path)}: ${messageOf(error)}`
        throw new Refusal('trash_failed', moved.length > 0 ? `${report()}, but not ${failure}` : failure)
      })
      files.noteWorked(ask_id, path)
      moved.push(files.home.tilde(path))
    })
  }
  return { ok: true, out: report(), data: { path: places[0]!.path } }
}
