/*
 * Puts together the main object that pages use, from the member sets of many features and a group
 * of calls written out here. Every member set gets the same client, so all messages leave through
 * one place. The calls written out here cover settings, onboarding, the applications in use, input
 * and the microphone, and each names the domain that its channel belongs to, apart from a few that
 * use plain `invoke`. Apart from the fixed `platform` value, no data is held here: a page asks for
 * a value and, where there is a matching event, follows its changes.
 */
import type { PageEndpoint } from '../platform/page-endpoint.ts'
import type { UseCaseId } from '../shared/backend/use-cases.ts'
import { CONNECTORS_IPC } from '../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { Theme, VoiceStyle } from '../shared/ipc/settings.ts'
import { accountMembers } from './account.ts'
import { agentSessionMembers } from './agent-sessions.ts'
import { appLearningMembers } from './app-learning.ts'
import { audioMembers } from './audio.ts'
import { backendMembers } from './backend.ts'
import { backgroundProjectMembers } from './background-projects.ts'
import { backgroundTaskMembers } from './background-tasks.ts'
import { characterMembers } from './character.ts'
import type { IpcClient } from './client.ts'
import { codingHelpMembers, codingWorkMembers, terminalWatchMembers } from './coding-work.ts'
import { computerActMembers } from './computer-acts.ts'
import { crewMembers } from './crews.ts'
import { dailyMembers } from './daily.ts'
import { desktopMembers } from './desktop.ts'
import { diagnosticsMembers } from './diagnostics.ts'
import { dictationMembers } from './dictation.ts'
import { fileMembers } from './files.ts'
import { islandMembers } from './island.ts'
import { jobMembers } from './jobs.ts'
import { liveLineMembers } from './live-line.ts'
import { createLoop } from './loop.ts'
import { mailboxMembers } from './mailbox.ts'
import { overlayMembers } from './overlay.ts'
import { projectKnowledgeMembers } from './project-knowledge.ts'
import { pttMembers } from './ptt.ts'
import { roadmapMembers } from './roadmap.ts'
import { screenMembers } from './screen.ts'
import { setupStepsMembers } from './setup-steps.ts'
import { skillMembers } from './skills.ts'
import { workspacesMembers } from './workspaces.ts'

/**
 * `platform` becomes a plain property, so a page reads it without a message and it stays the same
 * for the life of the object.
 */
export function createJarn(client: IpcClient, platform: PageEndpoint['systemName']) {
  // `invoke` takes a channel alone, while `invokeOp` takes the domain first. Mixing them up shifts
  // the arguments by one place.
  const { invoke, invokeOp, onDomainEvent } = client
  const { loop, memory, onboarding, permissions, ptt, settings } = IPC_DOMAIN
  // Order counts among the spreads, because a later member replaces an earlier one of the same
  // name. The members written out at the end win over all spreads, so check the names in the
  // feature files before adding one. `getDevServers` is picked singly from the coding work
  // members, and the others of that set stay out of this object.
  return {
    platform,
    ...accountMembers(client),
    ...agentSessionMembers(client),
    ...appLearningMembers(client),
    ...audioMembers(client),
    ...backendMembers(client),
    ...backgroundProjectMembers(client),
    ...backgroundTaskMembers(client),
    ...crewMembers(client),
    ...characterMembers(client),
    getDevServers: codingWorkMembers(client).getDevServers,
    ...codingHelpMembers(client),
    ...terminalWatchMembers(client),
    ...computerActMembers(client),
    ...dailyMembers(client),
    ...desktopMembers(client),
    ...projectKnowledgeMembers(client),
    ...pttMembers(client),
    ...roadmapMembers(client),
    ...screenMembers(client),
    ...setupStepsMembers(client),
    ...skillMembers(client),
    ...diagnosticsMembers(client),
    ...dictationMembers(client),
    ...fileMembers(client),
    ...islandMembers(client),
    ...jobMembers(client),
    ...liveLineMembers(client),
    ...mailboxMembers(client),
    ...overlayMembers(client),
    ...workspacesMembers(client),
    loop: createLoop(client),

    /** Null until the user first picks one. */
    getTheme: () => invokeOp(settings, 'jarn:theme:get'),
    // Only sends the choice. Nothing here changes the look of the page, which has to apply the
    // theme itself.
    setTheme: (theme: Theme) => invokeOp(settings, 'jarn:theme:set', theme),
    // Never delivers null by its type, unlike `getTheme`, which may answer null before a first
    // choice.
    onThemeChanged: (callback: (theme: Theme) => void) =>
      onDomainEvent(settings, 'jarn:themeChanged', callback),
    getVoice: () => invokeOp(settings, 'jarn:voice:get'),
    // The options may be left out, but a caller that gives them must state `preview` as true or
    // false.
    setVoice: (style: VoiceStyle, options?: { preview: boolean }) =>
      invokeOp(settings, 'jarn:voice:set', style, options),
    /** Opens the setup, or brings it forward. `step` is a step of the older setup window. */
    openOnboarding: (step?: number) => invokeOp(onboarding, 'jarn:onboarding:open', step),
    getLoginItem: () => invokeOp(settings, 'jarn:loginItem:get'),
    setLoginItem: (on: boolean) => invokeOp(settings, 'jarn:loginItem:set', on),
    getUseCase: () => invokeOp(settings, 'jarn:useCase:get'),
    setUseCase: (useCase: UseCaseId) => invokeOp(settings, 'jarn:useCase:set', useCase),
    // Brings later changes only as they are announced; a page gets its starting value from
    // `getUseCase`.
    onUseCaseChanged: (callback: (useCase: UseCaseId) => void) =>
      onDomainEvent(settings, 'jarn:useCaseChanged', callback),

    /** The user's use of Jarn by day, of the last 120 days unless another number is given. */
    getUsageSeries: (days?: number) => invokeOp(memory, 'jarn:usage:series', days),

    surfaceInventory: () => invoke('jarn:surfaceInventory'),

    // Uses `invoke` with the channel alone, whereas `frontmostAppInfo` goes through the `loop`
    // domain. They are two separate channels, so the answer of one cannot be assumed to have the
    // shape of the other.
    frontmostApp: () => invoke('jarn:frontmostApp'),
    frontmostAppInfo: () => invokeOp(loop, 'jarn:frontmostAppInfo'),
    lastUserFrontmostApp: () => invokeOp(loop, 'jarn:lastUserFrontmostApp'),
    userFocusTarget: () => invokeOp(loop, 'jarn:userFocusTarget'),
    runningApps: () => invokeOp(loop, 'jarn:runningApps'),
    runningAppsDetailed: () => invokeOp(loop, 'jarn:runningAppsDetailed'),
    prepareInput: (intent: string) => invoke('jarn:prepareInput', intent),
    // Asks for one icon at a time and keeps none, so a page that draws the same list often should
    // hold on to the answers.
    getAppIcon: (key: string) => invokeOp(loop, 'jarn:appIcon', key),
    /** Seconds since the user's last input. */
    systemIdleSeconds: () => invokeOp(loop, 'jarn:systemIdleSeconds'),
    // A separate question with its own channel. It is not worked out here from
    // `systemIdleSeconds`, so the two answers come from two calls and may belong to slightly
    // different moments.
    userInputIdle: () => invokeOp(loop, 'jarn:userInputIdle'),
    // Takes text only and returns the result of the call, so a page can wait for it before it
    // tells the user that the text was copied.
    writeClipboardText: (text: string) => invoke('jarn:writeClipboardText', text),

    /** Gets the access to the user's own data for which an ask waits. */
    localAccessAllow: (source: string) => invokeOp(IPC_DOMAIN.connectors, CONNECTORS_IPC.allowAccess, source),
    // Shares its channel with `getShortcut` of the island's object. Being written after the
    // spreads, it would also replace a spread member of this name.
    getShortcut: () => invokeOp(ptt, 'jarn:shortcut:get'),
    /** To be called with the error's name when the microphone did not open. */
    reportMicFailure: (code: string) => invokeOp(permissions, 'jarn:mic:failed', code),
  }
}
