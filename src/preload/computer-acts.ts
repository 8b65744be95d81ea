/*
 * Gives a page the calls that look at the desktop and act on it. Some go through plain `invoke`,
 * which gets only a channel and its arguments, while others name the `loop` domain through
 * `invokeOp` or `sendOp`. The three cancels use `sendOp`, and work activity comes back through a
 * subscription. No state is kept here, so pairing a cancel with its request is up to the caller.
 */
import type { Frame } from '../shared/desktop/frame.ts'
import type {
  ActivationRequest,
  AfterRequest,
  AxActionInput,
  ComputerTurnRequest,
  ExecActionInput,
  MenuPressRequest,
  SettleRequest,
  TaskFocusPinRequest,
  WorkActivity,
} from '../shared/ipc/computer-acts.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** Observing the desktop and acting on it. */
export function computerActMembers({ invoke, invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { loop } = IPC_DOMAIN
  return {
    // `thumbOnly` is added to the shared request type here. Without an argument the handler
    // receives `undefined`.
    computerTurn: (request?: ComputerTurnRequest & { thumbOnly?: boolean }) =>
      invoke('jarn:computerTurn', request),
    execAction: (input: ExecActionInput) => invoke('jarn:execAction', input),
    axAction: (input: AxActionInput) => invoke('jarn:axAction', input),
    axDigest: () => invokeOp(loop, 'jarn:axDigest'),
    // The rectangle and the label travel as two separate arguments, so their order must agree with
    // the handler's.
    verifyTarget: (rect: Frame, expectLabel: string) =>
      invokeOp(loop, 'jarn:verifyTarget', rect, expectLabel),
    perceptionSettle: (request: SettleRequest) => invoke('jarn:perceptionSettle', request),
    // Carries nothing but the id, so the caller has to keep the id of the settle that it may want
    // to cancel.
    cancelPerceptionSettle: (requestId: string) => sendOp(loop, 'jarn:cancelPerceptionSettle', requestId),
    perceptionAfter: (request: AfterRequest) => invokeOp(loop, 'jarn:perceptionAfter', request),
    cancelPerceptionAfter: (requestId: string) => sendOp(loop, 'jarn:cancelPerceptionAfter', requestId),

    taskFocusPin: (request: TaskFocusPinRequest) => invoke('jarn:taskFocusPin', request),
    restoreTaskWindow: (request: { app?: string }) => invoke('jarn:restoreTaskWindow', request),
    inputType: (text: string) => invoke('jarn:input:type', text),
    inputKey: (chord: string) => invoke('jarn:input:key', chord),
    menuPress: (request: MenuPressRequest) => invoke('jarn:menuPress', request),

    /** Opens a web address in the user's browser. */
    openUrl: (url: string, appName?: string, options?: { newWindow: boolean }) =>
      invoke('jarn:openUrl', { url, appName, newWindow: options?.newWindow }),
    openApp: (name: string) => invoke('jarn:openApp', name),
    activateApp: (request: ActivationRequest) => invoke('jarn:activateApp', request),
    openPlayground: (name: string) => invokeOp(loop, 'jarn:openPlayground', name),

    readClipboard: () => invoke('jarn:readClipboard'),
    quickCopyToSelf: () => invokeOp(loop, 'jarn:quickCopyToSelf'),
    // Takes no id, so a caller can't say which transfer it means.
    cancelQuickTransfer: () => sendOp(loop, 'jarn:cancelQuickTransfer'),
    // The callback has to handle `null` as well as an activity.
    onWorkActivity: (callback: (activity: WorkActivity | null) => void) =>
      onDomainEvent(loop, 'jarn:workActivity', callback),
  }
}
