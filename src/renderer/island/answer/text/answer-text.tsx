/*
 * Shows an answer and, while it is spoken, marks the current sentence and keeps it in view. The
 * cue and the text give a plan of sentences, the plan and the time give the marked index, and a
 * timer redraws when the next change is due. A follower does the scrolling and is told when the
 * user scrolls by hand.
 */
import { Fragment, useEffect, useMemo, useReducer, useRef, useState } from 'react'
import type { ReadAlongCue } from '../../../../shared/island/records.ts'
import { prefersReducedMotion } from '../../../shared/reduced-motion.ts'
import { wideBlocks } from './blocks.ts'
import { createReadAlongFollower, readAlongClock, readAlongPlan } from './read-along.ts'
import { renderWideAnswerBlocks } from './rich-text.tsx'
import styles from './text.module.css'

const NOW_CLASS = 'notch-read-along--now'
const MANUAL_SCROLL_EVENTS = ['wheel', 'touchmove', 'pointerdown', 'keydown']
const ONE_FRAME_MS = 16

interface AnswerTextProps {
  text: string
  /** The answer as written, with its line breaks and markup. */
  rawText?: string
  wide?: boolean
  /** Present while the answer is spoken. */
  readAlong?: ReadAlongCue | null
  now?: () => number
}

const scrollerOf = (element: HTMLElement) => element.closest<HTMLElement>('[data-scroller]') ?? element

export function AnswerText({ text, rawText = '', wide = false, readAlong, now = Date.now }: AnswerTextProps) {
  const element = useRef<HTMLDivElement>(null)
  // Created once per mount, so what the follower keeps lasts across redraws.
  const [follower] = useState(() => createReadAlongFollower(prefersReducedMotion))
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const spokenChars = readAlong?.chars
  // Depends on the number of characters, not on the cue object, so a new cue with the same count
  // does not plan again.
  const plan = useMemo(
    () => (spokenChars === undefined ? undefined : readAlongPlan(text, spokenChars)),
    [text, spokenChars],
  )
  const clock = plan && readAlong ? readAlongClock(plan, readAlong, now()) : undefined
  const marked = clock?.index ?? -1

  // Has no dependency list on purpose: each render reads the clock anew, so the old timer is
  // cleared and one with the new delay is set.
  useEffect(() => {
    if (clock?.changesInMs === undefined) return
    // The extra frame lets the redraw land after the change rather than just before it: 300 ms
    // becomes 316.
    const timer = setTimeout(redraw, clock.changesInMs + ONE_FRAME_MS)
    return () => clearTimeout(timer)
  })

  useEffect(() => {
    const scroller = scrollerOf(element.current!)
    // One abort removes the listeners of all four events.
    const listening = new AbortController()
    for (const name of MANUAL_SCROLL_EVENTS) {
      scroller.addEventListener(name, follower.manual, { passive: true, signal: listening.signal })
    }
    return () => listening.abort()
  }, [follower])

  useEffect(() => {
    // The follower learns the text before it is asked to follow a sentence in it.
    follower.show(text)
    // Finds nothing when a table keeps the answer in blocks, as no sentence is marked up then; the
    // effect ends without scrolling.
    const sentence = marked >= 0 && element.current!.querySelector<HTMLElement>(`.${NOW_CLASS}`)
    if (!sentence) return
    follower.follow(scrollerOf(element.current!), { top: sentence.offsetTop, height: sentence.offsetHeight })
  }, [follower, text, marked])

  // As plain sentences, the cells of a table would say nothing.
  const hasTable = useMemo(
    () => wide && wideBlocks(rawText || text).some(({ kind }) => kind === 'table'),
    [wide, rawText, text],
  )

  function content() {
    if (!plan || marked < 0 || hasTable) return wide ? renderWideAnswerBlocks(rawText || text) : text
    // The offsets of the plan belong to `text`, so this view is cut from it and not from
    // `rawText`. What lies between two sentences is drawn outside the marked span; after the last
    // one, the slice runs to the end.
    return plan.sentences.map(({ start, end }, index) => (
      <Fragment key={start}>
        <span
          className={index === marked ? NOW_CLASS : undefined}
          aria-current={index === marked || undefined}
        >
          {text.slice(start, end)}
        </span>
        {text.slice(end, plan.sentences[index + 1]?.start)}
      </Fragment>
    ))
  }

  return (
    <div ref={element} className={styles.text} data-reading={marked >= 0}>
      {content()}
    </div>
  )
}
