/*
 * Shows one line of status text. When the text changes, the former line stays beside the new one
 * for 320 ms, held in a single `swap` state that rendering fills and a timer empties.
 */
import { useEffect, useState } from 'react'
import type { ToolHint } from '../../../shared/island/records.ts'
import { classNames } from '../../shared/class-names.ts'
import textStyles from '../controls/text.module.css'
import { ToolLogo } from '../tiles/tool-tile.tsx'
import { ThinkingIndicator } from './thinking-indicator.tsx'
import styles from './working.module.css'

const INTENT_SWAP_MS = 320

interface IntentLineProps {
  text: string
  /** The tooltip, where the text is a shortened form. */
  detail?: string
  app?: ToolHint | null
  thinking?: boolean
  /**
   * Removes the logo and the text lines; the status element, its tooltip and an autopilot tag
   * remain.
   */
  stopped?: boolean
  autopilot?: boolean
  centered?: boolean
}

/** Says what Jarn is doing right now. */
export function IntentLine({ text, detail, app, thinking, stopped, autopilot, centered }: IntentLineProps) {
  const shown = text || (thinking ? 'Thinking' : 'Working')
  const [swap, setSwap] = useState<{ shown: string; outgoing?: string }>({ shown })
  // Setting state while rendering makes React render again before it commits, so the new text
  // never appears without its outgoing line. The comparison ends the loop, as the next pass finds
  // both equal.
  if (swap.shown !== shown) setSwap({ shown, outgoing: swap.shown })

  useEffect(() => {
    if (swap.outgoing === undefined) return
    // Storing a swap without `outgoing` drops the old line. A change within the 320 ms clears this
    // timer, and the newer swap starts its own.
    const timer = setTimeout(() => setSwap({ shown: swap.shown }), INTENT_SWAP_MS)
    return () => clearTimeout(timer)
  }, [swap])

  return (
    <div
      className={styles.intent}
      role="status"
      title={detail || shown}
      data-centered={centered}
      data-stopped={stopped}
    >
      {autopilot && (
        <span
          className={classNames(textStyles.tag, styles.autopilot)}
          title="Autopilot: Jarn is continuing on its own. Press × to stop."
        >
          Autopilot
        </span>
      )}
      {!stopped && app && <ToolLogo app={app} />}
      {!stopped && (
        <span className={styles.lines}>
          {swap.outgoing && (
            <span key={swap.outgoing} className={styles.outgoing} aria-hidden="true">
              {swap.outgoing}
            </span>
          )}
          <ThinkingIndicator label={shown} dot={false} active={false} />
        </span>
      )}
    </div>
  )
}
