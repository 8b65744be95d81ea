/*
 * Relays the calls of the first-run setup and keeps the last known state in a variable shared by
 * `get`, `getSync` and a subscription of its own. That state starts from the boot argument and is
 * replaced by each state event and each usable reply to `get`. `getSync` can thus answer at once.
 */
import type { Point } from '../shared/desktop/frame.ts'
import type { LiveSetupState } from '../shared/ipc/boot-args.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PermissionId } from '../shared/ipc/permissions.ts'
import type { SetupEndOptions } from '../shared/setup/end.ts'
import type { IpcClient } from './client.ts'

/** The first-run setup: its state, its end, and the character while it plays. */
export function createJarnSetup({ invokeOp, sendOp, onDomainEvent }: IpcClient, boot?: LiveSetupState) {
  const { setup } = IPC_DOMAIN
  // Without a boot state this is null until an event or a reply fills it, so callers of `getSync`
  // must handle null.
  let known = boot ?? null
  // Registered on creation, so `getSync` follows the events even if the page never calls
  // `onState`. Each call of this function adds another such subscription and another separate
  // `known`.
  onDomainEvent(setup, 'setup:state', (state) => {
    known = state
  })
  return {
    async get() {
      const state = await invokeOp(setup, 'jarn:setup:get')
      // Only a reply with a boolean `active` replaces the stored state. If `known` is `{ active:
      // true }` and the reply is null, `get` returns null while `getSync` still returns `{ active:
      // true }`. A rejected call never gets this far and leaves the state as it was.
      if (typeof state?.active === 'boolean') known = state
      return state
    },
    /** Returns the last known state without a message. */
    getSync: () => known,
    // Does not itself hand over the state known so far. Read `getSync` for the starting value.
    onState: (callback: (state: LiveSetupState) => void) => onDomainEvent(setup, 'setup:state', callback),
    setStage: (stage: number) => invokeOp(setup, 'jarn:setup:stage', stage),
    complete: (options?: SetupEndOptions) => invokeOp(setup, 'jarn:setup:complete', options),
    starterContext: () => invokeOp(setup, 'jarn:setup:starterContext'),
    afterSignIn: () => invokeOp(setup, 'jarn:setup:afterSignIn'),
    later: () => invokeOp(setup, 'jarn:setup:later'),
    replayTour: () => invokeOp(setup, 'jarn:setup:replayTour'),

    flyTo: (point: Point | null) => invokeOp(setup, 'jarn:setup:flyTo', point),
    scale: (scale: number) => invokeOp(setup, 'jarn:setup:scale', scale),
    visible: (on: boolean) => invokeOp(setup, 'jarn:setup:visible', on),
    art: (id: string | null) => invokeOp(setup, 'jarn:setup:art', id),
    spot: (name: 'center' | 'settings') => invokeOp(setup, 'jarn:setup:spot', name),

    dragHelper: (permission: PermissionId | null) => invokeOp(setup, 'jarn:setup:dragHelper', permission),
    dragApp: () => sendOp(setup, 'jarn:setup:dragApp'),
    dragHelperClose: () => sendOp(setup, 'jarn:setup:dragHelperClose'),
    showAppInFinder: () => sendOp(setup, 'jarn:setup:showAppInFinder'),
  }
}
