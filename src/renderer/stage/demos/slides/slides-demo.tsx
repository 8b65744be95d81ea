/*
 * Plays the slides demo: after the circled ask it walks through the stages, moving a highlight
 * over the slide while the card lights up in step. `current` drives this: undefined until the ask
 * is over, then a stage id, and at last "all".
 */
import { useState } from 'react'
import type { CanvasRect } from '../../canvas/anchors.ts'
import { Highlight } from '../../canvas/highlight.tsx'
import { parkBelow } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { useCircledAsk } from '../shared/explain/use-circled-ask.tsx'
import { BreakdownCard } from './breakdown-card.tsx'
import { RESPIRATION_STAGES, type RespirationStageId } from './respiration.ts'
import { SlidesMock } from './slides-mock.tsx'

const SLIDE_ASK = 'What does this mean in plain words?'
const SLIDE_NUDGE = 'Almost. Hold {point} again and draw a circle around the diagram.'

/** The user circles a diagram on a lecture slide, and Jarn explains it stage by stage. */
export function SlidesDemo() {
  const { anchor, fly, next } = useStage()
  const ask = useCircledAsk({
    line: 'se1-ask',
    ask: SLIDE_ASK,
    target: 'slide-diagram',
    nudge: SLIDE_NUDGE,
  })
  const [marked, setMarked] = useState<CanvasRect | null>(null)
  const [current, setCurrent] = useState<RespirationStageId | 'all'>()

  useScript(async (run) => {
    const diagram = await ask.invite(run)
    if (diagram) fly(parkBelow(diagram))
    // Awaiting the speech keeps highlight and card on one stage until its explanation ends.
    for (const { id, explanation } of RESPIRATION_STAGES) {
      setCurrent(id)
      // Looked up by the data-anchor that the slide sets for the same id, so both must build the
      // name alike.
      setMarked(anchor(`slide-${id}`))
      await run.say({ text: explanation })
    }
    // Lights the full card and drops the focus from the last stage.
    setCurrent('all')
    setMarked(null)
    await run.say('se2-done')
    await run.sleep(2000)
    fly(null)
    next()
  })

  return (
    <>
      <SlidesMock active={current !== undefined} />
      <Highlight rect={marked} pad={4} radius={10} />
      {ask.view}
      <BreakdownCard visible={current !== undefined} current={current} />
    </>
  )
}
