/*
 * Draws the character's disc and, once a swirl arrives, the text field with it. One flag ties
 * these together: while the field is open, the class changes and the figure shows the listening
 * state in place of the one passed in.
 */
import { useCallback, useEffect, useState } from 'react'
import { CHARACTER_SCALE_MS } from '../../shared/character/sizes.ts'
import type { CharacterState } from '../../shared/island/character-state.ts'
import { CharacterFrameHost } from './figure/frame-host.tsx'
import { SwirlField } from './figure/swirl-field.tsx'
import { useBridgeValue } from './figure/use-bridge-value.ts'

const DISC_EDGE = 70

/** The character beside the pointer, with the text field that a swirl opens. */
export function Character({ state = 'idle' }: { state?: CharacterState }) {
  const { jarn } = window
  const [typing, setTyping] = useState(false)
  // Until the bridge has given a scale, 1 applies. A scale of 1.5 makes the disc 105 pixels wide.
  const edge = DISC_EDGE * (useBridgeValue(jarn.onCharacterScale) ?? 1)

  // The arrow hands the result of the subscription to React as the effect's cleanup.
  useEffect(() => jarn.onSwirl(() => setTyping(true)), [])
  useEffect(() => jarn.onHideCharacter(jarn.hideCharacter), [])

  const closeField = useCallback(() => {
    setTyping(false)
    jarn.exitTextInput()
  }, [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tray offers the same menu to the keyboard
    <div
      className={typing ? 'character typing' : 'character'}
      onContextMenu={(event) => {
        event.preventDefault()
        jarn.openCharacterMenu()
      }}
    >
      {typing && <SwirlField onClose={closeField} />}
      <div
        className="disc"
        style={{ width: edge, height: edge, transitionDuration: `${CHARACTER_SCALE_MS}ms` }}
      >
        <CharacterFrameHost state={typing ? 'listening' : state} />
      </div>
    </div>
  )
}
