/*
 * Draws the small rows that offer a next step or report something that waits or has ended, such as
 * a paused run, an open voice line or a preview. None of them keeps state: they are drawn from
 * their props, and a press goes to a callback of the caller or straight to `window.jarnIsland`,
 * whose result is dropped. The next step and the last answer reuse the pill row of `Suggestions`
 * with a single entry.
 */
import type { PausedRun } from '../../../shared/island/records.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { ArrowUpRightIcon } from '../../shared/icons/line-icons.tsx'
import { BareButton, Button, IconButton } from '../../ui/kit/controls/button.tsx'
import type { AttentionCall } from '../activity/attention.ts'
import text from '../controls/text.module.css'
import { ToolTile } from '../tiles/tool-tile.tsx'
import styles from './chips.module.css'
import { Marquee } from './marquee.tsx'
import { Suggestions } from './suggestions.tsx'

export const StatusDot = ({ state }: { state: string }) => <span className={styles.dot} data-state={state} />

const Dismiss = ({ label, onDismiss }: { label: string; onDismiss(): void }) => (
  <IconButton small label={label} title="Dismiss" onClick={onDismiss}>
    <XIcon />
  </IconButton>
)

interface NextActionChipProps {
  label: string
  onRun(label: string): void
  onDismiss?: (() => void) | undefined
}

/**
 * `onRun` receives the label itself, since `Suggestions` hands back the entry that was pressed.
 * Without `onDismiss` there is no dismiss button.
 */
export const NextActionChip = ({ label, onRun, onDismiss }: NextActionChipProps) => (
  <div className={styles.dismissable}>
    <Suggestions suggestions={[label]} lead="Next" onSuggestion={onRun} />
    {onDismiss && <Dismiss label="Dismiss next step" onDismiss={onDismiss} />}
  </div>
)

/** Without a dismiss button, because it goes with the next ask. */
export const LastAnswerChip = ({ title, onOpen }: { title: string; onOpen(): void }) => (
  <div className={styles.dismissable}>
    <Suggestions suggestions={[title]} lead="Last answer" onSuggestion={onOpen} />
  </div>
)

/** The voice line stays connected for a while after the last talk, without its microphone. */
export function LingeringLineChip({ endsAt }: { endsAt: number }) {
  // The empty list picks the default locale, so the same `endsAt`, in milliseconds, can read "3:05
  // PM" or "15:05".
  const time = new Date(endsAt).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })
  return (
    <div className={styles.paused}>
      <span>{`Jarn isn’t listening. The voice chat stays open until ${time}`}</span>
      <Button small onClick={() => void window.jarnIsland.endRealtime()}>
        Hang up
      </Button>
    </div>
  )
}

/**
 * `confirmRunId` only decides whether Yes and No are shown. The answer that goes out is the bare
 * word, without the id.
 */
export function PausedChip({ reason, text: line, doneAsk, confirmRunId }: PausedRun) {
  const { jarnIsland } = window
  // An empty string counts as absent here just as it does at the buttons below, so the roles and
  // the buttons agree.
  const hasButtons = Boolean(doneAsk || confirmRunId)
  // With buttons the row is a group named by its line, and the status role moves to the text
  // alone, so that the button labels are not part of the live message. Without buttons the whole
  // row is the status and the inner span has no role.
  const role = hasButtons ? { role: 'group', 'aria-label': line } : { role: 'status' }
  return (
    <div className={styles.paused} title={line} data-reason={reason} {...role}>
      <StatusDot state="waiting" />
      <span role={hasButtons ? 'status' : undefined}>{line}</span>
      {doneAsk && (
        <Button small onClick={() => void jarnIsland.submitAsk(doneAsk)}>
          {doneAsk}
        </Button>
      )}
      {confirmRunId &&
        ['Yes', 'No'].map((reply) => (
          <Button
            key={reply}
            small
            tone={reply === 'Yes' ? 'ink' : 'quiet'}
            onClick={() => void jarnIsland.answer(reply)}
          >
            {reply}
          </Button>
        ))}
    </div>
  )
}

/**
 * The dismiss button stands beside the large button and not in it, because HTML allows no button
 * inside another and a press would also reach `onOpen`. Any status other than "waiting" reads
 * "Done".
 */
export function AttentionChip(props: { call: AttentionCall; onOpen(): void; onDismiss(): void }) {
  const { name, summary, status, mark } = props.call
  return (
    <div className={styles.dismissable}>
      <BareButton
        className={styles.call}
        title={summary ? `${name}: ${summary}` : name}
        onClick={props.onOpen}
      >
        <ToolTile label={mark} size={26} />
        <span className={styles.callText}>
          <strong className={text.oneLine}>{name}</strong>
          {summary && <Marquee text={summary} className={text.note} />}
        </span>
        <StatusDot state={status} />
        <span className={text.note}>{status === 'waiting' ? 'Needs you' : 'Done'}</span>
      </BareButton>
      <Dismiss label={`Dismiss ${name}`} onDismiss={props.onDismiss} />
    </div>
  )
}

export function DevServerChip({
  label,
  onOpen,
  onDismiss,
}: {
  label: string
  onOpen(): void
  onDismiss(): void
}) {
  return (
    <div className={styles.dismissable}>
      <Button className={styles.pill} title={`Open ${label}`} onClick={onOpen}>
        <span className={styles.lead}>Preview</span>
        <span className={text.oneLine}>{label}</span>
        <ArrowUpRightIcon />
      </Button>
      <Dismiss label="Dismiss preview" onDismiss={onDismiss} />
    </div>
  )
}
