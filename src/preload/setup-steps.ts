/*
 * Carries the setup questions and the state of the setup run over the background domain. The two
 * groups are built by separate functions, so a bridge can take one without the other.
 */
import type { SetupQuestion, SetupRunView } from '../shared/coding/setup-steps.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The questions about the steps that coding agents leave the user. */
export function setupStepsMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    setupStepsAnswer: (id: string, reply: string) =>
      invokeOp(background, 'jarn:setupSteps:answer', id, reply),
    // Presenting, dismissing and answering are separate reports, tied together only by the id.
    setupStepsPresented: (id: string) => invokeOp(background, 'jarn:setupSteps:presented', id),
    setupStepsDismissed: (id: string) => invokeOp(background, 'jarn:setupSteps:dismissed', id),
    onSetupQuestion: (callback: (question: SetupQuestion) => void) =>
      onDomainEvent(background, 'jarn:setupSteps:question', callback),
  }
}

/** The checklist of the steps that run. */
export function setupRunMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getSetupRun: () => invokeOp(background, 'jarn:setupSteps:run'),
    // Reports later changes, with null for no run. A page that also needs the present state asks
    // getSetupRun.
    onSetupRun: (callback: (run: SetupRunView | null) => void) =>
      onDomainEvent(background, 'jarn:setupSteps:runChanged', callback),
  }
}
