/*
 * Connects the permission requests of Jarn's pages to the parts that read, prompt for and show
 * permissions. `registerPermissionIpc` keeps no state of its own; its ops work through the
 * injected dependencies. Ops that report the full state bring it up to date first and then return
 * the synchronous snapshot. Ops that request a permission use the native helper or a prompt
 * function from the dependencies, and skip the helper on systems other than macOS.
 */
import type { MessageEndpoint } from '../../platform/messages.ts'
import type { SystemName } from '../../platform/operating-system.ts'
import type { Permissions } from '../../platform/permissions.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { PermissionGrants } from '../../shared/ipc/permissions.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import type { IslandNoticeQueue } from '../surfaces/island-notices.ts'
import type { MicrophonePrompt } from './microphone-prompt.ts'
import type { NativePermissions } from './native-permissions.ts'
import type { PermissionCard } from './permission-card.ts'
import { isPermissionPane } from './permission-panes.ts'
import type { PermissionStates } from './permission-state.ts'

const fromUser = { callers: USER_PAGES }

interface PermissionIpcDeps {
  messages: MessageEndpoint
  system: SystemName
  permissions: Pick<Permissions, 'trustedForAccessibility'>
  states: Pick<
    PermissionStates,
    | 'getPermissionState'
    | 'micStatusToken'
    | 'permissionWords'
    | 'recoverTransientCaptureFailure'
    | 'refreshPermissionState'
  >
  native: Pick<NativePermissions, 'nativePermCheck' | 'nativePermRequest'>
  card: Pick<
    PermissionCard,
    | 'dismissPermissionCard'
    | 'openPermissionSettingsHandoff'
    | 'recheckAndUpdate'
    | 'resumePermissionCardAfterSettings'
  >
  notices: Pick<IslandNoticeQueue, 'take'>
  askMicOnUserGesture: MicrophonePrompt['askMicOnUserGesture']
  /** Whether the user lets Jarn see the screen. */
  screenCaptureAllowed(): boolean
  requestScreenPermission(): Promise<unknown>
  readPermissionGrants(): Promise<PermissionGrants>
  /** Hides Jarn's windows and returns a function that restores them. */
  stepAside(): () => void
  relaunchJarn(why: string): void
}

/** Registers the permission ops of the island and the onboarding pages. */
export function registerPermissionIpc(deps: PermissionIpcDeps): void {
  const { messages, system, states, native, card } = deps
  const { permissions, island } = IPC_DOMAIN

  async function handlePermissionPaneOp(pane: unknown): Promise<{ ok: boolean }> {
    // The value comes from a page, so it is narrowed to a known pane before the card sees it. An
    // unknown name or a value that is no string gives ok: false and opens nothing.
    if (!isPermissionPane(pane)) return { ok: false }
    return card.openPermissionSettingsHandoff(pane, deps.stepAside)
  }

  // Reports as available what a prompt can still grant. On a Mac, 'not-determined' before and no
  // grant now gives granted false, available true; 'denied' before and no grant now gives false
  // for both, and so does a helper that does not answer.
  async function requestInput(): Promise<{ granted: boolean; available: boolean }> {
    if (system !== 'darwin') return { granted: true, available: true }
    // macOS asks once: after a refusal only System Settings are left.
    const before = (await native.nativePermCheck())?.input
    // The earlier status has to be read before this request, since the request itself can end
    // 'not-determined'.
    const answer = await native.nativePermRequest('input')
    const granted = answer?.granted === true
    return { granted, available: granted || (answer !== null && before === 'not-determined') }
  }

  registerDomainOp(messages, permissions, 'jarn:permissions:state', fromUser, async () => {
    // Forced, so that a cached helper answer can't hide a change just made in System Settings. The
    // screen word used below must be read after this has finished.
    await states.refreshPermissionState(true)
    // An earlier failure to capture would hide the permission's state.
    if (deps.screenCaptureAllowed())
      await states.recoverTransientCaptureFailure(states.permissionWords().screen)
    return states.getPermissionState()
  })
  registerDomainOp(messages, permissions, 'jarn:permissions:recheck', fromUser, async () => {
    // A press of the button means that the user is back from System Settings.
    card.resumePermissionCardAfterSettings()
    await card.recheckAndUpdate(true)
    return states.getPermissionState()
  })
  registerDomainOp(messages, permissions, 'jarn:permissions:openPane', fromUser, (_event, pane) =>
    handlePermissionPaneOp(pane),
  )
  registerDomainOp(messages, permissions, 'jarn:permissions:dismissCard', fromUser, () =>
    card.dismissPermissionCard(),
  )
  registerDomainOp(messages, permissions, 'jarn:permissions:relaunch', fromUser, () =>
    deps.relaunchJarn('permission'),
  )

  registerDomainOp(messages, permissions, 'jarn:permissions:grants', fromUser, () =>
    deps.readPermissionGrants(),
  )
  registerDomainOp(messages, permissions, 'jarn:permissions:requestMic', fromUser, async () => {
    const answer = await deps.askMicOnUserGesture('setup request')
    // `??` binds more loosely than `===`, so this means answer ?? (status === 'granted'). An
    // answer of false stands; the current status decides only when there is no answer.
    return { granted: answer ?? states.micStatusToken() === 'granted' }
  })
  registerDomainOp(messages, permissions, 'jarn:permissions:requestScreen', fromUser, () =>
    deps.requestScreenPermission(),
  )
  registerDomainOp(messages, permissions, 'jarn:permissions:requestAx', fromUser, async () => {
    if (system !== 'darwin') return
    const answer = await native.nativePermRequest('ax')
    // Without the helper the process asks for itself. Passing true raises the system's prompt,
    // whereas plain status reads pass false.
    if (!answer) deps.permissions.trustedForAccessibility(true)
  })
  registerDomainOp(messages, permissions, 'jarn:permissions:requestInput', fromUser, requestInput)

  // The id is taken from the event, not from an argument that the page supplies.
  registerDomainOp(messages, island, 'jarn:notices:take', fromUser, (event) =>
    deps.notices.take(event.sender.id),
  )
}
