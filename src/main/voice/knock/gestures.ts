/*
 * Carries out what a knock pattern asks for: a double knock starts a voice turn in the character
 * window, a triple one sends that window a request to open a workspace. Both check their
 * conditions first and stop with little or no visible effect when one fails.
 */
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { KNOCK_IPC } from '../../../shared/ipc/ptt.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'

const NO_WORKSPACE_NOTICE = 'Three knocks open your first workspace, but you haven’t saved one yet.'

export interface KnockGestureDeps {
  getCharacterWindow(): WindowTarget | null
  getIslandWindow(): WindowTarget | null
  showIsland(options: { reason: string; force: boolean }): unknown
  notice(line: string): void
  isSignedIn(): Promise<boolean>
  listWorkspaces(): { name: string }[]
}

/**
 * Setup outranks the picker and the picker outranks an ask, so with all three flags true the
 * answer is 'setup is running'. Undefined means that nothing stands in the way.
 */
export function knockBusyReason(now: { guideBusy: boolean; setupActive: boolean; pickerOpen: boolean }) {
  if (now.setupActive) return 'setup is running'
  if (now.pickerOpen) return 'the workspace picker is open'
  return now.guideBusy ? 'an ask is running' : undefined
}

/** A double knock opens a hands-free turn. */
export function talk(deps: KnockGestureDeps, peakMg: number): void {
  const window = deps.getCharacterWindow()
  if (!window) {
    console.log('[jarn-knock] double heard, but there is no character window to talk in')
    return
  }
  // The sound follows the window check, so it is not requested for a turn that cannot start.
  emitDomainEvent(deps.getIslandWindow(), IPC_DOMAIN.island, 'island:pttSound', 'act')
  emitDomainEvent(window, IPC_DOMAIN.voice, KNOCK_IPC.talk, peakMg)
}

/** A triple knock opens the first saved workspace. */
export async function openFirstWorkspace(deps: KnockGestureDeps): Promise<void> {
  if (!(await deps.isSignedIn())) {
    console.log('[jarn-knock] triple ignored, signed out')
    return
  }
  const [first] = deps.listWorkspaces()
  if (!first) {
    console.log('[jarn-knock] triple -> no saved workspace')
    // The island is shown before the notice, forced, since this outcome needs to reach the user.
    deps.showIsland({ reason: 'knock', force: true })
    deps.notice(NO_WORKSPACE_NOTICE)
    return
  }
  console.log(`[jarn-knock] triple -> workspace "${first.name}"`)
  const window = deps.getCharacterWindow()
  if (!window) return
  // Reached only with a character window, so the island does not open for an ask that has no
  // receiver.
  deps.showIsland({ reason: 'knock', force: true })
  emitDomainEvent(window, IPC_DOMAIN.island, 'guide:ask', `open my workspace "${first.name}"`)
}
