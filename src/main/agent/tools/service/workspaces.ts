import type { WorkspaceOrder } from '../../../../shared/loop/events.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ServiceCall } from './service-tool.ts'

const KINDS: Readonly<Record<string, WorkspaceOrder['kind']>> = { open: 'open', save: 'create', list: 'look' }

/** The tool with which a plan hands an order about saved workspaces to the character page, which carries it out. */
export const createWorkspaceTools = (handBack: (askId: string, order: WorkspaceOrder) => void) => ({
  async workspace(
    { do: what, name }: JsonObject,
    _signal: AbortSignal,
    { askId }: Pick<ServiceCall, 'askId'>,
  ) {
    const kind = KINDS[trimmedText(what)]
    if (!kind) throw new Error('`do` is open, save or list. The user deletes a workspace by saying so.')
    handBack(askId, { kind, name: trimmedText(name) })
    return 'This is carried out as soon as the ask ends, but not if it ends with a question: end the plan with this step, without an answer.'
  },
})
