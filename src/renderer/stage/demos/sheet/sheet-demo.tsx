/*
 * Plays the sheet demo as one script over a drawn spreadsheet. The script waits for the circled
 * ask, marks the returned cell, speaks the explanation, and then switches the mock to its repaired
 * state before moving on. Two pieces of state link script and view: the marked rectangle and the
 * fixed flag.
 */
import { useState } from 'react'
import type { CanvasRect } from '../../canvas/anchors.ts'
import { Highlight } from '../../canvas/highlight.tsx'
import { parkBelow } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { useCircledAsk } from '../shared/explain/use-circled-ask.tsx'
import { SheetsMock } from './sheet-mock.tsx'

const WORK_SHEET_ASK = 'Why is total sales showing an error?'
const WORK_SHEET_NUDGE = 'Almost. Hold {point} again and draw a circle around cell D6.'
const EXPLANATION = 'The formula points to a row that was deleted. Let me put the right rows back.'
const HIGHLIGHT_PAD = 3

/** The user circles a broken total, and Jarn explains and repairs it. */
export function SheetDemo() {
  const { notch, fly, next } = useStage()
  const ask = useCircledAsk({
    line: 'ws1-ask',
    ask: WORK_SHEET_ASK,
    target: 'ws-cell-ref',
    nudge: WORK_SHEET_NUDGE,
  })
  const [marked, setMarked] = useState<CanvasRect | null>(null)
  const [isFixed, setIsFixed] = useState(false)

  useScript(async (run) => {
    const cell = await ask.invite(run)
    // The rectangle is null when the anchor isn't found. The mock then stays inactive, but the
    // explanation and repair still run.
    setMarked(cell)
    if (cell) fly(parkBelow(cell))
    notch('working', 'Repairing the formula')
    await run.say({ text: EXPLANATION })
    // Comes after the awaited explanation, so the error stays visible while it is being explained.
    setIsFixed(true)
    notch('clear')
    await run.sleep(500)
    await run.say('ws2-done')
    await run.sleep(1200)
    fly(null)
    next()
  })

  return (
    <>
      <SheetsMock fixed={isFixed} active={marked !== null} />
      <Highlight rect={marked} pad={HIGHLIGHT_PAD} radius={8} />
      {ask.view}
    </>
  )
}
