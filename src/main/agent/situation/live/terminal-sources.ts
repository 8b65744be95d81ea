import type { AgentQuestion, AgentSession } from '../../../../shared/coding/live-work.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { sessionTtys } from '../../../coding/session-work/session-ttys.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import type { AgentSessionReading } from '../readers.ts'
import { createWarmRead } from '../warm-read.ts'

/** A `cd` in a tab behind another one does not change the signature, so a reading is not kept for long. */
const TABS_MAX_AGE_MS = 10_000
const TABS_REFRESH_MS = 10_000
const TABS_REST_AFTER_MS = 5 * 60_000
const CLOSING_CHARS = 400

export interface CodingSessions {
  liveAgentSessions(): readonly AgentSession[]
  /** What a Claude Code session's transcript says about the present. */
  sessionNowFor(
    projectPath: string,
    sessionId: string,
  ): Promise<Pick<AgentSessionReading, 'doing' | 'titleStale'> | null>
}

/** Agents also ask in plain text, and their turn then counts as done: "It is there already. Overwrite it? (y/n)" */
const closingQuestion = (message: string): string =>
  /[^\n]*\?(?:\s*[([][^\n)\]]*[)\]])?\s*$/.exec(message.slice(-CLOSING_CHARS))?.[0].trim() ?? ''

/** With the numbers by which the options are chosen. */
const asked = ({ text, options }: AgentQuestion): string =>
  [text, ...options.map(({ label }, at) => `${at + 1} ${label}`)].join(' / ')

/** The Situation's terminal tabs, coding-agent sessions and repository. */
export function createTerminalSources(terminals: Terminals, coding: CodingSessions) {
  const tabs = createWarmRead({
    read: terminals.termTabsNow,
    signature: terminals.termTabsSignature,
    maxAgeMs: TABS_MAX_AGE_MS,
    refreshMs: TABS_REFRESH_MS,
    restAfterMs: TABS_REST_AFTER_MS,
  })

  return {
    stop: tabs.stop,
    canListTermTabsUnasked: terminals.canListTermTabsUnasked,

    async termTabs() {
      const rows = await tabs.get()
      // Only a user who has a terminal open pays for the timer.
      if (rows?.length) tabs.start()
      else if (rows) tabs.stop()
      return rows
    },

    /** The repository that the user worked in last. */
    async git(): Promise<Situation['git'] | null> {
      const { sessions } = await terminals.getActiveWorkContext()
      const session = sessions.find(({ branch }) => branch)
      if (!session) return null
      const { branch, dirtyFiles, projectName } = session
      return { branch, dirty: dirtyFiles > 0, ...presentFields({ repo: projectName }) }
    },

    async agentSessions(): Promise<AgentSessionReading[]> {
      const sessions = coding.liveAgentSessions()
      const ttys = await sessionTtys(terminals.processes, sessions)
      return Promise.all(
        sessions.map(
          async ({
            sessionId,
            agent,
            state,
            hostApp,
            projectPath,
            projectName,
            model,
            title,
            lastUserAsk,
            lastMessage,
            question,
          }) => {
            const now =
              agent === 'claude-code'
                ? await coding.sessionNowFor(projectPath, sessionId).catch(() => null)
                : null
            return {
              sessionId,
              agent,
              state,
              ...presentFields({
                app: hostApp,
                title: title || lastUserAsk,
                cwd: projectPath,
                project: projectName,
                model,
                tty: ttys.get(sessionId),
                doing: now?.doing,
                asks: question ? asked(question) : state === 'done' ? closingQuestion(lastMessage) : '',
                titleStale: now?.titleStale,
              }),
            }
          },
        ),
      )
    },
  }
}
