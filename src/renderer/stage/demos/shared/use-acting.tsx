import { useMemo, useState } from 'react'
import type { Point } from '../../../../shared/desktop/frame.ts'
import type { SceneRun } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import styles from './acting.module.css'

const ARRIVED_MS = 250
const STEP_MS = 30

/** Lets Jarn act on a demo's window: `act` moves the drawn pointer onto an anchor and says what happens there. */
export function useActing() {
  const { anchor, store, fly } = useStage()
  const [label, setLabel] = useState<{ p: Point; text: string } | null>(null)
  const acts = useMemo(
    () => ({
      /** Returns the point, or nothing when there is no such anchor. `text` may be empty. */
      async act(name: string, text: string, run: SceneRun, offset: Point = { x: 0, y: 0 }) {
        const target = anchor(name)
        if (!target) return undefined
        const p = { x: target.cx + offset.x, y: target.cy + offset.y }
        setLabel({ p, text })
        await run.glide(p)
        await run.sleep(ARRIVED_MS)
        return p
      },
      clear: () => setLabel(null),
      /** Hides the drawn pointer and shows the user's own again. */
      release(): void {
        setLabel(null)
        store.set({ pointer: null, cursorHidden: false })
        fly(null)
      },
    }),
    [anchor, store, fly],
  )
  const view = label?.text && (
    <p className={styles.label} style={{ left: label.p.x, top: label.p.y }}>
      {label.text}
    </p>
  )
  return { ...acts, view }
}

/** Types a text at this many characters a second. `show` gets each longer part of it. */
export async function typeText(
  text: string,
  charsPerSecond: number,
  show: (typed: string) => void,
  run: SceneRun,
): Promise<void> {
  const startedAt = performance.now()
  let length = 0
  while (length < text.length) {
    await run.sleep(STEP_MS)
    length = Math.ceil(((performance.now() - startedAt) / 1000) * charsPerSecond)
    show(text.slice(0, length))
  }
}
