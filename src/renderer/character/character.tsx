import { type PointerEvent, useEffect, useReducer, useRef, useState } from 'react'
import { JarnFace } from './jarn-face.tsx'

const GREETING_MS = 1400
/** The character stirs now and then: a movement without end would keep the machine busy. */
const STIR_EVERY_MS = 6000

/** Each movement has a number of its own, so that it begins anew. */
const nextMovement = ({ count }: { count: number }, kind: 'stir' | 'greet') => ({
  count: count + 1,
  happy: kind === 'greet',
})

/** The character, which can be clicked, dragged and asked for its menu. */
export function Character({ jarn }: Pick<Window, 'jarn'>) {
  const [visible, setVisible] = useState(true)
  const [movement, move] = useReducer(nextMovement, { count: 0, happy: false })
  const held = useRef(false)

  useEffect(() => jarn.onCharacterVisible(setVisible), [jarn])
  useEffect(() => jarn.onHideCharacter(jarn.hideCharacter), [jarn])
  useEffect(() => jarn.onCharacterGreet(() => move('greet')), [jarn])
  useEffect(() => {
    if (!visible) return
    const timer = setTimeout(move, movement.happy ? GREETING_MS : STIR_EVERY_MS, 'stir')
    return () => clearTimeout(timer)
  }, [visible, movement])

  function hold({ button, clientX, clientY }: PointerEvent): void {
    if (button !== 0) return
    held.current = true
    jarn.holdCharacter({ x: clientX, y: clientY })
  }

  /** The button may have come up outside the window. */
  function noticeRelease({ buttons }: PointerEvent): void {
    if (!held.current || buttons & 1) return
    held.current = false
    jarn.releaseCharacter()
  }

  return (
    <button
      type="button"
      className="character"
      aria-label="Jarn"
      onPointerEnter={() => jarn.characterPointerOver(true)}
      onPointerLeave={() => jarn.characterPointerOver(false)}
      onPointerDown={hold}
      onPointerMove={noticeRelease}
      onPointerUp={noticeRelease}
      onClick={jarn.pressCharacter}
      onContextMenu={(event) => {
        event.preventDefault()
        jarn.openCharacterMenu()
      }}
    >
      <span key={movement.count} className={movement.happy ? 'body hop' : 'body'}>
        <JarnFace happy={movement.happy} />
      </span>
    </button>
  )
}
