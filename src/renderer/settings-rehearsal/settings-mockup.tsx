/*
 * Renders a picture of a System Settings privacy list: two placeholder rows, then Jarn's own row
 * with its switch, and a pointer drawn over them. To assistive technology the whole drawing is one
 * image with a single label, so its parts carry no meaning of their own. The `live` flag only adds
 * a class, and the stylesheet decides what that changes.
 */
import { PANE_TITLE, type RehearsalPane } from '../../shared/setup/rehearsal-panes.ts'
import { classNames } from '../shared/class-names.ts'
import styles from './settings-mockup.module.css'

function GhostRow({ short = false }) {
  return (
    <div className={styles.row}>
      <i className={styles.ghostIcon} />
      <i className={classNames(styles.ghostName, short && styles.short)} />
      <i className={styles.switch} />
    </div>
  )
}

/** A small picture of the list in System Settings, in which the pointer turns on Jarn's switch. */
export function SettingsMockup({ pane, live = true }: { pane: RehearsalPane; live?: boolean }) {
  // The picture shows a macOS list, so Windows gets nothing.
  if (window.jarn.platform === 'win32') return null
  const title = PANE_TITLE[pane]
  const label = `Preview of the ${title} list in System Settings, with the Jarn switch turning on.`
  return (
    <div className={classNames(styles.drawing, live && styles.live)} role="img" aria-label={label}>
      <header className={styles.titleBar}>
        <i />
        <i />
        <i />
        <span>Privacy &amp; Security</span>
        <strong>Example</strong>
      </header>
      <h1>{title}</h1>
      <i className={styles.ghostText} />
      <div className={styles.list}>
        <GhostRow />
        <GhostRow short />
        <div className={styles.row}>
          <img
            src="./icons/app-icon.png"
            alt=""
            width="16"
            height="16"
            onError={(event) => {
              // Hiding by visibility keeps the icon's 16 by 16 space, so the name beside it does
              // not shift when the image fails to load.
              event.currentTarget.style.visibility = 'hidden'
            }}
          />
          <span>Jarn</span>
          <i className={classNames(styles.switch, styles.jarnSwitch)} />
        </div>
      </div>
      <svg className={styles.pointer} width="11" height="16" viewBox="0 0 11 16" aria-hidden="true">
        <path d="M1 1v12.2l3.1-2.9 1.9 4.4 2-.9-1.9-4.2h4z" />
      </svg>
    </div>
  )
}
