/*
 * Draws one worker of a crew: a button that opens its task, the controls its state allows, and a
 * field to answer or instruct it. Buttons and field go through the same row control, so just one
 * request of the row is under way at a time and its refusal shows at the bottom. `WorkerField`
 * owns the typed text and learns from `send` whether it may empty itself.
 */
import { useState } from 'react'
import { CREW_TELL_MAX } from '../../../shared/crews/controls.ts'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { isSendKey } from '../controls/keyboard.ts'
import { ReplyField } from '../controls/reply-field.tsx'
import text from '../controls/text.module.css'
import type { CrewWorkerRow } from './crew-model.ts'
import styles from './crews.module.css'
import { ToneDot } from './parts.tsx'
import { type Act, type CrewControl, useRowControl } from './row-control.ts'

const ANSWER_MAX = 4000

interface WorkerFieldProps {
  label: string
  placeholder: string
  max: number
  /**
   * Also the words on the button.
   */
  button: 'Answer' | 'Tell'
  tip?: string
  busy: boolean
  /** Resolves to whether the text went through. */
  send(text: string): Promise<boolean>
}

function WorkerField({ label, placeholder, max, button, tip, busy, send }: WorkerFieldProps) {
  const [value, setValue] = useState('')
  // Text of blanks alone does not count, and nothing can be sent while the row is busy.
  const isReady = value.trim() !== '' && !busy

  async function submit(): Promise<void> {
    // The Enter key comes here without passing the button, so its `disabled` is not enough.
    if (!isReady) return
    // The text as it was at the time of sending, spaces included, to be compared with the field
    // once the reply is there.
    const sent = value
    const isDone = await send(sent.trim())
    // A refused text stays, to be sent again, and so does one that the user has changed meanwhile.
    if (isDone) setValue((now) => (now === sent ? '' : now))
  }

  return (
    <div className={styles.reply}>
      <ReplyField
        value={value}
        aria-label={label}
        placeholder={placeholder}
        maxLength={max}
        onValueChange={setValue}
        onKeyDown={(event) => {
          // Any other key is left to the field.
          if (!isSendKey(event)) return
          // Keeps the key from also doing its usual work in the field, such as a line break.
          event.preventDefault()
          void submit()
        }}
      />
      <Button
        small
        tone={isReady ? 'ink' : 'quiet'}
        title={tip}
        disabled={!isReady}
        onClick={() => void submit()}
      >
        {button}
      </Button>
    </div>
  )
}

interface WorkerRowProps {
  crewId: string
  worker: CrewWorkerRow
  control: CrewControl
  /** Opens the worker's task. */
  onOpen?(taskId: string): void
}

/**
 * Shows at most one field, since answering needs a worker that waits for input and telling needs
 * one that is queued or running.
 */
export function WorkerRow({ crewId, worker, control, onOpen }: WorkerRowProps) {
  const { busy, refusal, act } = useRowControl(control)
  // The notes serve as their own keys below, so the lines of one worker should differ from each
  // other.
  const { id, taskId, label, stateLabel, tone, progress, notes } = worker
  // Adds the worker to each control. A button sends `{ workerId: 'build' }` without any `text`, a
  // field sends `{ workerId: 'build', text: 'use port 8080' }`.
  const send = (action: Parameters<Act>[1], words?: string) =>
    act(crewId, action, words === undefined ? { workerId: id } : { workerId: id, text: words })
  // The opening button is disabled without a task or without `onOpen`, and that is what lets its
  // click handler take `taskId` as given.
  return (
    <li className={styles.worker}>
      <BareButton
        className={styles.open}
        disabled={!taskId || !onOpen}
        title={`${label}: ${stateLabel}`}
        onClick={() => onOpen?.(taskId!)}
      >
        <ToneDot tone={tone} />
        <span className={styles.lines}>
          <span className={styles.name}>
            <strong className={text.oneLine}>{label}</strong>
            <small>{stateLabel}</small>
          </span>
          {progress && <span className={styles.progress}>{progress}</span>}
          {notes.map((note) => (
            <small key={note}>{note}</small>
          ))}
        </span>
      </BareButton>
      <span className={styles.controls}>
        {worker.canPause && (
          <Button small tone="plain" disabled={busy} onClick={() => void send('pause-worker')}>
            Pause
          </Button>
        )}
        {worker.canResume && (
          <Button small disabled={busy} onClick={() => void send('resume-worker')}>
            Resume
          </Button>
        )}
        {worker.canStop && (
          <Button small tone="plain" disabled={busy} onClick={() => void send('stop-worker')}>
            Stop
          </Button>
        )}
      </span>
      {worker.canAnswer && (
        <WorkerField
          label={`Answer ${label}`}
          placeholder="Answer…"
          max={ANSWER_MAX}
          button="Answer"
          busy={busy}
          send={(words) => send('answer', words)}
        />
      )}
      {worker.canTell && (
        <WorkerField
          label={`Tell ${label} something`}
          placeholder={`Tell ${label}…`}
          max={CREW_TELL_MAX}
          button="Tell"
          tip={`${label} reads it at its next step`}
          busy={busy}
          send={(words) => send('tell', words)}
        />
      )}
      <p role="status" className={text.note} data-tone="danger">
        {refusal}
      </p>
    </li>
  )
}
