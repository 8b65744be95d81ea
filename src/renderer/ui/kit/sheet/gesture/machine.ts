/*
 * Turns a sheet's gesture events into states and effects without reading a clock or touching the
 * page. A press makes an idle, open sheet pending. Once the pointer passes the slop, the press
 * becomes a drag, a scroll of the content, or idle again. Releasing a drag picks a snap point and
 * settles there on a spring, and 'settled' ends in idle. A settling state stores just how the
 * spring began, so a later press or command works out the present motion from its event's time and
 * carries on from there.
 */
import { solveSpring } from '../../../motion/settle.ts'
import { claim, dragContent, moveScrolling, releaseContent } from './content-scroll.ts'
import { bandSlope, constrainExtent, unconstrainExtent } from './extent.ts'
import {
  type Dragging,
  type GestureConfig,
  type GestureEffect,
  type GestureEvent,
  type GestureState,
  type Idle,
  type MoveEvent,
  type Pending,
  type SnapReason,
  type Transition,
  withoutEffects,
} from './gesture.ts'
import { chooseSnapTarget, nearestIndex } from './snap-target.ts'

/**
 * One less than the first snap point's index, because `release` puts 0 in front of the snap points
 * and takes 1 off the chosen position. `snapPoints[CLOSED]` is undefined, which makes `settleTo`
 * aim at extent 0 and report no snap.
 */
const CLOSED = -1
/** A sheet that shows less than this has closed. */
const LEAST_EXTENT = 1
/** The speed of a nudge. The sheet dips and springs back. */
const NUDGE_VELOCITY = -1

interface Motion {
  extent: number
  velocity: number
}

export const initialState = (extent: number, restingIndex: number): Idle => ({
  phase: 'idle',
  extent,
  restingIndex,
})

const rest = ({ extent, restingIndex }: GestureState) => initialState(extent, restingIndex)

/** Where the sheet is at a time, and how fast it moves in the opening direction. */
export function currentMotion(state: GestureState, time: number): Motion {
  if (state.phase !== 'settling') return { extent: state.extent, velocity: 0 }
  const { from, to, velocity, response, dampingRatio, startTime } = state
  // The spring swings about its target, so it starts at the distance from there. From 200 to 500
  // it starts at -300, and adding `to` gives 200 again.
  const spring = solveSpring(response, dampingRatio, from - to, velocity)
  // An event stamped before the spring began counts as its start.
  const elapsed = Math.max(0, time - startTime)
  return { extent: to + spring.position(elapsed), velocity: spring.velocity(elapsed) }
}

/** The snap point that was last reported. A settling sheet has reported its target before it arrives. */
const reportedIndex = (state: GestureState) =>
  state.phase === 'settling' && state.targetIndex !== CLOSED ? state.targetIndex : state.restingIndex

interface Settle {
  targetIndex: number
  motion: Motion
  time: number
  reason: SnapReason
  outcome?: GestureEffect
}

function settleTo(
  state: GestureState,
  { targetIndex, motion, time, reason, outcome }: Settle,
  { physics, snapPoints }: GestureConfig,
): Transition {
  const { extent: from, velocity } = motion
  const target = snapPoints[targetIndex]
  const isFling = Math.abs(velocity) >= physics.minFlingVelocity
  const spring = {
    from,
    to: target?.extent ?? 0,
    velocity,
    response: physics.response,
    dampingRatio: isFling ? physics.momentumDampingRatio : physics.dampingRatio,
  }
  // A sheet on its way from 0 to 1 has already reported 1, so sending it to 1 again reports
  // nothing. A closing sheet falls back to its last resting point.
  const restingIndex = reportedIndex(state)
  const effects: GestureEffect[] = [{ type: 'settle', ...spring }]
  if (target && targetIndex !== restingIndex) effects.push({ type: 'snap', id: target.id, reason })
  if (outcome) effects.push(outcome)
  // `extent` stays at the start of the spring while the sheet settles. `currentMotion` gives the
  // real place.
  return {
    state: { phase: 'settling', extent: from, restingIndex, targetIndex, startTime: time, ...spring },
    effects,
  }
}

function press(
  state: GestureState,
  { time, x, y, pointer }: Extract<GestureEvent, { type: 'down' }>,
  config: GestureConfig,
): Transition {
  if (state.phase === 'idle' && state.restingIndex !== CLOSED) {
    const { mouseSlop, touchSlop } = config.physics
    const slop = pointer === 'mouse' ? mouseSlop : touchSlop
    return withoutEffects({ ...state, phase: 'pending', originX: x, originY: y, slop })
  }
  // A closed sheet ignores presses, and a gesture under way isn't restarted by a second one.
  if (state.phase !== 'settling') return withoutEffects(state)
  // A moving sheet is caught where it is at this moment, even while it closes, and becomes a drag
  // without any slop.
  const { extent } = currentMotion(state, time)
  return {
    state: {
      phase: 'dragging',
      extent,
      restingIndex: reportedIndex(state),
      anchorY: y,
      anchorExtent: unconstrainExtent(extent, config),
      lastY: y,
      isScrollingContent: false,
    },
    effects: [{ type: 'move', extent }],
  }
}

function leavePending(state: Pending, event: MoveEvent, config: GestureConfig): Transition {
  const { extent, restingIndex, originX, originY, slop } = state
  const across = Math.abs(event.x - originX)
  const along = Math.abs(event.y - originY)
  // The longer axis counts, not the diagonal: with a slop of 8, a move of 6 across and 6 along
  // stays pending.
  if (Math.max(across, along) < slop) return withoutEffects(state)
  // A mostly sideways move gives the gesture up. An exact tie goes on as a move along the sheet.
  if (across > along) return withoutEffects(rest(state))
  const scrolling = claim(state, event, config)
  if (scrolling) return withoutEffects(scrolling)

  // The sheet doesn't jump by the slop.
  const anchorY = originY + slop * Math.sign(event.y - originY)
  // With an extent of 300, a slop of 8 and a move from y 400 to 390, the anchor is 392 and the
  // extent before constraining is 302, not 310.
  const shown = constrainExtent(extent + anchorY - event.y, config)
  return {
    state: {
      phase: 'dragging',
      extent: shown,
      restingIndex,
      anchorY,
      anchorExtent: extent,
      lastY: event.y,
      isScrollingContent: false,
    },
    effects: [{ type: 'move', extent: shown }],
  }
}

function drag(state: Dragging, event: MoveEvent, config: GestureConfig): Transition {
  // While the content scrolled, the finger moved but the sheet stood still. Anchoring at the last
  // y and the present extent keeps the sheet from jumping by that distance when it takes over.
  const { anchorY, anchorExtent } = state.isScrollingContent
    ? { anchorY: state.lastY, anchorExtent: state.extent }
    : state
  const fingerExtent = anchorExtent + anchorY - event.y
  const byContent = dragContent(state, event, fingerExtent, config)
  if (byContent) return byContent
  const extent = constrainExtent(fingerExtent, config)
  return {
    state: { ...state, anchorY, anchorExtent, extent, lastY: event.y, isScrollingContent: false },
    effects: [{ type: 'move', extent }],
  }
}

function move(state: GestureState, event: MoveEvent, config: GestureConfig): Transition {
  if (state.phase === 'pending') return leavePending(state, event, config)
  if (state.phase === 'dragging') return drag(state, event, config)
  return withoutEffects(state.phase === 'scrolling' ? moveScrolling(state, event) : state)
}

function release(
  state: GestureState,
  event: Extract<GestureEvent, { type: 'up' }>,
  config: GestureConfig,
): Transition {
  // The sheet itself hasn't moved in these phases, so there is nothing to settle.
  if (state.phase === 'pending' || state.phase === 'scrolling') return withoutEffects(rest(state))
  if (state.phase !== 'dragging') return withoutEffects(state)
  // The event's velocity grows downwards and the sheet's grows as it opens. Subtracting from 0
  // also gives a plain 0 for a still finger, not -0.
  const fingerVelocity = 0 - event.velocity
  if (state.isScrollingContent) return releaseContent(state, fingerVelocity, config)

  const { physics, snapPoints, dismissible } = config
  // The snap points must ascend. With 200 and 500 the candidates are 0, 200 and 500. A slow
  // release at 320 is nearest to 200, position 1, which becomes index 0.
  const candidates = [0, ...snapPoints.map(({ extent }) => extent)]
  /** The snap point that this motion leads to, or `CLOSED`. */
  const targetOf = (motion: Motion) =>
    chooseSnapTarget({
      candidates,
      ...motion,
      rate: physics.projectionRate,
      minFlingVelocity: physics.minFlingVelocity,
      skipSnapPoints: physics.skipSnapPoints,
    }) - 1

  const { extent, anchorExtent, anchorY, lastY } = state
  const motion = { extent, velocity: fingerVelocity * bandSlope(extent, config) }
  const targetIndex = targetOf(motion)
  const settle = { targetIndex, motion, time: event.time, reason: 'swipe' } as const
  if (dismissible) {
    if (targetIndex !== CLOSED) return settleTo(state, settle, config)
    return settleTo(state, { ...settle, outcome: { type: 'dismiss', reason: 'swipe' } }, config)
  }
  // The resistance holds the sheet back, so what the user wants is judged by the pointer.
  const wanted = targetOf({ extent: anchorExtent + anchorY - lastY, velocity: fingerVelocity })
  // The sheet's own motion may still point to closed. The lower bound of 0 then sends it to the
  // smallest snap point.
  if (wanted !== CLOSED) return settleTo(state, { ...settle, targetIndex: Math.max(0, targetIndex) }, config)
  const outcome = { type: 'attempt-dismiss', reason: 'swipe' } as const
  return settleTo(state, { ...settle, targetIndex: 0, outcome }, config)
}

/** Takes over where the browser's own scrolling has left the sheet. */
function restAt(state: GestureState, extent: number, { dismissible, snapPoints }: GestureConfig): Transition {
  if (extent < LEAST_EXTENT && dismissible)
    return { state: initialState(0, CLOSED), effects: [{ type: 'dismiss', reason: 'swipe' }] }
  const index = nearestIndex(
    snapPoints.map((point) => point.extent),
    extent,
  )
  const next = initialState(extent, index)
  // `nearestIndex` ran on the snap points without the leading 0, so its result compares directly
  // with the resting index.
  if (index === state.restingIndex) return withoutEffects(next)
  return { state: next, effects: [{ type: 'snap', id: snapPoints[index]!.id, reason: 'swipe' }] }
}

/** Decides what a sheet does on an event. It changes nothing itself: a driver carries out the effects. */
export function next(state: GestureState, event: GestureEvent, config: GestureConfig): Transition {
  switch (event.type) {
    case 'down':
      return press(state, event, config)
    case 'move':
      return move(state, event, config)
    case 'up':
      return release(state, event, config)
    case 'settled':
      // In another phase this is ignored, so a late 'settled' can't end a drag that has caught the
      // sheet.
      return withoutEffects(state.phase === 'settling' ? initialState(state.to, state.targetIndex) : state)
    case 'rest':
      return restAt(state, event.extent, config)
    case 'snap-to': {
      const { id, time, reason } = event
      const targetIndex = config.snapPoints.findIndex((point) => point.id === id)
      if (targetIndex < 0 || state.phase === 'dragging') return withoutEffects(state)
      return settleTo(state, { targetIndex, motion: currentMotion(state, time), time, reason }, config)
    }
    case 'nudge': {
      if (state.phase !== 'idle' || state.restingIndex === CLOSED) return withoutEffects(state)
      // The spring starts at its own target, so this velocity alone moves it. At -1 it counts as a
      // fling when `minFlingVelocity` is 0.3, which picks the momentum damping. No snap is
      // reported, as the index stays the same.
      const motion = { extent: state.extent, velocity: NUDGE_VELOCITY }
      const { time } = event
      return settleTo(state, { targetIndex: state.restingIndex, motion, time, reason: 'imperative' }, config)
    }
    case 'close': {
      // Closing works in every phase, also during a drag, where it starts with velocity 0.
      const motion = currentMotion(state, event.time)
      const outcome = { type: 'dismiss', reason: 'imperative' } as const
      const settle = { targetIndex: CLOSED, motion, time: event.time, reason: 'imperative', outcome } as const
      return settleTo(state, settle, config)
    }
  }
}
