/*
 * Turns a push-to-talk trigger into a phrase for speech and one for captions, both ready to follow
 * "hold"; the pointing phrase reuses the talk phrase for Windows triggers.
 */
import { PTT_TRIGGER_LABEL, type PttTrigger, WIN_PTT_TRIGGERS } from '../../../shared/voice/ptt-trigger.ts'

interface KeyPhrase {
  spoken: string
  written: string
}

const SPOKEN_KEYS: Record<PttTrigger, string> = {
  'fn-control': 'function and control',
  both: 'control and option',
  rctrl: 'right Control',
  ralt: 'right Alt',
  rshift: 'right Shift',
  capslock: 'Caps Lock',
  'ctrl-space': 'Control and Space',
}

export const isWindowsTrigger = (trigger: PttTrigger) => WIN_PTT_TRIGGERS.some((each) => each === trigger)

/** The keys as in "hold … and speak". */
export function talkKeys(trigger: PttTrigger): KeyPhrase {
  const spoken = SPOKEN_KEYS[trigger]
  const written = PTT_TRIGGER_LABEL[trigger]
  // Judged from the spoken name: `ralt` has no " and ", so it becomes "the right Alt key", while
  // `ctrl-space` stays "Control and Space".
  const isOneKey = !spoken.includes(' and ')
  return isOneKey ? { spoken: `the ${spoken} key`, written: `the ${written} key` } : { spoken, written }
}

/** The keys to hold while circling something. Windows has one trigger for both. */
export const pointKeys = (trigger: PttTrigger): KeyPhrase =>
  isWindowsTrigger(trigger)
    ? talkKeys(trigger)
    : { spoken: 'option and control', written: 'option and control' }
