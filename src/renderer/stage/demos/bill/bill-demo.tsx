/*
 * Plays the scene in which the user circles a billing setting, hears what it does and has it
 * switched off. The script waits twice for the user, first for the circle and then for the button
 * on the offer card. Its state drives the page, the highlight and the card, and `next` ends the
 * scene.
 */
import { useState } from 'react'
import type { CanvasRect } from '../../canvas/anchors.ts'
import { Highlight } from '../../canvas/highlight.tsx'
import { parkBelow } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { useCircledAsk } from '../shared/explain/use-circled-ask.tsx'
import { useActing } from '../shared/use-acting.tsx'
import { BillingPage } from './billing-page.tsx'
import { ExplainOfferCard } from './explain-offer-card.tsx'

const BILL_ASK = 'What am I paying for here?'
const BILL_NUDGE = 'Almost. Hold {point} again and draw a circle around the setting.'
const EXPLANATION =
  'Your price goes up in December, and this setting keeps you paying. Shall I switch it off?'

/** The user circles a setting of a bill, and Jarn explains it and switches it off for them. */
export function BillDemo() {
  const { notch, fly, quiet, next } = useStage()
  const ask = useCircledAsk({
    line: 'ee1-ask',
    ask: BILL_ASK,
    target: 'ee-auto-renew',
    nudge: BILL_NUDGE,
  })
  const acting = useActing()
  // Holds the circled area. While it is null, the page is not active and no frame is drawn.
  const [setting, setSetting] = useState<CanvasRect | null>(null)
  const [isExplained, setIsExplained] = useState(false)
  const [renews, setRenews] = useState(true)
  // One promise for the life of the component, made in the state initializer so that a new render
  // does not replace it. The card's button resolves it and the script awaits it; further clicks
  // have no effect.
  const [accepted] = useState(() => Promise.withResolvers<void>())

  useScript(async (run) => {
    const circled = await ask.invite(run)
    setSetting(circled)
    // Without an area the character stays where it is, but the explanation and the offer still
    // follow.
    if (circled) fly(parkBelow(circled))
    await run.sleep(400)
    setIsExplained(true)
    // Not awaited, so the user can accept while the explanation is still being spoken; `quiet` is
    // called after that.
    void run.say({ text: EXPLANATION })

    await run.until(accepted.promise)
    quiet()
    notch('working', 'Switching off auto-renew')
    await acting.act('ee-switch', '', run)
    // Changes the page and the card together, and only after the drawn pointer has acted on the
    // switch.
    setRenews(false)
    notch('clear')
    await run.sleep(500)
    acting.release()
    await run.say('ee2-done')
    await run.sleep(1500)
    next()
  })

  return (
    <>
      <BillingPage renews={renews} active={setting !== null} />
      <Highlight rect={setting} />
      {ask.view}
      <ExplainOfferCard visible={isExplained} switchedOff={!renews} onSwitchOff={accepted.resolve} />
      {acting.view}
    </>
  )
}
