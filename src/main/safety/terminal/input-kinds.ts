import type { SystemName } from '../../../platform/operating-system.ts'
import { chordOf } from '../../../shared/desktop/keys.ts'
import { isAppSwitchChord } from '../../desktop/focus/app-switch-chord.ts'
import { textForTarget } from '../../desktop/input/insertion-text.ts'

const SCROLL_KEYS = ['pageup', 'pagedown', 'shift+pageup', 'shift+pagedown']
const MAC_READ_ONLY_KEYS = new Set([
  ...SCROLL_KEYS,
  'cmd+up',
  'cmd+down',
  'cmd+home',
  'cmd+end',
  'cmd+a',
  'cmd+c',
])
/** Off macOS "cmd" is Control, so "cmd+c" would interrupt the running program. */
const OTHER_READ_ONLY_KEYS = new Set([...SCROLL_KEYS, 'ctrl+shift+c', 'ctrl+shift+up', 'ctrl+shift+down'])
const PROMPT_EDIT_KEYS = new Set([
  ...[
    'backspace',
    'delete',
    'alt+backspace',
    'space',
    'left',
    'right',
    'alt+left',
    'alt+right',
    'home',
    'end',
  ],
  ...['ctrl+a', 'ctrl+e', 'ctrl+k', 'ctrl+u', 'ctrl+w'],
])
const SUBMIT_KEYS = new Set(['enter', 'ctrl+j', 'ctrl+m'])
const MAC_NEW_SHELL_CHORDS = new Set(['cmd+t', 'cmd+n'])
const OTHER_NEW_SHELL_CHORDS = new Set(['ctrl+shift+t', 'ctrl+shift+n', 'cmd+shift+t', 'cmd+shift+n'])
const WRITE_LABEL = /\b(?:paste|send|run|execute|insert|new (?:remote )?command|broadcast)\b/i

const LINE_ENDS = ['\\r\\n', '\\n', '\n', '\r']

export const isSubmitKey = (text: string): boolean => SUBMIT_KEYS.has(chordOf(text))

export const isNewShellChord = (text: string, system: SystemName): boolean =>
  (system === 'darwin' ? MAC_NEW_SHELL_CHORDS : OTHER_NEW_SHELL_CHORDS).has(chordOf(text))

/** Removes the final line ends, including those that a model wrote out as backslash and n. */
export function withoutSubmitTail(text: string): string {
  let rest = text
  for (;;) {
    const end = LINE_ENDS.find((each) => rest.endsWith(each))
    if (!end) return rest
    rest = rest.slice(0, -end.length)
  }
}

export interface TerminalTyping {
  /** One line, exactly as the keys produce it. */
  text: string
  /** Return follows the text. */
  submit: boolean
}

/** What a "type" action sends to a terminal. The gate judges this, not the text that the model wrote. */
export function terminalTyping(text: string): TerminalTyping {
  const body = withoutSubmitTail(text)
  return { text: textForTarget(body, true), submit: body !== text }
}

export function terminalInputWrites(
  action: string,
  text: string,
  label = '',
  system: SystemName = 'darwin',
): boolean {
  switch (action) {
    case 'type':
    case 'hold_key':
    case 'middle_click':
      return true
    // Windows terminals paste on a right click.
    case 'right_click':
      return system === 'win32'
    case 'key': {
      const readOnly = system === 'darwin' ? MAC_READ_ONLY_KEYS : OTHER_READ_ONLY_KEYS
      return chordOf(text) !== '' && !isAppSwitchChord(text) && !readOnly.has(chordOf(text))
    }
    case 'click':
    case 'open_menu':
      return WRITE_LABEL.test(label)
    default:
      return false
  }
}

export function agentPromptInputAllowed(action: string, text: string, mayReturn: boolean): boolean {
  if (action === 'type') return mayReturn || !terminalTyping(text).submit
  return action === 'key' && (PROMPT_EDIT_KEYS.has(chordOf(text)) || (mayReturn && isSubmitKey(text)))
}
