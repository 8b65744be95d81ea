import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { writeClipboardForUser } from '../../desktop/input/user-copy.ts'
import { createRunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import { createRelayToSurfaces } from '../../surfaces/relay-to-surfaces.ts'
import type { AgentWork } from '../agent-work.ts'
import type { AgentSessions } from '../sessions/install.ts'
import { createEnvWriter } from './env-file.ts'
import { createSetupStepsExtractor } from './extract-steps.ts'
import { createReplyReader } from './final-reply.ts'
import { createSetupOffers } from './offer.ts'
import { createSetupQuestions } from './questions.ts'
import { createSetupRun } from './run-steps.ts'
import { cancelLeftSteps, createStepRunner, type StepTasks } from './step-task.ts'

const TYPING_SECONDS = 3
const REPLY_CHARS = 500

interface SetupStepsDeps {
  platform: Pick<Platform, 'messages' | 'os' | 'power' | 'clipboard'>
  lifecycle: Lifecycle
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'getIslandWindow' | 'revealIslandFor'>
  callAsUser: CallAsUser
  toolchain: Toolchain
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  coding: Pick<AgentSessions, 'liveAgentSessions' | 'getAgentSessions' | 'onAgentSessions'>
  agentWork: Pick<AgentWork, 'sendProjectFollowUp'>
  tasks: StepTasks
  defaultBrowser(): string
}

export type SetupSteps = ReturnType<typeof installSetupSteps>

/** Does the steps that coding agents leave the user to do in web services, when the user wants that. */
export function installSetupSteps(deps: SetupStepsDeps) {
  const { platform, lifecycle, surfaces, coding, tasks } = deps
  const { isBlockedPath } = deps.blockedFolders
  const relayToSurfaces = createRelayToSurfaces(surfaces)
  const now = Date.now
  const log = (line: string) => console.log(`[jarn-setup-steps] ${line}`)
  const userTyping = () => platform.power.idleSeconds() < TYPING_SECONDS

  async function handBack({ sessionId, agent }: AgentSession, text: string): Promise<string> {
    const session = (await coding.getAgentSessions()).find((each) => each.sessionId === sessionId)
    const name = codingAgentName({ agent })
    const rests = session && session.state !== 'working' && (agent === 'codex' || session.turnEnded)
    if (rests && !userTyping()) {
      const sent = await deps.agentWork.sendProjectFollowUp(session, text).then(
        () => true,
        () => false,
      )
      if (sent) return `sent the values to ${name}`
    }
    const copied = await writeClipboardForUser(text, platform.clipboard)
    return copied.ok ? `the summary for ${name} is on your clipboard` : ''
  }

  const questions = createSetupQuestions({
    now,
    log,
    ask: (question) => void relayToSurfaces('jarn:setupSteps:question', question),
    ensureVisible: surfaces.revealIslandFor,
  })
  const run = createSetupRun({
    now,
    questions,
    handBack,
    runStep: createStepRunner({ tasks, defaultBrowser: deps.defaultBrowser }),
    writeEnv: createEnvWriter(createRunGit({ os: platform.os, toolchain: deps.toolchain }), isBlockedPath),
    showRun: (view) => void relayToSurfaces('jarn:setupSteps:runChanged', view),
    ensureVisible: surfaces.revealIslandFor,
    report: postIslandNotice,
  })
  const offers = createSetupOffers({
    now,
    log,
    questions,
    userTyping,
    readReply: createReplyReader(platform.os.homeFolder, isBlockedPath),
    extract: createSetupStepsExtractor(deps.callAsUser),
    findSession: (id) => coding.liveAgentSessions().find(({ sessionId }) => sessionId === id),
    run: run.run,
  })

  lifecycle.onStart('setup steps', () => {
    const left = cancelLeftSteps(tasks)
    if (left > 0) log(`canceled ${left} step task(s) left open by an earlier run`)
    const { handle } = createDomainIpcShim(platform.messages, IPC_DOMAIN.background)
    const id = z.string().max(100)
    handle(
      'jarn:setupSteps:answer',
      { callers: TASK_PAGES, args: [id, z.string().transform((reply) => reply.slice(0, REPLY_CHARS))] },
      (_event, question, reply) => questions.answer(question, reply),
    )
    handle('jarn:setupSteps:presented', { callers: TASK_PAGES, args: [id] }, (_event, question) =>
      questions.presented(question),
    )
    handle('jarn:setupSteps:dismissed', { callers: TASK_PAGES, args: [id] }, (_event, question) =>
      questions.dismissed(question),
    )
    handle('jarn:setupSteps:run', { callers: TASK_PAGES }, run.view)
    coding.onAgentSessions(offers.observe)
  })
  const end = () => {
    offers.stop()
    questions.clear()
    run.clear()
  }
  lifecycle.onAccountChange('setup steps', () => {
    end()
    cancelLeftSteps(tasks)
  })
  lifecycle.onCleanUp('will-quit', 'setup steps', end)
  return { attentionClaims: offers.attentionClaims }
}
