import { useEffect, useRef } from 'react'
import { TOUR_START, type TourTarget } from '../../../../shared/setup/tour.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import type { StageLineId } from '../../speech/lines/stage-lines.ts'

const STOPS: { target: TourTarget; line: StageLineId }[] = [
  { target: 'input', line: 't-input' },
  { target: 'live', line: 't-live' },
  { target: 'skills', line: 't-skills' },
  { target: 'roadmap', line: 't-roadmap' },
  { target: 'workspaces', line: 't-workspaces' },
  { target: 'connections', line: 't-connections' },
  { target: 'history', line: 't-history' },
  { target: 'profile', line: 't-profile' },
]

/** Takes the place of "t-input" for a user who can't hold the keys to talk yet. */
const INPUT_WITHOUT_KEYS = { text: 'Click here to type.' }

/** Points out the controls of the real notch one by one. */
export function NotchTour() {
  const { store, setInteractive, fly, notch, next } = useStage()
  const isOver = useRef(false)
  useScript(async ({ say, sleep, until }) => {
    const visit = (target: Parameters<Window['jarnStage']['tour']>[0]) =>
      until(window.jarnStage.tour(target).catch(() => false))
    setInteractive(false)
    fly(null)
    await visit(TOUR_START)
    for (const { target, line } of STOPS) {
      if (!(await visit(target))) continue
      await say(target === 'input' && !store.get().canHoldKeys ? INPUT_WITHOUT_KEYS : line)
      await sleep(350)
    }
    await visit(null)
    await sleep(600)
    isOver.current = true
    next()
  })
  useEffect(() => {
    async function tidyUp(): Promise<void> {
      await window.jarnStage.tour(null)
      // The end of the tour shows the island, which would stay open over the scene before.
      if (!isOver.current) notch('clear')
    }
    return () => withoutWaiting(tidyUp)
  }, [notch])
  return null
}
