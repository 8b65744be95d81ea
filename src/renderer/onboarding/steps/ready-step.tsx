/*
 * Shows the hero, a line about Jarn's place, and an offer to play a video. The offer takes two
 * clicks: the first swaps the button for a notice of what the video does on the computer, next to
 * the buttons that call `playVideo`. The parent holds the hero's ref and the flight, which this
 * step only turns into classes.
 */
import { type RefObject, useState } from 'react'
import { PTT_TRIGGER_LABEL } from '../../../shared/voice/ptt-trigger.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { classNames } from '../../shared/class-names.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import type { Flight } from '../exit-flight.ts'
import { Preview } from '../preview.tsx'
import styles from './ready-step.module.css'
import { useTrigger } from './use-trigger.ts'

interface ReadyStepProps {
  /**
   * Without a flight the hero keeps its plain class. Any flight adds `flying`, and `'handoff'`
   * adds `edge` as well.
   */
  flight: Flight | undefined
  heroRef: RefObject<HTMLDivElement | null>
}

export function ReadyStep({ flight, heroRef }: ReadyStepProps) {
  const keys = PTT_TRIGGER_LABEL[useTrigger()]
  // Nothing sets this back, so the two choices stay until the step unmounts.
  const [isAsking, setIsAsking] = useState(false)
  const play = (onDesktop: boolean) => withoutWaiting(() => window.jarnOnboarding.playVideo(onDesktop))
  return (
    <section className={styles.ready}>
      <div
        ref={heroRef}
        className={classNames(styles.hero, flight && styles.flying, flight === 'handoff' && styles.edge)}
      >
        <Preview art="flyingloop" title="Jarn" className={styles.character} />
      </div>
      <h1>You are all set</h1>
      <p>
        {IS_WIN
          ? `Jarn lives at the top of your screen. Hold ${keys} any time to call it.`
          : 'Here is where Jarn lives.'}
      </p>
      {isAsking ? (
        <>
          <p className={styles.video}>
            During the video, Jarn opens a terminal, runs a command and opens a site in your browser.
          </p>
          <div className={styles.choices}>
            <Button small onClick={() => play(false)}>
              Only the video
            </Button>
            <Button small onClick={() => play(true)}>
              Show me on my desktop
            </Button>
          </div>
        </>
      ) : (
        <Button small className={styles.video} onClick={() => setIsAsking(true)}>
          See what Jarn can do
        </Button>
      )}
    </section>
  )
}
