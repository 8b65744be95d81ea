import type { DragPermission } from '../../shared/setup/drag-permissions.ts'
import { XIcon } from '../shared/icons/glyphs.tsx'
import { BareButton, IconButton } from '../ui/kit/controls/button.tsx'
import styles from './drag-card.module.css'

const COPY: Record<DragPermission, { title: string; sub: string }> = {
  ax: { title: 'Not in the list? Drag Jarn there', sub: 'Then Jarn can click and type for you.' },
  screen: { title: 'Not in the list? Drag Jarn there', sub: 'Then Jarn can see what you ask about.' },
}

/** Offers Jarn as a file that the user drags into the list in System Settings. */
export function DragCard({ permission }: { permission: DragPermission }) {
  const { jarnSetup } = window
  const { title, sub } = COPY[permission]
  return (
    <section className={styles.card}>
      <header>
        <span className={styles.badge} aria-hidden="true">
          <svg viewBox="0 0 16 16" aria-hidden="true">
            <path d="M8 13V3M3.5 7.5 8 3l4.5 4.5" />
          </svg>
        </span>
        <div>
          <h1>{title}</h1>
          <p>{sub}</p>
        </div>
        <IconButton small label="Close" onClick={() => jarnSetup.dragHelperClose()}>
          <XIcon />
        </IconButton>
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: "Show in Finder" is the way without a pointer */}
      <div
        className={styles.row}
        draggable
        onDragStart={(event) => {
          // The system drags the application itself in place of this element.
          event.preventDefault()
          jarnSetup.dragApp()
        }}
      >
        <img src="./icons/app-icon.png" alt="" draggable={false} />
        <strong>Jarn</strong>
        <span>Drag to add</span>
      </div>
      <BareButton className={styles.link} onClick={() => jarnSetup.showAppInFinder()}>
        Show in Finder
      </BareButton>
    </section>
  )
}
