/*
 * Plays a fixed sequence of about 5.4 seconds and then calls `next`. The script moves the
 * character and steps `intro` from dark to logo to out to none, which decides what is drawn.
 */
import { useState } from 'react'
import { CENTER, NOTCH, OFFSTAGE } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import styles from './cold-open.module.css'

const COLD_OPEN_LEAD_MS = 700
const COLD_OPEN_LOGO_HOLD_MS = 1600

/** The logo appears, and the character arrives from the notch. */
export function ColdOpen() {
  const { setInteractive, setCursorHidden, visible, fly, next } = useStage()
  const [intro, setIntro] = useState<'dark' | 'logo' | 'out' | 'none'>('dark')
  useScript(async ({ sleep }) => {
    setInteractive(true)
    setCursorHidden(true)
    visible(false)
    fly(OFFSTAGE)
    await sleep(COLD_OPEN_LEAD_MS)
    setIntro('logo')
    await sleep(COLD_OPEN_LOGO_HOLD_MS)
    // Sent to the notch while still hidden, 1700 ms before it is shown, so that its visible flight
    // starts there.
    fly(NOTCH)
    await sleep(1700)
    visible(true)
    fly(CENTER)
    setIntro('out')
    await sleep(650)
    setIntro('none')
    await sleep(700)
    setCursorHidden(false)
    next()
  })
  if (intro === 'none') return null
  return (
    <div className={styles.open} data-intro={intro}>
      {intro !== 'dark' && <img src="./jarn-logo-white.svg" alt="Jarn" />}
    </div>
  )
}
