import { useEffect, useState } from 'react'
import type { Point } from '../../../../../shared/desktop/frame.ts'
import { pointKeys } from '../../../../shared/spoken-lines/key-names.ts'
import type { AnchorRect } from '../../../canvas/anchors.ts'
import { heldHalves, holdKeysDown, pointCombo } from '../../../push-to-talk/keys/combos.ts'
import type { SceneRun } from '../../../script/script.ts'
import { useStage, useStageNow } from '../../../script/stage-context.ts'
import type { StageLineId } from '../../../speech/lines/stage-lines.ts'
import { AskChip } from '../ask-chip.tsx'
import { invitation } from '../invitation.ts'
import { useShowMe } from '../use-show-me.tsx'
import { createExplainGate, type ExplainReason } from './explain-gate.ts'
import { Ink, LOOP_DRAW_MS } from './ink.tsx'
import { isLoopStroke, loopAround, pushInk } from './stroke.ts'

interface CircledAsk {
  /** Invites the user to circle the target and ask. */
  line: StageLineId
  ask: string
  /** The anchor of what the user should circle. */
  target: string
  /** Said when their loop missed it. */
  nudge: string
}

/**
 * Invites the user to circle something while they ask about it. `invite` resolves with the target once it is circled:
 * by the user, or by Jarn if they only asked. `view` belongs into the scene.
 */
export function useCircledAsk({ line, ask, target, nudge }: CircledAsk) {
  const { keys, anchor, store, toCanvas, say, setInteractive, fly, expectSpeech, onUtterance } = useStage()
  const { trigger } = useStageNow()
  const [isPrompted, setIsPrompted] = useState(false)
  const [isOver, setIsOver] = useState(false)
  const [ink, setInk] = useState<readonly Point[]>([])
  const [loop, setLoop] = useState<readonly Point[]>([])
  const [started] = useState(() => Promise.withResolvers<ExplainReason>())
  const [gate] = useState(() =>
    createExplainGate({
      explain: started.resolve,
      nudge: () => void say({ text: nudge }),
      target: () => anchor(target),
    }),
  )
  const showMe = useShowMe(isPrompted, gate.keysUnavailable)

  useEffect(() => {
    if (isOver) return
    let stroke: readonly Point[] | undefined
    let holdsPointKeys = false
    /** Whether the loop of the last hold decided, so that its words do not count. */
    let isJudged = false

    const draw = ({ clientX, clientY }: PointerEvent) => {
      if (!stroke) return
      stroke = pushInk(stroke, toCanvas({ x: clientX, y: clientY }))
      setInk(stroke)
    }
    window.addEventListener('pointermove', draw)
    const releases = [
      expectSpeech(),
      keys.onChange((held) => {
        const [first, second] = heldHalves(pointCombo(store.get().trigger), held)
        if (first && second) holdsPointKeys = true
        if (holdKeysDown(held)) {
          stroke ??= []
          gate.holdStarted()
        } else if (stroke) {
          // With the keys to talk, people may only ask.
          isJudged = holdsPointKeys || isLoopStroke(stroke)
          if (isJudged) gate.released(stroke)
          holdsPointKeys = false
          stroke = undefined
          setInk([])
        }
      }),
      // Also without words, which a missing microphone or network swallows.
      onUtterance(() => {
        if (!isJudged) gate.spoken()
        return true
      }),
    ]
    return () => {
      window.removeEventListener('pointermove', draw)
      for (const release of releases) release()
    }
  }, [isOver, gate, keys, store, toCanvas, expectSpeech, onUtterance])

  async function invite(run: SceneRun): Promise<AnchorRect | null> {
    setInteractive(true)
    fly(null)
    void run.say(invitation(line, store.get().canHoldKeys)).then(() => setIsPrompted(true))
    const reason = await run.until(started.promise)
    showMe.trackContinued(reason === 'no-keys' ? 'button' : 'voice')
    setIsOver(true)
    const rect = anchor(target)
    if (rect && reason !== 'user-loop') {
      setLoop(loopAround(rect))
      await run.sleep(LOOP_DRAW_MS)
      setLoop([])
    }
    return rect
  }

  return {
    invite,
    view: (
      <>
        <Ink points={ink} />
        <Ink points={loop} isDrawn />
        {!isOver && isPrompted && <AskChip text={ask} pointKeys={pointKeys(trigger).written} />}
        {!isOver && showMe.button}
      </>
    ),
  }
}
