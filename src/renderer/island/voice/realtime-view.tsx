/*
 * Shows the voice line: its connection, the last exchange, and the controls for the microphone and
 * for closing. `RealtimeView` fills one `Strip` from `mirror`, choosing between a peek, an
 * ordinary answer and the running conversation. Controls that need a working connection appear
 * only while the status is `live`. Actions go out through `window.jarnIsland`; apart from a picked
 * suggestion, the view keeps no copy of the line's state.
 */
import { useState } from 'react'
import type { RealtimeLineState } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { MicOffIcon, ScreenShareIcon } from '../../shared/icons/line-icons.tsx'
import { BareButton, IconButton } from '../../ui/kit/controls/button.tsx'
import { AnswerText } from '../answer/text/answer-text.tsx'
import { isWideRealtimeAnswer } from '../answer/text/blocks.ts'
import { plainLines } from '../answer/text/inline-marks.ts'
import { ConnectionState } from '../chips/state-lines.tsx'
import { Suggestions } from '../chips/suggestions.tsx'
import { Strip } from '../controls/strip.tsx'
import text from '../controls/text.module.css'
import { IntentLine } from '../working/intent-line.tsx'
import { useWorkingLabel } from '../working/use-working-label.ts'
import { realtimeActivityTitle, realtimeTurnPreview, transcriptTurns } from './turns.ts'
import styles from './voice.module.css'
import { Wave } from './wave.tsx'

/**
 * An ended line has the same phase as a live one, so it shows no connection trouble.
 */
const PHASES = { connecting: 'connecting', error: 'dropped', live: 'live', ended: 'live' }

/**
 * Reconnecting outranks the status, and a missing line counts as live.
 */
const phaseOf = (line: IslandState['realtime']) =>
  line?.reconnecting ? 'reconnecting' : PHASES[line?.status ?? 'live']

function LiveSuggestions({ suggestions }: { suggestions: string[] }) {
  const [pickedChoice, setPickedChoice] = useState<string>()
  async function onSuggestion(choice: string): Promise<void> {
    // One choice at a time: while a pick is set, further clicks do nothing.
    if (pickedChoice !== undefined) return
    setPickedChoice(choice)
    // A rejected call is treated like a refusal. Either way the pick is cleared and the suggestion
    // can be tried again; after a success it stays picked.
    const { ok } = await window.jarnIsland.submitAsk(choice).catch(() => ({ ok: false }))
    if (!ok) setPickedChoice(undefined)
  }
  return (
    <Suggestions
      suggestions={suggestions}
      selectedSuggestion={pickedChoice}
      onSuggestion={(choice) => void onSuggestion(choice)}
    />
  )
}

/** The last exchange on the line, and what Jarn does about it. */
function Conversation({ mirror, cutout }: { mirror: IslandState; cutout: boolean }) {
  const { realtime, active = false, thinking, intent = '', task = '' } = mirror
  const labelShown = useWorkingLabel(active, intent !== '')
  // While a task runs, its intent line shows what the voice says.
  const caption = active ? '' : (realtime?.spokenLine ?? '')
  // The words still being recognised join the list as a last user turn, so they pass through the
  // same selection as the finished ones.
  const heard = realtime?.userPartial ? [{ role: 'user' as const, text: realtime.userPartial }] : []
  // A released hold's words have not arrived yet, and the turns before it are old news.
  const awaitsWords = Boolean(realtime?.pttTurnOpen) && heard.length === 0
  const title = realtimeActivityTitle(active, '', intent, { asked: task, labelShown })
  // The caption and the title are passed along as well as being rendered below.
  const turns = awaitsWords ? [] : transcriptTurns([...(realtime?.turns ?? []), ...heard], caption, title)
  const phase = phaseOf(realtime)
  // The hint appears only when nothing else has something to say. After a released hold without
  // words, `turns` is empty, so a live line with no caption, title or thinking shows "One
  // moment…".
  const idle = phase === 'live' && turns.length === 0 && !caption && !title && !thinking
  // Waiting for words outranks being muted, which outranks listening.
  const hint = awaitsWords ? 'One moment…' : realtime?.muted ? 'Muted' : 'Listening…'

  // The dropped phase is left out here because `RealtimeView` shows it below the strip with a
  // retry button. The turns are keyed by role, so the list must not hold two of the same role.
  return (
    <>
      {phase !== 'dropped' && <ConnectionState phase={phase} />}
      {turns.map((turn) => (
        <p key={turn.role} data-role={turn.role}>
          {realtimeTurnPreview(turn)}
        </p>
      ))}
      {caption && <p data-role="assistant">{caption}</p>}
      {(title || thinking) && !caption && (
        <IntentLine text={title} app={mirror.intentApp} thinking={thinking} centered={cutout} />
      )}
      {idle && <p data-role="user">{hint}</p>}
      {realtime?.notice && <p className={text.note}>{realtime.notice}</p>}
    </>
  )
}

/** Shown while the line listens without the talk keys, or is muted. */
function MicControl({ line, level }: { line: RealtimeLineState; level?: number }) {
  // A muted line keeps its button whatever the other flags say, or there would be no way to unmute
  // here.
  if (!line.replyWindow && !line.handsFree && !line.muted) return null
  return (
    <IconButton
      small
      label={line.muted ? 'Unmute' : 'Stop listening'}
      className={styles.stopTalking}
      onClick={() => void window.jarnIsland.toggleRealtimeMute()}
    >
      {line.muted ? <MicOffIcon /> : <Wave level={level} />}
    </IconButton>
  )
}

/** Tells the user that the voice has got what is on their screen. */
function ScreenSeenMark({ at }: { at: number }) {
  // The empty list selects the user's default locale, which also decides between 12 and 24 hours.
  const time = new Date(at).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })
  return (
    <span
      className={styles.screenSeen}
      role="img"
      title={`Jarn saw your screen at ${time}`}
      aria-label="Jarn sees your screen"
    >
      <ScreenShareIcon />
    </span>
  )
}

interface RealtimeViewProps {
  mirror: IslandState
  /** The ordinary answer to show; empty when there is none. */
  answer: string
  /**
   * Passed on to centre the intent line.
   */
  cutout: boolean
  /** Opens what the line of a peek is about. */
  onOpenPeek(): void
  onClose(): void
  onSize(height: number): void
}

export function RealtimeView({ mirror, answer, cutout, onOpenPeek, onClose, onSize }: RealtimeViewProps) {
  const { sessionPeek, realtime, level, readAlong, nextAction, contextSharedAt } = mirror
  // The microphone button and the screen mark disappear as soon as the line is not live; closing
  // is possible in every state.
  const trail = (
    <>
      {realtime?.status === 'live' && contextSharedAt && <ScreenSeenMark at={contextSharedAt} />}
      {realtime?.status === 'live' && <MicControl line={realtime} level={level} />}
      <IconButton small label="Close" onClick={onClose}>
        <XIcon />
      </IconButton>
    </>
  )
  // A peek hides the suggestion. The key remounts the component when the ask changes, which clears
  // the earlier pick; otherwise that pick would block the new suggestion.
  const suggestions = !sessionPeek && nextAction && (
    <LiveSuggestions key={nextAction.ask} suggestions={[nextAction.ask]} />
  )
  // Below the row, which is too narrow for the reason and the button.
  const dropped = phaseOf(realtime) === 'dropped' && (
    <ConnectionState
      phase="dropped"
      detail={realtime?.error}
      onRetry={() => void window.jarnIsland.reconnectRealtime()}
    />
  )

  // A peek comes before an answer, and an answer before the conversation. An empty peek counts as
  // none.
  function content() {
    if (sessionPeek)
      return (
        <p role="status">
          <BareButton onClick={onOpenPeek}>{sessionPeek}</BareButton>
        </p>
      )
    if (!answer) return <Conversation mirror={mirror} cutout={cutout} />
    // The width is judged on the raw answer, and `AnswerText` gets that text next to the plain
    // lines that it shows.
    return (
      <div className={styles.answer} data-scroller data-answer>
        <AnswerText
          text={plainLines(answer)}
          rawText={answer}
          wide={isWideRealtimeAnswer(answer)}
          readAlong={readAlong}
        />
      </div>
    )
  }

  // There is one place below the row, and a dropped connection takes it before a suggestion does.
  return (
    <Strip label="Voice" trail={trail} below={dropped || suggestions} onSize={onSize}>
      <div className={styles.lines}>{content()}</div>
    </Strip>
  )
}
