import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { CREW_ACTIONS, CREW_GOAL_MAX } from '../../shared/crews/controls.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../ipc/own-pages.ts'
import type { CrewManager } from './manager/crew-manager.ts'

const id = z.string().min(1)
const Start = z.object({ projectPath: z.string(), goal: z.string(), source: z.enum(['phrase', 'composer']) })
const Input = z.object({ workerId: id.optional(), text: z.string().max(CREW_GOAL_MAX).optional() }).optional()

interface CrewOpsDeps {
  messages: MessageEndpoint
  manager: Pick<CrewManager, 'start' | 'list' | 'control' | 'focusWatch'>
}

/** Lets the pages that start and steer work do the same with crews. */
export function registerCrewIpc({ messages, manager }: CrewOpsDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
  const callers = TASK_PAGES
  handle('jarn:crew:start', { callers, args: [Start] }, (_event, input) => manager.start(input))
  handle('jarn:crew:list', { callers }, () => manager.list())
  handle(
    'jarn:crew:control',
    { callers, args: [id, z.enum(CREW_ACTIONS), Input] },
    (_event, crew, action, input) => manager.control(crew, action, input),
  )
  handle('jarn:crew:focusWatch', { callers: NO_PAGE, args: [id] }, (_event, crew) => manager.focusWatch(crew))
}
