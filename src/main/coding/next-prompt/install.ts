/*
 * Carries an ask from the island to the character page, together with a summary of the session
 * that it concerns. The page gets it as an event, so a successful answer means that the ask was
 * sent, not that a prompt has been written.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { Account } from '../../account/install.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { frameAlive } from '../../ipc/page-send.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import type { AgentSessions } from '../sessions/install.ts'
import { promptSession } from './prompt-session.ts'

interface NextPromptDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Pick<Lifecycle, 'onStart'>
  account: { auth: Pick<Account['auth'], 'getCurrentSession'> }
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'nudgeFocus'>
  coding: Pick<AgentSessions, 'getAgentSessions'>
}

/** Lets the island have the next prompt for a coding-agent session written. The character page shows it. */
export function installNextPrompt({ platform, lifecycle, account, surfaces, coding }: NextPromptDeps): void {
  // Being signed out is an ordinary answer, given before any session is read. An ended session or
  // a missing character page rejects, so the caller can tell these cases apart.
  async function suggestPrompt(ask: string, sessionId: string): Promise<{ ok: boolean }> {
    if ((await account.auth.getCurrentSession()) === null) return { ok: false }
    const session = (await coding.getAgentSessions()).find((each) => each.sessionId === sessionId)
    if (!session) throw new Error('This session has ended.')
    const character = surfaces.getCharacterWindow()
    if (!character || !frameAlive(character.page)) throw new Error('The character page is not there.')
    // Keys that Jarn presses for this ask must reach the user's app.
    surfaces.nudgeFocus(false)
    emitDomainEvent(character, IPC_DOMAIN.island, 'guide:nextPrompt', ask, {
      target: session.agent,
      session: promptSession(session),
    })
    return { ok: true }
  }

  lifecycle.onStart('next prompt', () => {
    // The ask is trimmed before its length is checked, so one of spaces alone is refused and never
    // reaches suggestPrompt.
    createDomainIpcShim(platform.messages, IPC_DOMAIN.background).handle(
      'jarn:suggestPrompt',
      { callers: ['island'], args: [z.string().trim().min(1).max(300), z.string().max(200)] },
      (_event, ask, sessionId) => suggestPrompt(ask, sessionId),
    )
  })
}
