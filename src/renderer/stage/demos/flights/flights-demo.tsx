/*
 * Plays a scripted scene in which one `step` value moves forward from asking to compared, and what
 * the site and the card show follows from it. The script acts on the bag filter before the sort,
 * because the site sorts by the total with a bag. `next` comes last, after the closing line and a
 * pause for reading.
 */
import { useState } from 'react'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { useActing } from '../shared/use-acting.tsx'
import { useInvitedAsk } from '../shared/use-invited-ask.tsx'
import { ComparisonCard } from './comparison-card.tsx'
import { FlightSite } from './flight-site.tsx'
import { compareFlights, FLIGHTS } from './flights.ts'

const FLIGHTS_ASK = 'Which of these flights is the best deal?'
const READING_MS = 3500

/**
 * Worked out once, when the module loads. Both results are objects out of FLIGHTS, as the site and
 * the card need for their identity checks.
 */
const { cheapest, best } = compareFlights(FLIGHTS)

/** Jarn makes the prices of a flight search comparable, and recommends a flight. */
export function FlightsDemo() {
  const { notch, quiet, next } = useStage()
  const ask = useInvitedAsk('es1-ask', FLIGHTS_ASK)
  const acting = useActing()
  const [step, setStep] = useState<'asking' | 'acting' | 'bag' | 'sorted' | 'compared'>('asking')
  // A later step keeps what earlier ones turned on, so `compared` still counts as sorted, and
  // `hasBag` builds on this value.
  const isSorted = step === 'sorted' || step === 'compared'

  useScript(async (run) => {
    const { lineOver } = await ask.invite(run)
    notch('working', 'Comparing flights')
    setStep('acting')
    await lineOver
    quiet()
    await run.sleep(300)

    await acting.act('flights-bag', 'Add your bag', run)
    setStep('bag')
    await run.sleep(1100)
    await acting.act('flights-sort', 'Sort by price', run)
    setStep('sorted')
    await run.sleep(1100)
    acting.clear()

    setStep('compared')
    notch('clear')
    await run.say('es2-done')
    await run.sleep(READING_MS)
    next()
  })

  return (
    <>
      <FlightSite
        hasBag={step === 'bag' || isSorted}
        isSorted={isSorted}
        best={step === 'compared' ? best : undefined}
        active={step !== 'asking'}
      />
      <ComparisonCard cheapest={cheapest} best={best} visible={step === 'compared'} />
      {ask.view}
      {acting.view}
    </>
  )
}
