/*
 * Gives the onboarding page its calls and events, split over two domains: reading, requesting and
 * opening permissions goes under `permissions`, the rest under `onboarding`. Progress runs both
 * ways, since `saveStep` reports a step and `onGoToStep` tells the page to move to one. The exit
 * is made of separate calls, and the page decides their order.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PermissionPane } from '../shared/ipc/permissions.ts'
import type { PttMods, PttScoutEvent } from '../shared/ipc/ptt.ts'
import type { ExitFlightRequest } from '../shared/ipc/setup.ts'
import type { IpcClient } from './client.ts'

export function createJarnOnboarding({ invokeOp, onDomainEvent }: IpcClient) {
  const { onboarding, permissions } = IPC_DOMAIN
  return {
    // Inside the function `permissions` is the domain constant from above. The property of the
    // same name is no variable and does not hide it.
    permissions: () => invokeOp(permissions, 'jarn:permissions:grants'),
    requestMic: () => invokeOp(permissions, 'jarn:permissions:requestMic'),
    requestScreen: () => invokeOp(permissions, 'jarn:permissions:requestScreen'),
    requestAx: () => invokeOp(permissions, 'jarn:permissions:requestAx'),
    requestInput: () => invokeOp(permissions, 'jarn:permissions:requestInput'),
    openPane: (pane: PermissionPane) => invokeOp(permissions, 'jarn:permissions:openPane', pane),

    // A switch and not a one-time request: a page that passes true has to pass false itself when
    // it is finished, and the same holds for `pttScouts`.
    pttCapture: (on: boolean) => invokeOp(onboarding, 'jarn:onboarding:pttCapture', on),
    pttScouts: (on: boolean) => invokeOp(onboarding, 'jarn:onboarding:pttScouts', on),
    onPttMods: (callback: (mods: PttMods) => void) =>
      onDomainEvent(onboarding, 'onboarding:pttMods', callback),
    onPttTap: (callback: () => void) => onDomainEvent(onboarding, 'onboarding:pttTap', callback),
    onPttScout: (callback: (event: PttScoutEvent) => void) =>
      onDomainEvent(onboarding, 'onboarding:pttScout', callback),

    // The step arrives as a bare number with no range check here, so the page must cope with one
    // it does not know.
    onGoToStep: (callback: (step: number) => void) =>
      onDomainEvent(onboarding, 'onboarding:goToStep', callback),
    saveStep: (step: number) => invokeOp(onboarding, 'jarn:onboarding:step', step),
    /** The window hides until the video is over. */
    playVideo: (onDesktop: boolean) => invokeOp(onboarding, 'jarn:onboarding:video', onDesktop),
    flyToNotch: (request: ExitFlightRequest) => invokeOp(onboarding, 'jarn:onboarding:flyToNotch', request),
    liftForExit: () => invokeOp(onboarding, 'jarn:onboarding:liftForExit'),
    complete: () => invokeOp(onboarding, 'jarn:onboarding:complete'),
    /** Points out the island's controls one by one. */
    walkthrough: () => invokeOp(onboarding, 'jarn:onboarding:walkthrough'),
    // Sends only its own message. Closing does not also call `complete`, so a finished onboarding
    // has to be reported separately.
    close: () => invokeOp(onboarding, 'jarn:onboarding:close'),
  }
}
