/*
 * Shows one agent session in full: its last request, its result or current activity, a timeline,
 * its subagents, and two buttons that ask Jarn for help. The session comes in through props and is
 * never changed here; local state covers only the pending requests and whether the timeline is
 * expanded. Both buttons send a sentence built from the same `subject` over `window.jarnIsland`
 * and report back through `onToast`.
 */
import { useState } from 'react'
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import { BackIcon, SpinnerGlyph } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import { StatusDot } from '../chips/status-chips.tsx'
import text from '../controls/text.module.css'
import { SessionResult } from '../results/session-result.tsx'
import { SessionTimeline } from '../visuals/lists/session-timeline.tsx'
import styles from './activity.module.css'
import { attentionStateOf } from './attention.ts'
import { relativeTime, sessionActivityLine, sessionRowTitle } from './sessions.ts'
import { activityEvents } from './steps.ts'
import { SubagentList, subagentItem } from './subagent-list.tsx'

interface SessionScreenProps {
  session: AgentSession
  label: string
  onBack(): void
  onToast(line: string): void
}

export function SessionScreen({ session, label, onBack, onToast }: SessionScreenProps) {
  const { sessionId, updatedAt, lastUserAsk, subagents } = session
  // False until the session is done, and empty when the chosen text is blank. In both cases the
  // screen shows the one-line activity instead.
  const result = session.state === 'done' && (session.doneSummary || session.lastMessage).trim()
  const subject = `my ${codingAgentName(session)} session in ${label}`
  // A request that was taken keeps its spinner until the session moves on.
  const [suggestedAt, setSuggestedAt] = useState<number>()
  // Derived, so nothing has to reset it: a request made at `updatedAt` 1 counts as pending while
  // the session is still at 1, and ends by itself when an update brings 2.
  const suggesting = suggestedAt === updatedAt
  const [explaining, setExplaining] = useState(false)
  const [showAll, setShowAll] = useState(false)

  // A rejected call becomes `undefined`, which keeps two outcomes apart: a reply without `ok` asks
  // the user to sign in, and no reply at all reports a failure.
  async function suggest(): Promise<void> {
    if (suggesting) return
    // Set before the wait, so that the spinner shows at once and further clicks stop at the guard
    // above.
    setSuggestedAt(updatedAt)
    const reply = await window.jarnIsland
      .suggestPrompt(`Write the next prompt for ${subject}`, sessionId)
      .catch(() => undefined)
    // An accepted request leaves `suggestedAt` in place on purpose; clearing it here would end the
    // spinner before the session moves on.
    if (reply?.ok) return
    setSuggestedAt(undefined)
    onToast(reply ? 'Sign in to use Next step' : 'Could not write the next step right now')
  }

  // Unlike `suggest`, the spinner lasts only as long as the call itself, and success raises a
  // toast as well.
  async function explain(): Promise<void> {
    if (explaining) return
    setExplaining(true)
    const reply = await window.jarnIsland.submitAsk(`Explain what ${subject} is doing`).catch(() => undefined)
    setExplaining(false)
    onToast(reply?.ok ? 'Jarn is explaining' : 'Could not explain right now')
  }

  return (
    <div className={styles.screen}>
      <header>
        <IconButton small label="Back" onClick={onBack}>
          <BackIcon />
        </IconButton>
        <strong className={text.oneLine}>{sessionRowTitle(session, label)}</strong>
        <small>
          {relativeTime(updatedAt)}
          <StatusDot state={attentionStateOf(session)} />
        </small>
      </header>
      {lastUserAsk && <p className={text.note}>You asked: {lastUserAsk}</p>}
      {result ? <SessionResult text={result} /> : <p>{sessionActivityLine(session)}</p>}
      <SessionTimeline
        events={activityEvents(session.recentActivity)}
        working={session.state === 'working'}
        showAll={showAll}
        onShowAllChange={setShowAll}
      />
      {subagents.length > 0 && <SubagentList agents={subagents.map(subagentItem)} />}
      <footer>
        <Button onClick={() => void explain()}>{explaining && <SpinnerGlyph />}Explain</Button>
        <Button tone="ink" onClick={() => void suggest()}>
          {suggesting && <SpinnerGlyph />}Next step
        </Button>
      </footer>
    </div>
  )
}
