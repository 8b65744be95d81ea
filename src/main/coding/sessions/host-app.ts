import type { AgentSession } from '../../../shared/coding/live-work.ts'
import type { WorkTerminal } from '../../../shared/coding/work-context.ts'
import { pickHostTerminal } from '../../desktop/terminals/host-terminal.ts'

/** The terminal app that most likely shows the session; empty when it is unknown. */
export function hostAppOf(
  { projectPath, agent }: Pick<AgentSession, 'projectPath' | 'agent'>,
  terminals: readonly WorkTerminal[],
): string {
  const app = pickHostTerminal(projectPath, terminals, agent)?.app ?? ''
  return app === 'shell' ? '' : app
}
