import { dirname } from 'node:path'
import { projectsNamedIn } from '../../../../../shared/projects/named-in-text.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { lastSegment, normPath } from '../../../names/path-key.ts'
import type { SessionToolDeps } from '../deps.ts'
import type { SessionMemory } from '../memory.ts'
import { refusal } from './refusal.ts'

type PlaceDeps = Pick<SessionToolDeps, 'folders'>

const isWithin = (folder: string, outer: string) => `${normPath(folder)}/`.startsWith(`${normPath(outer)}/`)

interface Work {
  folder: string
  /** "Start Codex" */
  does: string
  /** What a shell gets. It can lead to the project that the user names. */
  line?: string
}

/** The repository that the user names while the work is to begin in another one beside it. */
async function otherRepository({ folders }: PlaceDeps, said: string, { folder, line = '' }: Work) {
  const parent = dirname(folder)
  const beside = (await folders.entries(parent)).filter((entry) => entry.isDirectory())
  const projects = beside.map(({ name }) => ({ projectName: name, projectPath: `${parent}/${name}` }))
  const named = projectsNamedIn(said, projects)
  if (named.some(({ projectPath }) => isWithin(folder, projectPath))) return undefined
  // A folder such as "tests" has the name of what is done there.
  const isRepository = await Promise.all(
    named.map(({ projectPath }) => folders.exists(`${projectPath}/.git`)),
  )
  const repositories = named.filter((_, at) => isRepository[at])
  return projectsNamedIn(line, repositories).length > 0 ? undefined : repositories[0]?.projectName
}

/** Asks before work begins in another project than the one that the user names. Returns nothing when it may begin. */
export async function placeGate(
  deps: PlaceDeps,
  memory: SessionMemory,
  { ask_id: askId, situation, confirmed, confirm }: ToolRunContext,
  work: Work,
): Promise<ToolReceipt | undefined> {
  const { folder, does } = work
  const other = folder && !confirmed && (await otherRepository(deps, situation.ask.said, work))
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
