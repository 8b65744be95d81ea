import type { FieldType } from '../../../kit/dates/fields.ts'
import { rubberBand } from '../../../motion/rubber-band.ts'
import { type SpringTune, stepSpring } from '../../../motion/spring.ts'
import { landingRow, nearestRow, type ReelSpec, rowOf, valueAt } from './reel-spec.ts'

/** Positions are in rows, times in seconds. */
export const DATE_REEL = {
  /** The height of a row, in pixels. */
  row: 32,
  radius: 2.6,
  /** Between two rows, in radians. */
  angle: 1 / 2.6,
  friction: 4,
  /** For a step by key. */
  spring: { omega: 30, zeta: 1 },
  set: { omega: 15, zeta: 0.86 },
  stagger: 0.05,
  intro: 4,
  revealAfter: 0.1,
  stretch: { limit: 1.4, resistance: 0.5 },
}

/** The rows of a drum that can be seen at once. */
export const DRUM_ROWS = 9

const SETTLED = { x: 0.004, v: 0.04 }
const LONGEST_FRAME_S = 1 / 30
const KEY_PACE_MS = 250
const SLOWEST_FLING = 0.5

interface ReelState {
  spec: ReelSpec
  position: number
  target: number
  speed: number
  motion: 'rest' | 'drag' | 'glide' | 'settle'
  pace: SpringTune
  /** How fast a glide nears its target, per second. */
  rate: number
  wait: number
  /** The user has chosen the target: the value follows when the drum rests on it. */
  commits: boolean
  drum: HTMLElement
}

interface Settling {
  pace?: SpringTune
  wait?: number
  commits?: boolean
}

function draw({ drum, position, spec, motion }: ReelState) {
  drum.toggleAttribute('data-rolling', motion !== 'rest')
  const first = Math.round(position) - (DRUM_ROWS - 1) / 2
  for (const [i, el] of [...drum.children].entries()) {
    const row = first + i
    const angle = (row - position) * DATE_REEL.angle
    const isShown = Math.abs(angle) < Math.PI / 2 && (spec.cyclic || (row >= 0 && row < spec.count))
    const text = isShown ? spec.label(valueAt(spec, row)) : ''
    if (el.textContent !== text) el.textContent = text
    const y = DATE_REEL.radius * DATE_REEL.row * Math.sin(angle)
    Object.assign((el as HTMLElement).style, {
      transform: `translateY(${y.toFixed(2)}px) scaleY(${Math.cos(angle).toFixed(3)})`,
      opacity: Math.max(0, 1 - Math.abs(row - position) * 0.3).toFixed(3),
    })
  }
}

/** Moves the drums of one picker. `onChoice` gets a value when a drum rests on the row that the user chose. */
export function createReels(onChoice: (type: FieldType, value: number) => void) {
  const reels = new Map<FieldType, ReelState>()
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  let request = 0
  let lastFrame: number | undefined
  let keyAt = Number.NEGATIVE_INFINITY

  function rest(type: FieldType, reel: ReelState) {
    const { commits, target, spec } = reel
    Object.assign(reel, { position: target, speed: 0, motion: 'rest', commits: false })
    draw(reel)
    if (commits) onChoice(type, valueAt(spec, target))
  }

  /** Returns whether the reel still moves. */
  function step(reel: ReelState, dt: number): boolean {
    const { target, pace, rate } = reel
    if (reel.wait > 0) {
      reel.wait -= dt
      return true
    }
    const left = { x: reel.position - target, v: reel.speed }
    if (reel.motion === 'glide') left.x *= Math.exp(-rate * dt)
    const isMoving =
      reel.motion === 'glide' ? Math.abs(left.x) > SETTLED.x : stepSpring(left, 0, pace, dt, SETTLED)
    reel.position = target + left.x
    reel.speed = left.v
    return isMoving
  }

  function frame(now: number) {
    request = 0
    const dt = Math.min((now - (lastFrame ?? now)) / 1000, LONGEST_FRAME_S)
    lastFrame = now
    for (const [type, reel] of reels) {
      if (reel.motion === 'rest' || reel.motion === 'drag') continue
      if (step(reel, dt)) {
        draw(reel)
        wake()
      } else rest(type, reel)
    }
    if (!request) lastFrame = undefined
  }

  function wake() {
    request ||= requestAnimationFrame(frame)
  }

  function start(type: FieldType, reel: ReelState, change: Partial<ReelState>) {
    Object.assign(reel, change)
    if (reducedMotion.matches) rest(type, reel)
    else wake()
  }

  function settle(
    type: FieldType,
    reel: ReelState,
    target: number,
    { pace = DATE_REEL.set, wait = 0, commits = true }: Settling = {},
  ) {
    start(type, reel, { motion: 'settle', target, pace, wait, commits })
  }

  return {
    /** Gives a column its drum. A drum whose rows change stays on its value. */
    attach(type: FieldType, spec: ReelSpec, value: number | null, drum: HTMLElement) {
      let reel = reels.get(type)
      if (!reel) {
        const row = value === null ? 0 : rowOf(spec, value)
        reel = {
          spec,
          drum,
          position: row,
          target: row,
          speed: 0,
          motion: 'rest',
          commits: false,
          pace: DATE_REEL.set,
          rate: DATE_REEL.friction,
          wait: 0,
        }
        reels.set(type, reel)
      } else if (reel.spec !== spec) {
        const shift = rowOf(spec, valueAt(reel.spec, reel.target)) - reel.target
        Object.assign(reel, { spec, position: reel.position + shift, target: reel.target + shift })
      }
      reel.drum = drum
      draw(reel)
    },

    /** Rolls the drums to the values, one after the other. A row that the user is choosing stays. */
    follow(values: [FieldType, number][]) {
      const pace = performance.now() - keyAt < KEY_PACE_MS ? DATE_REEL.spring : DATE_REEL.set
      let moving = 0
      for (const [type, value] of values) {
        const reel = reels.get(type)
        if (!reel || reel.motion === 'drag' || reel.commits) continue
        const row = nearestRow(reel.spec, value, reel.target)
        if (row === reel.target) continue
        settle(type, reel, row, { pace, wait: moving * DATE_REEL.stagger, commits: false })
        moving += 1
      }
    },

    /** Takes hold of a drum. Returns how to move it by the rows that the pointer has moved since. */
    grab(type: FieldType) {
      const reel = reels.get(type)!
      Object.assign(reel, { motion: 'drag', speed: 0, wait: 0, commits: false })
      const from = reel.position
      const stretched = (pull: number) =>
        rubberBand(pull, DATE_REEL.stretch.limit, DATE_REEL.stretch.resistance)
      return (rows: number) => {
        const { cyclic, count } = reel.spec
        const raw = from + rows
        const end = Math.min(Math.max(raw, 0), count - 1)
        reel.position = cyclic ? raw : end + stretched(raw - end)
        draw(reel)
      }
    },

    /** Lets go of a drum that moves by `speed` rows per second. */
    release(type: FieldType, speed: number) {
      const reel = reels.get(type)!
      const { spec, position } = reel
      const isPastEnd = !spec.cyclic && (position < 0 || position > spec.count - 1)
      reel.speed = speed
      if (isPastEnd || Math.abs(speed) <= SLOWEST_FLING) return settle(type, reel, landingRow(spec, position))
      const target = landingRow(spec, position + speed / DATE_REEL.friction)
      const rate = speed / (target - position)
      if (rate > 1 && rate < 8) start(type, reel, { motion: 'glide', target, rate, wait: 0, commits: true })
      else settle(type, reel, target)
    },

    /** Rolls to the row that is so many rows from the middle. */
    choose(type: FieldType, offset: number) {
      const reel = reels.get(type)!
      settle(type, reel, landingRow(reel.spec, reel.position + offset))
    },

    /** Rolls on by some rows from the row that the drum is rolling to. */
    turn(type: FieldType, rows: number) {
      const reel = reels.get(type)!
      if (reel.motion !== 'drag') settle(type, reel, landingRow(reel.spec, reel.target + rows))
    },

    /** Takes over at once what a drum is still rolling to. */
    finish(type: FieldType) {
      const reel = reels.get(type)
      if (reel?.commits) rest(type, reel)
    },

    noteKey() {
      keyAt = performance.now()
    },

    /** Rolls all columns into place. */
    playIntro() {
      for (const [n, [type, reel]] of [...reels].entries()) {
        if (reel.motion !== 'rest') continue
        const { target, spec } = reel
        const turns = n + DATE_REEL.intro
        const fits = (row: number) => spec.cyclic || (row >= 0 && row < spec.count)
        const position = [target - turns, target + turns, target === 0 ? 1 : 0].find(fits) ?? 0
        const wait = n * DATE_REEL.stagger + DATE_REEL.revealAfter
        start(type, reel, { position, motion: 'glide', rate: DATE_REEL.friction, wait, commits: false })
        draw(reel)
      }
    },

    stop() {
      cancelAnimationFrame(request)
      request = 0
      lastFrame = undefined
    },
  }
}

export type Reels = ReturnType<typeof createReels>
