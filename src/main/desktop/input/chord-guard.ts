import type { SystemName } from '../../../platform/operating-system.ts'
import {
  type Modifier,
  type NormalizedChord,
  normalizeCombo,
  WINDOWS_KEY_TOKENS,
} from '../../../shared/desktop/keys.ts'

/** The keys that the modifiers of a chord stand for. */
type ModifierKeys = Record<Modifier, string>

function modifierKeysOf(os: SystemName): ModifierKeys {
  return { cmd: os === 'darwin' ? 'command' : 'control', ctrl: 'control', alt: 'alt', shift: 'shift' }
}

/** The Windows key and the Command key have the same key code. */
const isWindowsKey = (key: string) => key === 'command' || WINDOWS_KEY_TOKENS.has(key)

const SAMPLES = ['cmd+l', 'cmd+t', 'cmd+w', 'cmd+q', 'cmd+shift+t']

const BLOCKED = { ok: false, error: 'combo-blocked' } as const

/** Checks every chord that Jarn turns into keys, and blocks any with the Windows key. */
export function createChordGuard(os: SystemName, modifierKeys = modifierKeysOf(os)) {
  let disabled: boolean | undefined

  const keysOf = ({ modifiers, key }: Pick<NormalizedChord, 'modifiers' | 'key'>) => [
    ...modifiers.map((name) => modifierKeys[name]),
    key,
  ]
  const windowsKeyIn = (keys: string[]) => (os === 'win32' ? keys.find(isWindowsKey) : undefined)

  /** Detects a wrong key table before it does harm. Returns true when the table is wrong. */
  function chordSafetySelfCheck(): boolean {
    const resolved = SAMPLES.map((combo) => ({ combo, keys: keysOf(normalizeCombo(combo)!) }))
    const notes = resolved.map(({ combo, keys }) => `${combo}→${keys.join('+')}`).join(' ')
    const failed = resolved.findLast(({ keys }) => windowsKeyIn(keys))
    if (failed)
      console.error(
        `[jarn-desktop] CHORD SAFETY FAILURE: "${failed.combo}" resolves to the WINDOWS KEY on this platform. That is the Win+L / Win+D class of bug — a chord that would lock the screen or hide the user's work while reporting success. ALL keyboard chords are disabled for this session. Resolutions: ${notes}`,
      )
    else console.log(`[jarn-desktop] chord safety (${os}): ${notes}`)
    return failed !== undefined
  }

  /** Undefined when the chord may be pressed. */
  return function guardChord(chord: Pick<NormalizedChord, 'modifiers' | 'key'>): typeof BLOCKED | undefined {
    disabled ??= chordSafetySelfCheck()
    if (disabled) return BLOCKED
    const name = windowsKeyIn(keysOf(chord))
    if (!name) return undefined
    console.error(
      `[jarn-desktop] REFUSED a chord that resolved to the Windows key (${name}). No chord this app may press contains it — Win+L locks the screen, Win+D hides the user's work — so something upstream of this point is mis-mapping a modifier.`,
    )
    return BLOCKED
  }
}
