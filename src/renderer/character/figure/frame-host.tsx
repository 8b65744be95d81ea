/*
 * Renders the character's iframe and keeps it in step with the bridge and the `state` prop. Pushed
 * values become React state, and one effect for each kind of message posts it to the frame, but
 * only after the frame has reported ready. An error message from the frame swaps it for a still
 * image for as long as the component stays mounted.
 */
import { useEffect, useRef, useState } from 'react'
import type { CharacterState } from '../../../shared/island/character-state.ts'
import { onFrameMessage, postToFrame } from '../../shared/character/messages.ts'
import { usePageVisible } from '../../shared/use-page-visible.ts'
import still from './still.webp'
import { useBridgeValue } from './use-bridge-value.ts'

/** Shows the user's character in a frame page, or a still picture when that page fails. */
export function CharacterFrameHost({ state = 'idle' }: { state?: CharacterState }) {
  const { jarn } = window
  const frame = useRef<HTMLIFrameElement>(null)
  /** Counts the frame's documents that have reported ready. Each new one is sent everything again. */
  const [documents, setDocuments] = useState(0)
  const [failed, setFailed] = useState(false)
  const pick = useBridgeValue(jarn.onCharacterChanged, jarn.getCharacter)
  const art = useBridgeValue(jarn.onCharacterArt)
  const onScreen = useBridgeValue(jarn.onCharacterVisible, jarn.isCharacterVisible)
  const pageVisible = usePageVisible()
  // Art that is null or not yet known falls through to the pick: "flyingloop" over "learn" gives
  // "flyingloop", and null over "learn" gives "learn".
  const id = art ?? pick
  // While visibility is unknown, or its read has failed, the character holds still.
  const animate = pageVisible && onScreen === true

  useEffect(
    () =>
      onFrameMessage(
        () => frame.current,
        ({ type }) => {
          if (type === 'jarn-rive-ready') setDocuments((count) => count + 1)
          if (type === 'jarn-rive-error') setFailed(true)
        },
      ),
    [],
  )
  useEffect(() => {
    if (documents > 0 && id !== undefined) postToFrame(frame.current, { type: 'jarn-rive-character', id })
  }, [documents, id])
  useEffect(() => {
    if (documents > 0) postToFrame(frame.current, { type: 'jarn-rive-state', state })
  }, [documents, state])
  useEffect(() => {
    if (documents > 0) postToFrame(frame.current, { type: 'jarn-rive-animate', on: animate })
  }, [documents, animate])

  if (failed) return <img className="jarn-char-fallback" src={still} alt="Jarn" draggable={false} />
  return (
    <iframe ref={frame} className="jarn-char-frame" title="Jarn" src="./frames/frame.html" tabIndex={-1} />
  )
}
