/*
 * Lists what a task still has running, with buttons to show or stop it, and draws the picture of a
 * page or simulator. Both parts work through the card's `controls`: the buttons send a command
 * with the resource's id, and the picture is drawn from `controls.preview`. The list comes from
 * the task itself, so a stopped resource leaves it only when the task is updated.
 */
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { classNames } from '../../../../shared/class-names.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import kit from '../../../visuals/visuals.module.css'
import type { AgentControls } from '../use-task-controls.ts'
import styles from './sections.module.css'

interface TaskResourcesProps {
  task: BackgroundTask
  controls: AgentControls
}

/** The programs, pages and simulators that the task keeps open. */
export function TaskResources({ task, controls }: TaskResourcesProps) {
  // A task without a list of resources is treated like one with an empty list, and neither draws a
  // section.
  const running = task.resources?.filter(({ status }) => status === 'running') ?? []
  if (running.length === 0) return null
  // While `busy` holds, the buttons of all rows are disabled, not just those of the row that was
  // pressed. A process has no "Show" button. Where a title is empty, the address names the row and
  // its "Stop" button.
  const { busy, control } = controls
  return (
    <section className={styles.section} aria-label="Still open">
      <h3>Still open</h3>
      <ul className={classNames(kit.panel, kit.rows)}>
        {running.map(({ id, kind, title, url }) => (
          <li key={id} className={kit.line}>
            <span
              className={classNames(kit.grow, text.oneLine, kind === 'process' && kit.mono)}
              title={title}
            >
              {title || url}
            </span>
            {kind !== 'process' && (
              <Button small disabled={busy} onClick={() => control('preview', { resourceId: id })}>
                Show
              </Button>
            )}
            <Button
              small
              tone="plain"
              aria-label={`Stop ${title || url}`}
              disabled={busy}
              onClick={() => control('stop-resource', { resourceId: id })}
            >
              Stop
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}

/** A page or simulator of the task, which takes clicks. */
export function TaskPicture({ controls: { preview, busy, clickPicture } }: { controls: AgentControls }) {
  // There is a picture only while `controls` holds a preview, whatever the task's own list says.
  if (!preview) return null
  // The address is optional and only adds a caption. The click event goes unchanged to
  // `clickPicture`, which needs the point that was hit; dragging is off so that a press that moves
  // doesn't pick up the image.
  const { image, url, kind } = preview
  return (
    <figure className={styles.picture}>
      {url && <figcaption className={text.oneLine}>{url}</figcaption>}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a click needs a point in the picture */}
      <img
        src={image}
        alt={kind === 'simulator' ? "The task's simulator" : "The task's page"}
        draggable={false}
        aria-busy={busy}
        onClick={clickPicture}
      />
    </figure>
  )
}
