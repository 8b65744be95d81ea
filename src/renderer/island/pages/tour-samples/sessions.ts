/*
 * Builds three invented sessions of a coding agent, one each for working, waiting for an answer
 * and done. Each starts from the blank defaults in `session` and overrides what its state needs,
 * such as a question for the waiting one and a summary for the finished one. Times are
 * milliseconds counted back from `now`.
 */
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { HOUR, MINUTE, SAMPLE_HOME, SECOND } from './places.ts'

/**
 * The four omitted fields have no sensible default, so the type makes each sample supply them.
 * Spread this first, or its blanks would overwrite the sample's own values.
 */
const session = (project: string): Omit<AgentSession, 'sessionId' | 'startedAt' | 'updatedAt' | 'state'> => ({
  agent: 'claude-code',
  projectPath: `${SAMPLE_HOME}/${project}`,
  projectName: project,
  model: '',
  hostApp: 'Terminal',
  question: null,
  currentTool: '',
  firstUserAsk: '',
  lastUserAsk: '',
  lastMessage: '',
  doneSummary: '',
  turnEnded: false,
  subagents: [],
  recentActivity: [],
})

/** The sample sessions of coding agents. */
export function tourDemoSessions(now: number): AgentSession[] {
  // Serves as both the first and the last ask, as for a session with a single request.
  const freezeAsk = 'add a streak freeze so one missed day does not reset the whole streak'
  // Some values repeat and must change together. In the first session the subagent's id and its
  // start 6 minutes ago return in the recent activity, and the latest activity matches `updatedAt`
  // and `currentTool`. The third session was last updated 52 minutes ago, the same age as the
  // roadmap step with its title.
  return [
    {
      ...session('Streaks'),
      sessionId: 'tour-demo-session-freeze',
      title: 'Add streak freeze',
      model: 'Opus 4.5',
      state: 'working',
      startedAt: now - 18 * MINUTE,
      updatedAt: now - 12 * SECOND,
      firstUserAsk: freezeAsk,
      lastUserAsk: freezeAsk,
      currentTool: 'Edit StreakStore.swift',
      lastMessage: 'Adding a freezesLeft count to each habit, then the check that spends one.',
      editStats: {
        additions: 84,
        deletions: 12,
        files: ['StreakStore.swift', 'HabitRow.swift'],
        scope: 'observed',
      },
      subagents: [
        {
          agentId: 'tour-demo-sub-tests',
          label: 'Write tests for the freeze logic',
          state: 'working',
          currentTool: 'Edit StreakStoreTests.swift',
          startedAt: now - 6 * MINUTE,
          updatedAt: now - 30 * SECOND,
          toolUseId: '',
        },
      ],
      recentActivity: [
        { at: now - 9 * MINUTE, kind: 'tool', line: 'Read StreakStore.swift' },
        {
          at: now - 6 * MINUTE,
          kind: 'subagent',
          line: 'Agent Write tests for the freeze logic',
          subagentId: 'tour-demo-sub-tests',
        },
        { at: now - 12 * SECOND, kind: 'tool', line: 'Edit StreakStore.swift' },
      ],
    },
    {
      ...session('streaks-landing'),
      sessionId: 'tour-demo-session-landing',
      title: 'Landing page copy pass',
      model: 'Sonnet 4.5',
      hostApp: 'iTerm',
      state: 'awaiting_input',
      startedAt: now - 41 * MINUTE,
      updatedAt: now - 3 * MINUTE,
      lastUserAsk: 'tighten the hero copy and make the download button stand out',
      question: {
        text: 'Which headline should the hero use?',
        options: [
          { label: 'Build habits that stick', description: 'Short and direct' },
          { label: 'Never break the chain', description: 'Leans on the streak idea' },
        ],
      },
      lastMessage: 'I drafted two hero headlines. Which one should go live?',
    },
    {
      ...session('Streaks'),
      sessionId: 'tour-demo-session-rls',
      title: 'Lock down the habits table',
      model: 'Opus 4.5',
      state: 'done',
      turnEnded: true,
      startedAt: now - 2 * HOUR,
      updatedAt: now - 52 * MINUTE,
      lastUserAsk: 'make sure people can only see their own habits in Supabase',
      doneSummary:
        'Turned on row level security for habits and check_ins, so each person only reads their own rows.',
    },
  ]
}
