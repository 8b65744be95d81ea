/*
 * Draws one active crew: its head, the buttons that act on the whole crew, and a row for each
 * worker. The model has already settled which buttons apply, so the view only checks flags. A
 * click goes through `act`, which sends the action and turns the reply into `busy` and `refusal`,
 * and these redraw the section.
 */
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import type { CrewRow } from './crew-model.ts'
import styles from './crews.module.css'
import { CrewHead } from './parts.tsx'
import { type CrewControl, useRowControl } from './row-control.ts'
import { WorkerRow } from './worker-row.tsx'

interface CrewRowViewProps {
  row: CrewRow
  control: CrewControl
  onOpen(taskId: string): void
}

/** A crew that is at work, with a row for each worker. */
export function CrewRowView({ row, control, onOpen }: CrewRowViewProps) {
  // Covers the buttons of the crew alone. Each worker row gets the plain `control` and keeps its
  // own busy state and refusal, so pausing one worker does not block "Stop all".
  const { busy, refusal, act } = useRowControl(control)
  const { id, title, goal, tone, workers, unshownLine, canContinue, canResume } = row
  // The status paragraph stays in place while it is empty, because a screen reader announces text
  // reliably when it is put into a live region that is already there.
  return (
    <section className={styles.crew} aria-label={title}>
      <CrewHead title={title} goal={goal} tone={tone} />
      {unshownLine && <p className={text.note}>{unshownLine}</p>}
      <div className={styles.buttons}>
        {canContinue && (
          <Button
            small
            tone="ink"
            title="The Jarns are close to their safety net"
            disabled={busy}
            onClick={() => void act(id, 'continue-budget')}
          >
            Continue
          </Button>
        )}
        {canResume && (
          <Button
            small
            title="Resume every paused Jarn on this"
            disabled={busy}
            onClick={() => void act(id, 'resume')}
          >
            Resume all
          </Button>
        )}
        <Button small title="Stop every Jarn on this" disabled={busy} onClick={() => void act(id, 'stop')}>
          Stop all
        </Button>
      </div>
      <p role="status" className={text.note} data-tone="danger">
        {refusal}
      </p>
      {workers.length > 0 && (
        <ul className={styles.workers}>
          {workers.map((worker) => (
            <WorkerRow key={worker.id} crewId={id} worker={worker} control={control} onOpen={onOpen} />
          ))}
        </ul>
      )}
    </section>
  )
}
