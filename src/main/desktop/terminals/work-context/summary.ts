/*
 * Builds the short text about recent work, with 900 characters as its limit. `buildSummary` puts
 * the newest session first, gives the terminal tabs the space that is left, and adds the other
 * sessions only if their whole sentence still fits. It needs the sessions newest first, and the
 * tabs with their repeats, because it groups and counts them itself.
 */
import type { RecentClaudeSession, WorkTerminal } from '../../../../shared/coding/work-context.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { isWithin } from '../../../../shared/util/is-within.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { isWorkFolder } from './work-terminals.ts'

const SUMMARY_CHARS = 900
const SUMMARY_TERMINALS = 6
const REST_TOPIC_CHARS = 60
const COMMAND_LABELS = new Map([
  ['claude', 'Claude Code'],
  ['codex', 'Codex'],
])

const withTilde = (path: string, home: string) =>
  isWithin(path, home) ? `~${path.slice(home.length)}` : path

function terminalTabsLine(
  rows: readonly WorkTerminal[],
  home: string,
  maxGroups: number,
  maxChars: number,
): string {
  const tabs = rows.filter(({ cwd }) => isWorkFolder(cwd, home))
  const groups = [
    ...Map.groupBy(tabs, ({ app, cwd, command }) => JSON.stringify([app, cwd, command])).values(),
  ]
  if (groups.length === 0) return ''

  function labelOf(group: WorkTerminal[]): string {
    const { app, cwd, command } = group[0]!
    const state = command ? `running ${COMMAND_LABELS.get(command) ?? command}` : '(idle)'
    return `${group.length > 1 ? `${group.length} ${app} tabs` : app} in ${withTilde(cwd, home)} ${state}`
  }

  function sentence(count: number): string {
    // This counts tabs, not groups: with groups of 2, 1 and 1 tabs and a count of 1, the rest is
    // "+2 more".
    const hidden = groups.slice(count).flat().length
    const items = [...groups.slice(0, count).map(labelOf), ...(hidden > 0 ? [`+${hidden} more`] : [])]
    return `Open terminal tabs (${tabs.length}): ${items.join('; ')}.`
  }

  let shown = 0
  // Groups are added until the next one would break a limit. With none shown the sentence can
  // still be "Open terminal tabs (4): +4 more.", and it is dropped only when even that is too
  // long.
  while (shown < Math.min(maxGroups, groups.length) && sentence(shown + 1).length <= maxChars) shown++
  return sentence(shown).length <= maxChars ? sentence(shown) : ''
}

function newestSessionLine(
  session: RecentClaudeSession,
  tabs: readonly WorkTerminal[],
  home: string,
): string {
  const { projectPath, notableDeps, branch, dirtyFiles, lastCommit, recentTopic } = session
  // A tab in a folder below the project counts too, and the first match gives the app's name.
  const live = tabs.find(({ cwd }) => isWithin(cwd, projectPath))
  // An empty text, an empty list and 0 dirty files become falsy entries, which the filter removes.
  const facts = [
    session.lastActiveAgo,
    session.stack,
    notableDeps.length > 0 && `uses ${notableDeps.join(' + ')}`,
    branch && `branch ${branch}`,
    dirtyFiles > 0 && countOf(dirtyFiles, 'dirty file'),
    lastCommit && `last commit "${lastCommit}"`,
  ].filter(Boolean)
  const topic = recentTopic && ` — recent topic: "${recentTopic}"`
  return `Most recent Claude Code session${live ? ` LIVE in ${live.app}` : ''} in ${withTilde(projectPath, home)} (${facts.join(', ')})${topic}.`
}

function otherSessionsLine(sessions: readonly RecentClaudeSession[]): string {
  const items = sessions.map(
    ({ projectName, lastActiveAgo, recentTopic }) =>
      `${projectName} (${lastActiveAgo}${recentTopic && `, "${ellipsize(recentTopic, REST_TOPIC_CHARS)}"`})`,
  )
  return items.length > 0 ? `Other Claude Code sessions active in the last 30 min: ${items.join('; ')}.` : ''
}

export function buildSummary(
  sessions: readonly RecentClaudeSession[],
  tabs: readonly WorkTerminal[],
  home: string,
): string {
  const [newest, ...others] = sessions
  const first = newest ? newestSessionLine(newest, tabs, home) : ''
  // The added 1 is the space that joins the two sentences.
  const tabsLine = terminalTabsLine(
    tabs,
    home,
    SUMMARY_TERMINALS,
    SUMMARY_CHARS - (first ? first.length + 1 : 0),
  )
  const summary = [first, tabsLine].filter(Boolean).join(' ')
  // `trim` removes the space that remains when one of the two parts is empty.
  const withOthers = `${summary} ${otherSessionsLine(others)}`.trim()
  return withOthers.length <= SUMMARY_CHARS ? withOthers : ellipsize(summary, SUMMARY_CHARS)
}
