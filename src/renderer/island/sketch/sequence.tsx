// biome-ignore-all lint/suspicious/noArrayIndexKey: lanes and messages have no identity but their position
import type { CSSProperties } from 'react'
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { labelLines } from './label-lines.ts'
import { Appearing, Label, Paths } from './marks.tsx'
import { ObjectArt } from './object-art.tsx'
import { connectionsOf, namedOf, propsOfElements } from './references.ts'
import styles from './sketch.module.css'
import { arrowDrawables, type Drawable, lineStyle, type Options, type Point, pen } from './strokes.ts'

const MAX_LANES = 4
const MAX_MESSAGES = 8
const LANE_W = 150
const SEQ_TOP = 104
/**
 * Added to the lifelines' start as well as to the first message's height, so both move down
 * together when a name wraps.
 */
const WRAPPED_NAME_H = 16
const MSG_GAP = 48
const MSG_GAP_NOTE = 62
const STEP_MS = 900
const LANE_DELAY_MS = 120
const LABEL_SIZE = 14
const LABEL_CHARS = 24

/**
 * The middle of a lane: 75 for lane 0, 225 for lane 1.
 */
const laneX = (lane: number) => lane * LANE_W + LANE_W / 2

/**
 * A message that a lane sends to itself. The curve leaves to the right of the lifeline, swings out
 * to 46 and comes back at (8, 12); the second path is its arrow head, whose tip must stay on that
 * same point.
 */
function loopDrawables(x: number, y: number, stroke: Options): Drawable[] {
  const at = (across: number, down: number): Point => [x + across, y + down]
  return [
    pen.curve([at(6, -10), at(46, -6), at(46, 10), at(8, 12)], stroke),
    pen.linearPath([at(18, 6), at(8, 12), at(18, 18)], stroke),
  ]
}

/**
 * The envelope is placed at the sender and moved by the style sheet through `--travel`. It is 16
 * wide and keeps 4 free at both ends: from x 75 to 225 it starts at 79 and travels 126, so its
 * right edge stops at 221. The two ends must differ, since the direction would be 0 otherwise.
 */
function Envelope({ x1, x2, y }: Record<'x1' | 'x2' | 'y', number>) {
  const direction = Math.sign(x2 - x1)
  const left = direction > 0 ? x1 + 4 : x1 - 20
  return (
    <g className={styles.envelope} style={{ '--travel': `${x2 - x1 - 24 * direction}px` } as CSSProperties}>
      <rect x={left} y={y - 6} width="16" height="11" rx="1.5" />
      <path d={`M${left} ${y - 6} l8 6 l8 -6`} />
    </g>
  )
}

interface MessageProps {
  message: ReturnType<typeof connectionsOf>[number]
  index: number
  y: number
  lit: boolean
}

function Message({ message: { from, to, label, note }, index, y, lit }: MessageProps) {
  const [x1, x2] = [laneX(from), laneX(to)]
  // The seed holds the index, so two messages with the same words get different strokes, while one
  // message keeps its shape from render to render, lit or not.
  const stroke = lineStyle(`msg|${index}|${label}`, lit, 1)
  // Neighbouring lanes are 150 apart, which leaves ample room for the gaps and the shortest arrow.
  // It is therefore undefined only when both ends are the same lane, and that case draws a loop
  // without an envelope.
  const arrow = arrowDrawables({ from: [x1, y], to: [x2, y], gaps: [4, 4], stroke })
  // Beside a loop the texts start at 52, just past the 46 that the loop reaches.
  const [x, anchor] = arrow ? [(x1 + x2) / 2, 'middle' as const] : [x1 + 52, 'start' as const]
  // A second line would otherwise lie on the arrow.
  const lift = 9 + (labelLines(label, LABEL_CHARS).length - 1) * 1.1 * LABEL_SIZE
  return (
    <>
      <Paths drawables={arrow ? [arrow.shaft, ...arrow.heads] : loopDrawables(x1, y, stroke)} hot={lit} />
      <Label
        at={[x, y - lift]}
        text={label}
        size={LABEL_SIZE}
        limit={LABEL_CHARS}
        anchor={anchor}
        tone={lit && 'hot'}
      />
      <Label at={[x, y + 19]} text={note} size={11.5} limit={30} anchor={anchor} tone="note" />
      {arrow && <Envelope x1={x1} x2={x2} y={y} />}
    </>
  )
}

/** The room that the texts of a loop in the last lane need to the right of the lanes. */
function overhangOf(messages: MessageProps['message'][], lastLane: number): number {
  // Widths are estimated from the number of characters, up to the limits at which the labels are
  // cut. A label of 10 characters without a note counts as 75, so it needs 52 + 75 - 75 = 52
  // beyond the lane's edge. Loops in other lanes have the next lane to their right and don't
  // count.
  const widths = messages
    .filter(({ from, to }) => from === lastLane && to === lastLane)
    .map(({ label, note }) =>
      Math.max(Math.min(label.length, LABEL_CHARS) * 7.5, Math.min(note.length, 30) * 6),
    )
  return Math.max(0, ...widths.map((width) => 52 + width - LANE_W / 2))
}

/** An exchange between parties: on a timer, or up to the message `upto`. */
export function Sequence({ actors, messages: messageNodes, upto = 0 }: PropsOf<'Sequence'>) {
  const lanes = propsOfElements(actors, MAX_LANES).map(namedOf)
  if (lanes.length < 2) return null
  const messages = connectionsOf(messageNodes, MAX_MESSAGES, lanes)
  // With `upto` at 0 all messages appear in turn by themselves. Above 0 only that many are shown,
  // and the last of them is lit.
  const stepped = upto > 0
  const shown = stepped ? messages.slice(0, upto) : messages
  // A note on one message widens the gap for all of them, which keeps the rows even.
  const spacing = messages.some(({ note }) => note) ? MSG_GAP_NOTE : MSG_GAP
  const width = lanes.length * LANE_W + overhangOf(messages, lanes.length - 1)
  // The second line of an actor's name needs room above the first message.
  const wrapped = lanes.some(({ label }) => labelLines(label).length > 1) ? WRAPPED_NAME_H : 0
  const top = SEQ_TOP + wrapped
  // Counts all messages and not just the shown ones, so the drawing keeps its size while the steps
  // advance.
  const height = top + messages.length * spacing + 20
  return (
    <svg
      className={styles.sketch}
      style={{ maxWidth: width + 8 }}
      viewBox={`-4 -4 ${width + 8} ${height + 8}`}
      role="img"
      aria-label={shown.map(({ label }) => label).join(', ') || 'Sequence'}
      data-slot="sequence"
    >
      {lanes.map((lane, index) => {
        // Seeded by the actor and not by its position, so a lifeline is drawn alike in each
        // render.
        const style = { ...lineStyle(`lane|${lane.kind}|${lane.label}`, false, 0.8), strokeWidth: 1 }
        const lifeline = pen.line(laneX(index), 86 + wrapped, laneX(index), height - 6, {
          ...style,
          disableMultiStroke: true,
        })
        return (
          <g key={index}>
            <g opacity="0.45">
              <Paths drawables={[lifeline]} dashes="5 7" />
            </g>
            <ObjectArt {...lane} x={laneX(index) - 30} y={4} w={60} h={50} delayMs={index * LANE_DELAY_MS} />
          </g>
        )
      })}
      {shown.map((message, index) => {
        const isNewest = stepped && index === shown.length - 1
        // In steps, earlier messages stand at once and the newest follows after 150 ms. On the
        // timer, message 2 waits 400 + 2 × 900 = 2200 ms.
        const delayMs = stepped ? (isNewest ? 150 : 0) : 400 + index * STEP_MS
        return (
          <Appearing key={index} delayMs={delayMs} data-past={stepped && !isNewest}>
            <Message
              message={message}
              index={index}
              y={top + index * spacing + 18}
              lit={message.hot || isNewest}
            />
          </Appearing>
        )
      })}
    </svg>
  )
}
