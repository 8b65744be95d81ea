/*
 * Lets the user circle a column of a drawn table and then explains it in a lesson card. The script
 * stores the circled area, which activates the window and feeds the highlight, and then shows the
 * card and speaks. It does not move on by itself: the card's button calls next.
 */
import { useState } from 'react'
import type { CanvasRect } from '../../canvas/anchors.ts'
import { Highlight } from '../../canvas/highlight.tsx'
import { parkBelow } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { useCircledAsk } from '../shared/explain/use-circled-ask.tsx'
import { MicroLessonCard } from './micro-lesson-card.tsx'
import { TableMock } from './table-mock.tsx'

const TABLE_ASK = 'Explain this table'
const CIRCLE_NUDGE = 'Almost. Hold {point} again and draw a circle around the user ID column.'
const HIGHLIGHT_PAD = 2

/** The user circles a column, and Jarn explains it in a short lesson. */
export function TableDemo() {
  const { fly, next } = useStage()
  // The target must equal the anchor that TableMock builds from the column's name, so renaming
  // user_id there means changing it here.
  const ask = useCircledAsk({
    line: 'd3-ask',
    ask: TABLE_ASK,
    target: 'table-user_id',
    nudge: CIRCLE_NUDGE,
  })
  const [column, setColumn] = useState<CanvasRect | null>(null)
  const [isLessonShown, setIsLessonShown] = useState(false)

  useScript(async (run) => {
    const circled = await ask.invite(run)
    // The area can be null. Then nothing flies to it, but the lesson still follows.
    setColumn(circled)
    if (circled) fly(parkBelow(circled))
    await run.sleep(400)
    // Set before the line is spoken, so the card can be read, and closed, during the speech.
    setIsLessonShown(true)
    await run.say('d3-fk')
  })

  return (
    <>
      <TableMock active={column !== null} />
      <Highlight rect={column} pad={HIGHLIGHT_PAD} />
      {ask.view}
      <MicroLessonCard
        eyebrow="Good to know"
        title="What a foreign key is"
        body="Each habit belongs to one user. Instead of repeating the user's details, the row keeps their ID, which points to the table of users."
        diagram="foreign-key"
        terms={['foreign key', 'primary key', 'relation']}
        visible={isLessonShown}
        onGotIt={() => {
          fly(null)
          next()
        }}
      />
    </>
  )
}
