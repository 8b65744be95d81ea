import type { PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'

const CODES: [codes: string, trigger: PttTrigger][] = [
  ['AltRight', 'ralt'],
  // Windows reports AltGr as both.
  ['AltRight ControlLeft', 'ralt'],
  ['ShiftRight', 'rshift'],
  ['CapsLock', 'capslock'],
  ['ControlLeft Space', 'ctrl-space'],
  ['ControlRight Space', 'ctrl-space'],
  ['ControlRight', 'rctrl'],
]

/** The Windows trigger that exactly these keys form. */
export function triggerOfKeys(down: ReadonlySet<string>): PttTrigger | undefined {
  const codes = [...down].sort().join(' ')
  return CODES.find(([each]) => each === codes)?.[1]
}
