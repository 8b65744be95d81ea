import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { CREW_ACTIONS, CREW_GOAL_MAX } from '../../shared/crews/controls.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../ipc/own-pages.ts'
import { goalWithFiles } from '../tasks/inputs/goal-with-files.ts'
import type { CrewManager } from './manager/crew-manager.ts'

const id = z.string().min(1)
const Start = z.object({ projectPath: z.string(), goal: z.string(), source: z.enum(['phrase', 'composer']) })
const Input = z.object({ workerId: id.optional(), text: z.string().max(CREW_GOAL_MAX).optional() }).optional()

interface CrewOpsDeps {
  messages: MessageEndpoint
  manager: Pick<CrewManager, 'start' | 'list' | 'control' | 'focusWatch'>
  /** The files that the user has attached in the island for their next ask. */
  attached: { paths(): string[]; clear(): void }
}

/** Lets the pages that start and steer work do the same with crews. */
export function registerCrewIpc({ messages, manager, attached }: CrewOpsDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
  const callers = TASK_PAGES
  handle('jarn:crew:start', { callers, args: [Start] }, async (_event, input) => {
    const paths = attached.paths()
    const started = await manager.start({ ...input, goal: goalWithFiles(input.goal, paths) })
    // What a crew doesn't take is started as one task, which gets the files then.
    if (started.ok && paths.length > 0) attached.clear()
    return started
  })
  handle('jarn:crew:list', { callers }, () => manager.list())
  handle(
    'jarn:crew:control',
    { callers, args: [id, z.enum(CREW_ACTIONS), Input] },
    (_event, crew, action, input) => manager.control(crew, action, input),
  )
  handle('jarn:crew:focusWatch', { callers: NO_PAGE, args: [id] }, (_event, crew) => manager.focusWatch(crew))
}
