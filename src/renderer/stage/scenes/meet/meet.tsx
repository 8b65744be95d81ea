/*
 * Runs a scripted introduction in which a drawn pointer and the character move together. The first
 * half is timed as fractions of the spoken intro, so the moves fit a voice line of any length. The
 * second half sends both up to the notch while another line plays. The real cursor is hidden
 * throughout and given back just before `next`.
 */
import { useState } from 'react'
import type { Point } from '../../../../shared/desktop/frame.ts'
import { DrawnPointer } from '../../canvas/drawn-pointer.tsx'
import { behindPointer, CENTER, NOTCH_POINT } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import styles from './meet.module.css'

const CLICK_POINT: Point = { x: 900, y: 600 }
const RISE_FROM_Y = 330
const RISE_MS = 1400

/** Where the pointer is on its way round the character, from 0 to 1. */
const loopPoint = (part: number): Point => ({
  x: CENTER.x + 300 * Math.sin(part * 2 * Math.PI),
  y: CENTER.y + 130 * Math.sin(part * 4 * Math.PI),
})

/** The character introduces itself, and shows that it moves the mouse and lives in the notch. */
export function Meet() {
  const { setInteractive, setCursorHidden, scale, fly, notch, next } = useStage()
  const [pointer, setPointer] = useState<{ p: Point | null; label?: string }>({ p: null })
  const [ripple, setRipple] = useState<Point | null>(null)

  function point(p: Point, label?: string): void {
    setPointer({ p, label })
    fly(behindPointer(p))
  }

  useScript(async ({ say, sleep, until }) => {
    setInteractive(true)
    setCursorHidden(true)
    scale(3)
    fly(CENTER)
    await sleep(700)
    await say('b2-what')
    scale(1)
    await sleep(650)

    const start = Promise.withResolvers<number>()
    const intro = say('c2-intro', { onStart: start.resolve })
    // If the line ends without ever starting, the length is 0. `partNow` then gives 1, so the loop
    // is skipped and the waits shrink to nothing.
    const length = await until(Promise.race([start.promise, intro.then(() => 0)]))
    const startedAt = performance.now()
    const partNow = () => (length ? (performance.now() - startedAt) / length : 1)
    // With a line of 10,000 ms and 0.32 of it gone, waiting for 0.45 sleeps about 1300 ms.
    const untilPart = (part: number) => sleep((part - partNow()) * length)
    while (partNow() < 0.3) {
      // Dividing by 0.3 fits one full loop into the first 30% of the line.
      point(loopPoint(partNow() / 0.3), 'Moving your mouse')
      await sleep(40)
    }
    point(CLICK_POINT, 'Click')
    await untilPart(0.45)
    setRipple(CLICK_POINT)
    await untilPart(0.6)
    setRipple(null)
    point({ x: CENTER.x, y: CENTER.y + 160 }, "What's next")
    await intro

    point(NOTCH_POINT)
    await sleep(800)
    notch('working', "That's my place")
    const place = say('c5-notch')
    point({ x: NOTCH_POINT.x, y: RISE_FROM_Y })
    await sleep(450)
    const risesAt = performance.now()
    for (let part = 0; part < 1; part = (performance.now() - risesAt) / RISE_MS) {
      // Fast at first, then slowing: halfway through the time, 1 - 0.5 ** 3 = 0.875 of the rise is
      // done.
      const risen = 1 - (1 - part) ** 3
      point({ x: NOTCH_POINT.x, y: RISE_FROM_Y + (NOTCH_POINT.y - RISE_FROM_Y) * risen })
      await sleep(30)
    }
    // The loop ends without drawing part 1, so this puts the pointer exactly on the notch.
    point(NOTCH_POINT)
    await place
    await sleep(400)
    notch('clear')
    setCursorHidden(false)
    fly(null)
    next()
  })

  return (
    <>
      {ripple && <div className={styles.ripple} style={{ left: ripple.x, top: ripple.y }} />}
      <DrawnPointer {...pointer} />
    </>
  )
}
