import { IS_WIN } from '../../../shared/platform-wording.ts'
import styles from './window-controls.module.css'

const CAPTION_PATHS = ['M1 5h8', 'M1.500 1.500h7v7h-7Z', 'M1 1l8 8M9 1l-8 8']

interface WindowControlsProps {
  /** For a window with two bars: the Mac's lights are at the start, the buttons of Windows at the end. */
  side?: 'start' | 'end'
}

/** The drawn buttons of a window: lights on the Mac, and on Windows caption buttons at the end of the bar. */
export function WindowControls({ side }: WindowControlsProps) {
  if (side === (IS_WIN ? 'start' : 'end')) return null
  return (
    <div className={IS_WIN ? styles.caption : styles.lights} aria-hidden="true">
      {IS_WIN
        ? CAPTION_PATHS.map((path) => (
            <svg key={path} width="10" height="10" viewBox="0 0 10 10" aria-hidden="true">
              <path d={path} />
            </svg>
          ))
        : ['#ff5f57', '#febc2e', '#28c840'].map((color) => <i key={color} style={{ background: color }} />)}
    </div>
  )
}
