import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { lastSegment } from '../../../names/path-key.ts'
import { otherRepository } from '../../../targets/other-repository.ts'
import type { SessionToolDeps } from '../deps.ts'
import type { SessionMemory } from '../memory.ts'
import { refusal } from './refusal.ts'

interface Work {
  folder: string
  /** "Start Codex" */
  does: string
  /** What a shell gets. It can lead to the project that the user names. */
  line?: string
}

/** Asks before work begins in another project than the one that the user names. Returns nothing when it may begin. */
export async function placeGate(
  { folders }: Pick<SessionToolDeps, 'folders'>,
  memory: SessionMemory,
  { ask_id: askId, situation, confirmed, confirm }: ToolRunContext,
  work: Work,
): Promise<ToolReceipt | undefined> {
  const { folder, does, line } = work
  const other = folder && !confirmed && (await otherRepository(folders, situation.ask.said, folder, line))
  if (!other) return undefined
  const yesKey = memory.yesKey(askId, 'place', does, folder)
  if (memory.hasSaidYes(yesKey)) return undefined
  const place = lastSegment(folder)
  const question = `${does} in ${place}? You named ${other}.`
  const answer = (await confirm?.(question).catch(() => false)) ?? null
  if (answer) {
    memory.noteYes(yesKey)
    return undefined
  }
  return answer === null
    ? refusal('needs_user', `the user named ${other}, and this is ${place}; nothing ran`, {
        data: { question },
      })
    : refusal('name_mismatch', `the user meant ${other}, not ${place}; nothing ran`)
}
