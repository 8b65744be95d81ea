import type { NormalizedChord } from '../../../shared/desktop/keys.ts'
import type { InputRoutes } from './input-routes.ts'
import { win32CharToChord } from './key-chords.ts'
import { type AxRunReply, refused } from './run-reply.ts'

const TYPE_BASE_MS = 4000
const TYPE_MS_A_CHARACTER = 20
const TYPE_MAX_MS = 15_000
const KEYS_MAX_CHARS = 64

/** The errors of an older helper that lacks the typing command. */
const OLDER_HELPER = ['ax typeraw exited 2', 'unknown-command', 'ax-failed', 'ax-spawn-failed', 'usage']

interface WindowsTypingDeps {
  runAx: InputRoutes['runAx']
  pressChord(chord: NormalizedChord): Promise<AxRunReply>
  isAborted(): boolean
}

/** Types through the Windows helper. With an older one it falls back to single keys or to "typefocus". */
export async function win32TypeTextViaAx(text: string, deps: WindowsTypingDeps): Promise<AxRunReply> {
  const timeoutMs = Math.min(TYPE_MAX_MS, TYPE_BASE_MS + TYPE_MS_A_CHARACTER * text.length)
  const typed = await deps.runAx(['typeraw', text], timeoutMs)
  if (typed.ok) return typed
  if (deps.isAborted()) return refused('aborted')
  if (!OLDER_HELPER.includes(typed.error ?? '')) return typed

  const normalized = text.replace(/\r\n?/g, '\n')
  const chords = [...normalized].map(win32CharToChord)
  if (chords.length > KEYS_MAX_CHARS || chords.includes(undefined))
    return deps.runAx(['typefocus', normalized], timeoutMs)
  for (const chord of chords) {
    if (deps.isAborted()) return refused('aborted')
    const pressed = await deps.pressChord(chord!)
    if (!pressed.ok) return pressed
  }
  return { ok: true, method: 'keys-fallback', via: 'input' }
}
