/*
 * Wraps the shared router call into one yes-or-no question about an ask. The page's identity,
 * saved addresses, projects, windows and earlier sessions are handed to the router as context, and
 * of its reply only the project flag of the delegate part is used.
 */
import { userTurnsOfAsk, VOICE_ENVELOPE_HEAD } from '../../../../shared/asks/ask-turns.ts'
import { WEB_TOOL_URLS } from '../../../../shared/asks/mentions/sites.ts'
import { isSettingsPane } from '../../../../shared/desktop/settings-panes.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { createRouterCall } from '../../../shared/ask-routing/router-call.ts'
import type { PageChoices } from '../../../shared/user-settings/page-choices.ts'
import type { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import { isCoachOwnWindow } from '../../coach/asks/target-app.ts'
import type { CharacterMemory } from './memory/character-memory.ts'
import type { Personal } from './memory/personal.ts'

/** The user waits for the answer. */
const BUDGET_MS = 5000
/**
 * Reduced to hosts once, at load, so that the router's check of a host is a plain lookup.
 */
const SERVICE_HOSTS = new Set(Object.values(WEB_TOOL_URLS).map(siteHost))

export interface GoalNeedsProjectDeps {
  page: Pick<Window, 'jarn' | 'jarnWindows'>
  choices: Pick<PageChoices, 'resolveIdentity' | 'peekUserSavedUrls'>
  memory: Pick<CharacterMemory, 'projects'>
  personal: Pick<Personal, 'personalContextForAsk'>
  sessionStore: Pick<SessionStore, 'listSessions'>
}

/** Asks the backend whether the work that an ask describes belongs in a project. Without an answer, it does. */
export function createGoalNeedsProject({
  page,
  choices,
  memory,
  personal,
  sessionStore,
}: GoalNeedsProjectDeps) {
  const { jarn, jarnWindows } = page
  const { callRouteEdge } = createRouterCall({
    ...jarn,
    resolveIdentity: choices.resolveIdentity,
    peekUserSavedUrls: choices.peekUserSavedUrls,
    personalContextForAsk: personal.personalContextForAsk,
    knownProjects: memory.projects.knownProjects,
    listWindows: jarnWindows.list,
    // Gathers the addresses of all listed sessions into one flat list, read when the router asks
    // for it. An address visited in two sessions appears twice.
    visitedAddresses: () => sessionStore.listSessions().flatMap(({ urls }) => urls.map(({ url }) => url)),
    isServiceHost: (host) => SERVICE_HOSTS.has(host),
    isVoiceEnvelope: (ask) => ask.startsWith(VOICE_ENVELOPE_HEAD),
    isJarnApp: isCoachOwnWindow,
    userTurnsOfAsk,
    isSettingsPane,
  })

  return async (ask: string): Promise<boolean> => {
    // A failed call becomes undefined here, so the returned function does not reject because the
    // router did.
    const route = await callRouteEdge(ask, { budgetMs: BUDGET_MS }).catch(() => undefined)
    // Only an explicit false says no. A route without a delegate, or a delegate without the flag,
    // counts as true, just like a failed call.
    return route?.delegate?.needsProject ?? true
  }
}
