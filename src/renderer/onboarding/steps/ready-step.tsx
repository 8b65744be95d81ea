import type { RefObject } from 'react'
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
  flight: Flight | undefined
  heroRef: RefObject<HTMLDivElement | null>
}

export function ReadyStep({ flight, heroRef }: ReadyStepProps) {
  const keys = PTT_TRIGGER_LABEL[useTrigger()]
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
      <Button
        small
        className={styles.video}
        onClick={() => withoutWaiting(() => window.jarnOnboarding.playVideo())}
      >
        See what Jarn can do
      </Button>
    </section>
  )
}
