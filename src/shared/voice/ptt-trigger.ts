export const WIN_PTT_TRIGGERS = ['rctrl', 'ralt', 'rshift', 'capslock', 'ctrl-space'] as const
/** "both" arms control + option beside fn + control, because other makers’ keyboards send no fn key. */
const MAC_PTT_TRIGGERS = ['fn-control', 'both'] as const

/** The key or chord that opens a push-to-talk hold. */
export type PttTrigger = (typeof WIN_PTT_TRIGGERS | typeof MAC_PTT_TRIGGERS)[number]

/** As in "hold … and speak". */
export const PTT_TRIGGER_LABEL: Record<PttTrigger, string> = {
  'fn-control': 'fn + control',
  both: 'control + option',
  rctrl: 'Right Ctrl',
  ralt: 'Right Alt',
  rshift: 'Right Shift',
  capslock: 'Caps Lock',
  'ctrl-space': 'Ctrl + Space',
}

export const pttTriggersOn = (isWindows: boolean): readonly PttTrigger[] =>
  isWindows ? WIN_PTT_TRIGGERS : MAC_PTT_TRIGGERS

export function asPttTrigger(value: unknown): PttTrigger | undefined {
  return [...MAC_PTT_TRIGGERS, ...WIN_PTT_TRIGGERS].find((trigger) => trigger === value)
}
