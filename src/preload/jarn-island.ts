/*
 * Assembles everything the island's page can call or listen to, by merging the member sets of
 * several features with the island's own calls. Requests go out through `invokeOp`, short signals
 * such as `pointerOver` through `sendOp`, and events come in through `onDomainEvent`, each with
 * the domain that its channel belongs to. Order matters at the start: the page subscribes first
 * and then calls `listening`, and it calls `takeNotices` only after `onNotice`. No state is kept
 * here, so what the events bring has to be stored by the page.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { PagePoint, SetModeOptions } from '../shared/ipc/island.ts'
import type { PermissionPane } from '../shared/ipc/permissions.ts'
import { KNOCK_IPC, type PttMode } from '../shared/ipc/ptt.ts'
import type { IslandMode, IslandSafeArea } from '../shared/island/sizes.ts'
import type { IslandState } from '../shared/island/state.ts'
import type { TourTarget } from '../shared/setup/tour.ts'
import type { PttHealth } from '../shared/voice/ptt-notice.ts'
import { agentSessionMembers } from './agent-sessions.ts'
import { backgroundProjectMembers } from './background-projects.ts'
import { backgroundTaskMembers } from './background-tasks.ts'
import type { IpcClient } from './client.ts'
import { codingWorkMembers } from './coding-work.ts'
import { crewMembers } from './crews.ts'
import { outcomeMembers } from './daily.ts'
import { mailboxAnswerMember } from './mailbox.ts'
import { projectKnowledgeMembers } from './project-knowledge.ts'
import { setupRunMembers } from './setup-steps.ts'
import { taskViewMembers } from './task-view.ts'

export function createJarnIsland(client: IpcClient) {
  // The client is taken apart here and not in the parameter list because the member functions
  // below need it whole. The three functions are called without their object, so they must not
  // depend on `this`.
  const { invokeOp, sendOp, onDomainEvent } = client
  const { island, permissions, ptt, settings, voice } = IPC_DOMAIN
  // In an object literal a later key wins. A member written out below therefore replaces a spread
  // one of the same name, and a later spread replaces an earlier one, without an error at run
  // time. `projectIcon` is picked singly, which keeps the other project knowledge members out of
  // this object.
  return {
    ...agentSessionMembers(client),
    ...backgroundProjectMembers(client),
    projectIcon: projectKnowledgeMembers(client).projectIcon,
    ...backgroundTaskMembers(client),
    ...crewMembers(client),
    ...taskViewMembers(client),
    ...outcomeMembers(client),
    ...mailboxAnswerMember(client),
    ...codingWorkMembers(client),
    ...setupRunMembers(client),
    // The value goes to the callback as it arrives. Nothing here merges it with an earlier one.
    onUpdate: (callback: (patch: IslandState) => void) => onDomainEvent(island, 'island:update', callback),
    onOpened: (callback: () => void) => onDomainEvent(island, 'island:opened', callback),
    onShown: (callback: () => void) => onDomainEvent(island, 'island:shown', callback),
    // Comparing with true makes the second argument a real boolean even if the event leaves it
    // out. An event that carries only `true` reaches the callback as `(true, false)`, so the view
    // is preserved only on an explicit request.
    onLeaving: (callback: (leaving: boolean, preserveView: boolean) => void) =>
      onDomainEvent(island, 'island:leaving', (leaving, preserveView) =>
        callback(leaving, preserveView === true),
      ),
    // Unlike `onLeaving`, this passes the flag on untouched, so the callback must treat undefined
    // as a possible value of `toPanel`.
    onCompose: (callback: (toPanel?: boolean) => void) => onDomainEvent(island, 'island:compose', callback),
    onExpand: (callback: () => void) => onDomainEvent(island, 'island:expand', callback),
    onSlim: (callback: () => void) => onDomainEvent(island, 'island:slim', callback),
    onSafeArea: (callback: (safeArea: IslandSafeArea) => void) =>
      onDomainEvent(island, 'island:safeArea', callback),
    // The callback must handle null as well as a point, since the event may carry no position.
    onCursor: (callback: (point: PagePoint | null) => void) =>
      onDomainEvent(island, 'island:cursor', callback),
    onAttention: (callback: (sessionIds: string[]) => void) =>
      onDomainEvent(island, 'island:attention', callback),
    /** The callback gets the control that the tour points at, and null at its end. */
    onTour: (callback: (target: TourTarget | null) => void) => onDomainEvent(island, 'island:tour', callback),
    /** The callback says a line of the tour. Call `tourAudioDone` when it is over. */
    onTourAudio: (callback: (line: string) => void) => onDomainEvent(island, 'island:tourAudio', callback),
    tourAudioDone: () => sendOp(island, 'island:tourAudioDone'),
    /** Whether the pages show the tour's samples in place of the user's own records. */
    onTourDemo: (callback: (on: boolean) => void) => onDomainEvent(island, 'island:tourDemo', callback),
    /** Call after subscribing to the events above. The island is not shown before. */
    listening: () => sendOp(island, 'jarn:island:listening'),

    // Height comes before width. To set only the width, pass undefined in the height's place, as
    // in `setMode(mode, undefined, 300)`; otherwise the number is taken as a height.
    setMode: (mode: IslandMode, height?: number, width?: number, options?: SetModeOptions) =>
      invokeOp(island, 'jarn:island:setMode', mode, height, width, options),
    pointerOver: (over: boolean) => sendOp(island, 'jarn:island:pointerOver', over),
    nudgeFocus: (on: boolean) => invokeOp(island, 'jarn:island:nudgeFocus', on),
    captureBackdrop: () => invokeOp(island, 'jarn:island:captureBackdrop'),

    submitAsk: (text: string, own?: string) => invokeOp(island, 'jarn:island:submitAsk', text, own),
    answer: (text: string) => invokeOp(island, 'jarn:island:answer', text),
    replying: () => sendOp(island, 'jarn:island:replying'),
    reconnectRealtime: () => invokeOp(island, 'jarn:island:reconnectRealtime'),
    toggleRealtimeMute: () => invokeOp(island, 'jarn:island:toggleRealtimeMute'),
    /** Sends a heard reply that the user has reviewed. */
    endVoice: (text: string) => invokeOp(island, 'jarn:island:endVoice', text),
    endRealtime: () => invokeOp(island, 'jarn:island:endRealtime'),
    // A caller that gives options must state `userInitiated`, while `closes` may be left out.
    // Without options the call passes undefined, and no default is filled in here.
    cancelTask: (options?: { userInitiated: boolean; closes?: boolean }) =>
      invokeOp(island, 'jarn:island:cancelTask', options),
    dismiss: (options?: { unlessTyping: boolean }) => invokeOp(island, 'jarn:island:dismiss', options),
    endPeek: () => invokeOp(island, 'jarn:island:endPeek'),

    // The permission calls run under the `permissions` domain and not under `island`.
    // `openPermission` uses the same channel as `openPane` in the onboarding object, so a change
    // to its argument concerns both.
    getPermissions: () => invokeOp(permissions, 'jarn:permissions:state'),
    recheckPermissions: () => invokeOp(permissions, 'jarn:permissions:recheck'),
    openPermission: (pane: PermissionPane) => invokeOp(permissions, 'jarn:permissions:openPane', pane),
    dismissPermission: () => invokeOp(permissions, 'jarn:permissions:dismissCard'),
    relaunchForPermission: () => invokeOp(permissions, 'jarn:permissions:relaunch'),

    // The main page's object offers the same channel under the same name, so both kinds of page
    // depend on the shape of this answer.
    getShortcut: () => invokeOp(ptt, 'jarn:shortcut:get'),
    getPttHealth: () => invokeOp(ptt, 'jarn:ptt:health'),
    onPttHealth: (callback: (health: PttHealth) => void) => onDomainEvent(ptt, 'ptt:health', callback),
    /** Opens a hold, or ends and sends the one that is open. */
    pttPillToggle: (mode?: PttMode) => invokeOp(ptt, 'jarn:ptt:pillToggle', mode),
    // This event belongs to the `island` domain although its value is a `PttMode`. The
    // neighbouring `onPttHealth` listens under `ptt`, so the two registrations differ in more than
    // the channel.
    onPttSound: (callback: (mode: PttMode) => void) => onDomainEvent(island, 'island:pttSound', callback),
    knock: {
      // Both knock calls use the `voice` domain. They sit in a nested object, so a page reaches
      // them as `knock.state()` and `knock.setEnabled(on)`, and a spread of the outer object
      // copies them as one member.
      state: () => invokeOp(voice, KNOCK_IPC.state),
      setEnabled: (on: boolean) => invokeOp(voice, KNOCK_IPC.setEnabled, on),
    },

    // Gives the value to start with; later changes come through `onDevBadgeChanged`. All three
    // badge members use the `settings` domain.
    getDevBadge: () => invokeOp(settings, 'jarn:devBadge:get'),
    setDevBadge: (show: boolean) => invokeOp(settings, 'jarn:devBadge:set', show),
    onDevBadgeChanged: (callback: (show: boolean) => void) =>
      onDomainEvent(settings, 'jarn:devBadgeChanged', callback),

    onNotice: (callback: (line: string) => void) => onDomainEvent(island, 'island:notice', callback),
    /** Returns the notices queued for this page. Call it after subscribing with `onNotice`. */
    takeNotices: () => invokeOp(island, 'jarn:notices:take'),
  }
}
