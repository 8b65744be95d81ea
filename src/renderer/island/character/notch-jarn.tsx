/*
 * Renders the iframe that draws the character and keeps it in step with the island. One long-lived
 * effect binds the seat, the file drags and the liveness check to the pill, and their callbacks
 * feed React state. Further effects turn that state and the props into messages for the frame. The
 * count of loads is among their dependencies, so a reloaded or replaced frame is brought up to
 * date.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { EXPRESSION, type HostMessage, postToFrame } from '../../shared/character/messages.ts'
import { onPageVisibilityChange, usePageVisible } from '../../shared/use-page-visible.ts'
import { type ExpressionView, notchExpression } from './expressions.ts'
import { watchFileDrags } from './file-drags.ts'
import { followPointer } from './gaze.ts'
import { keepFrameAlive } from './liveness.ts'
import styles from './notch-jarn.module.css'
import { FRAME_EDGE } from './placement.ts'
import { seatCharacter } from './seat.ts'

/** The character falls asleep on the resting panel when nobody has touched the island for this long. */
const SLEEP_AFTER_MS = 60_000

interface NotchJarnProps {
  view: ExpressionView
  onScreen: boolean
  speaking?: boolean
  /** The microphone level, from 0 to 1. */
  level?: number
  /** Something waits for the user. */
  attention?: boolean
  /** The closed notch shows a line. */
  peek?: boolean
  /** Files were dropped on the island. They are not attached. */
  onFilesDropped?(): void
}

/** The island's one character. It must be a child of the pill, above the views, whose slots say where it sits. */
export function NotchJarn(props: NotchJarnProps) {
  const { view, onScreen, speaking = false, level = 0, attention = false, peek = false } = props
  // Reads the latest callback at the time of a drop, so a new `onFilesDropped` doesn't tear down
  // and rebuild the seat and the checks.
  const noteDrop = useEffectEvent(() => props.onFilesDropped?.())
  const layer = useRef<HTMLDivElement>(null)
  // Set when the iframe has loaded and emptied on a remount, so the liveness check skips a frame
  // that is still loading.
  const loadedFrame = useRef<HTMLIFrameElement>(null)
  const seat = useRef<ReturnType<typeof seatCharacter>>(null)
  // Used as the iframe's key: raising it makes React discard the element and create a new one.
  const [epoch, setEpoch] = useState(0)
  /** Counts the documents that the frame has loaded. Each starts from its defaults, so it is sent everything. */
  const [loads, setLoads] = useState(0)
  const [seated, setSeated] = useState(false)
  const [slotExpression, setSlotExpression] = useState<number>()
  const [hungry, setHungry] = useState(false)
  const [asleep, setAsleep] = useState(false)
  const pageVisible = usePageVisible()
  const playing = onScreen && pageVisible && seated
  // A face given by the slot wins over the one derived from the view. `??` lets face number 0
  // count as a face.
  const expression = slotExpression ?? notchExpression(view)
  // Each of these conditions also wakes the character when it fails, because the sleep effect's
  // cleanup resets `asleep`.
  const maySleep =
    playing && view.mode === 'panel' && expression === EXPRESSION.neutral && !hungry && !attention

  const post = useCallback((message: HostMessage) => postToFrame(loadedFrame.current, message), [])

  // Runs once per mount, as `post` never changes. The layer's parent is taken as the pill, so an
  // extra wrapper element would break the seat and the drag listeners.
  useEffect(() => {
    const pill = layer.current!.parentElement!
    const seating = seatCharacter(pill, layer.current!, {
      onSeat(isSeated, face) {
        setSeated(isSeated)
        setSlotExpression(face)
      },
      onReaction: (name) => post({ type: 'jarn-notch-play', name }),
    })
    seat.current = seating
    const stops = [
      seating.dispose,
      watchFileDrags(pill, setHungry, () => {
        post({ type: 'jarn-notch-play', name: 'eat' })
        noteDrop()
      }),
      keepFrameAlive({
        loadedFrame: () => loadedFrame.current,
        triggers: [window.jarnIsland.onOpened, window.jarnIsland.onShown, onPageVisibilityChange],
        remount() {
          // Emptied at once, before React swaps the element, so that nothing more is sent to the
          // discarded frame.
          loadedFrame.current = null
          setEpoch((count) => count + 1)
        },
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [post])

  useEffect(() => {
    if (!maySleep) return
    const stop = new AbortController()
    let timer: number | undefined
    // Each touch wakes the character and starts the full wait again. The call below arms the first
    // timer, without which an untouched panel would never fall asleep.
    function touch(): void {
      setAsleep(false)
      clearTimeout(timer)
      timer = window.setTimeout(() => setAsleep(true), SLEEP_AFTER_MS)
    }
    for (const type of ['pointermove', 'keydown']) addEventListener(type, touch, { signal: stop.signal })
    touch()
    return () => {
      stop.abort()
      clearTimeout(timer)
      setAsleep(false)
    }
  }, [maySleep])

  useEffect(() => {
    if (loads > 0) post({ type: 'jarn-pose-animate', on: playing })
  }, [post, loads, playing])

  useEffect(() => {
    if (loads === 0) return
    // The frame gets the level in percent: 0.5 is sent as 50.
    const properties = { expression, talking: speaking, level: level * 100, hungry, asleep, attention, peek }
    post({ type: 'jarn-notch-set', ...properties })
  }, [post, loads, expression, speaking, level, hungry, asleep, attention, peek])

  // Sleeping or leaving the screen runs the cleanup, which also centres the eyes. The head's
  // position is read at each pointer event, because the slot may have moved since.
  useEffect(() => {
    if (!playing || asleep) return
    return followPointer({
      onCursor: window.jarnIsland.onCursor,
      headCenter: () => seat.current?.headCenter() ?? null,
      look: (look) => post({ type: 'jarn-notch-set', ...look }),
    })
  }, [post, playing, asleep])

  return (
    <div ref={layer} className={styles.layer} inert>
      <iframe
        key={epoch}
        title="Jarn"
        src="./frames/notch-jarn.html"
        width={FRAME_EDGE}
        height={FRAME_EDGE}
        onLoad={({ currentTarget }) => {
          loadedFrame.current = currentTarget
          setLoads((count) => count + 1)
        }}
      />
    </div>
  )
}
