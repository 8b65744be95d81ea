/*
 * Draws a small Windows keyboard that lights up with the real keys and lets the user pick the
 * push-to-talk key by clicking. The layout is built once from strings, and only keys that belong
 * to a trigger become buttons. A key's light joins three sources: the page's key events, the
 * scouts' reports and armedHeld for the current trigger. A click only asks for the change; the
 * marked key follows the stage's state.
 */
import { useEffect, useState } from 'react'
import { PTT_TRIGGER_LABEL, type PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { Interactive } from '../../controls/interactive.tsx'
import { useStageNow } from '../../script/stage-context.ts'
import styles from './mini-keyboard.module.css'
import { triggerOfKeys } from './triggers-of-keys.ts'
import { useAdoptPttTrigger } from './use-key-adoption.ts'

/** In pixels: the width of a key with its gap, and the gap. */
const UNIT = 44
const GAP = 5

interface Key {
  code: string
  label: string
  /** In key widths. */
  w: number
}

/**
 * Pairs codes, labels and widths by position, so the three lists must run in the same order. A
 * label may not contain a blank. The widths in each row of the keyboard add up to 13, which keeps
 * the rows equally long.
 */
const row = (codes: string, labels: string, widths: number[]): Key[] => {
  const names = labels.split(' ')
  return codes.split(' ').map((code, i) => ({ code, label: names[i] ?? '', w: widths[i] ?? 1 }))
}

/** The lower part of a keyboard, where all candidates are. */
const MINI_KEYBOARD: Key[][] = [
  row(
    'CapsLock KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Enter',
    'Caps A S D F G H J K L Enter',
    [1.8, 1, 1, 1, 1, 1, 1, 1, 1, 1, 2.2],
  ),
  row(
    'ShiftLeft KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period ShiftRight',
    'Shift Z X C V B N M , . Shift',
    [2.2, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1.8],
  ),
  row(
    'ControlLeft MetaLeft AltLeft Space AltRight ControlRight',
    'Ctrl Win Alt Space Alt Ctrl',
    [1.5, 1.2, 1.2, 6.1, 1.5, 1.5],
  ),
]

/**
 * Control and Space form their trigger only together, so each is matched here by itself and either
 * one can be clicked. Other keys are looked up as a set of one: ControlRight gives rctrl, and KeyA
 * gives nothing.
 */
function triggerOfMiniKey(code: string): PttTrigger | undefined {
  if (code === 'ControlLeft' || code === 'Space') return 'ctrl-space'
  return triggerOfKeys(new Set([code]))
}

/** The keys that are down, as the page and the scouts report them. */
function useLitKeys() {
  // Two lists, because the page reports single key codes and the scouts report whole triggers.
  const [codes, setCodes] = useState<readonly string[]>([])
  const [triggers, setTriggers] = useState<readonly PttTrigger[]>([])
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    // An item is taken out before it is added again, so the repeated keydown events of a held key
    // do not pile up in the list.
    const without = <T,>(list: readonly T[], item: T) => list.filter((each) => each !== item)
    window.addEventListener('keydown', ({ code }) => setCodes((lit) => [...without(lit, code), code]), {
      signal,
    })
    // A key released while another window has the focus sends no keyup here, so the blur listener
    // below empties the list.
    window.addEventListener('keyup', ({ code }) => setCodes((lit) => without(lit, code)), { signal })
    window.addEventListener('blur', () => setCodes([]), { signal })
    // Scout events come in more than one shape. Those without lit are left to other listeners.
    const stopScouts = window.jarnOnboarding.onPttScout((event) => {
      if (!('lit' in event)) return
      const { trigger, lit } = event
      setTriggers((known) => (lit ? [...without(known, trigger), trigger] : without(known, trigger)))
    })
    return () => {
      listening.abort()
      stopScouts()
    }
  }, [])
  return { codes, triggers }
}

/** A small Windows keyboard on which the user picks the push-to-talk key. */
export function MiniKeyboard({ armedHeld }: { armedHeld: boolean }) {
  const { trigger: armed } = useStageNow()
  const adopt = useAdoptPttTrigger()
  const { codes, triggers } = useLitKeys()

  function renderKey({ code, label, w }: Key) {
    const trigger = triggerOfMiniKey(code)
    const isArmed = trigger === armed
    // Both Control and Space light up when ctrl-space is armed and held, since both map to it. The
    // closing undefined leaves the attribute out, where false would be written as text.
    const isLit =
      codes.includes(code) || (trigger && triggers.includes(trigger)) || (isArmed && armedHeld) || undefined
    // A key of width 1 is 39 pixels wide, and Space with 6.1 is 263.4.
    const look = { className: styles.key, 'data-lit': isLit, style: { width: w * UNIT - GAP } }
    if (!trigger)
      return (
        <span key={code} {...look}>
          {label}
        </span>
      )
    // Clicking the armed key changes nothing, because adopt returns false for the current trigger.
    // The result is not awaited: a failed change shows only in the mark staying where it was.
    return (
      <BareButton
        key={code}
        {...look}
        title={PTT_TRIGGER_LABEL[trigger]}
        aria-label={PTT_TRIGGER_LABEL[trigger]}
        aria-pressed={isArmed}
        // A focused button would take Space as a click.
        tabIndex={-1}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => void adopt(trigger, 'picked')}
      >
        {label}
      </BareButton>
    )
  }
  return (
    <Interactive className={styles.keyboard}>
      {MINI_KEYBOARD.map((keys) => (
        <div key={keys[0]?.code} className={styles.row}>
          {keys.map(renderKey)}
        </div>
      ))}
      <p>You talk with {PTT_TRIGGER_LABEL[armed]}. Hold or click another marked key to use that one.</p>
    </Interactive>
  )
}
