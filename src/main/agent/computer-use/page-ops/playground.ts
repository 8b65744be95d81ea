import { mkdir } from 'node:fs/promises'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { osascriptOnStdin } from '../../../desktop/guards/osascript.ts'
import { MAC_NEW_TERMINAL_SCRIPT } from './scripts.ts'

const NAME_MAX = 40
const TERMINAL_TIMEOUT_MS = 8000

/** Creates a folder for practice under ~/Playground and opens a new Terminal window in it. */
export async function handleOpenPlayground(
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder' | 'spawn'>,
  given: unknown,
): Promise<{ ok: boolean; dir?: string; error?: string }> {
  const name = textOr(given, '')
    .toLowerCase()
    .replace(/[^a-z\d-]+/g, '-')
    .replace(/^-+|(?<!-)-+$/g, '')
    .slice(0, NAME_MAX)
  if (!name) return { ok: false, error: 'empty' }
  if (os.name !== 'darwin') return { ok: false, error: 'darwin-only' }
  const dir = os.path.join(os.homeFolder, 'Playground', name)
  try {
    await mkdir(dir, { recursive: true })
  } catch (error) {
    return { ok: false, dir, error: `mkdir: ${messageOf(error)}` }
  }
  const command = `cd "${dir.replace(/["$`\\]/g, '\\$&')}" && clear`
  const { ok } = await osascriptOnStdin(os, MAC_NEW_TERMINAL_SCRIPT, [command], TERMINAL_TIMEOUT_MS)
  console.log(`[jarn-coach] playground ${ok ? 'opened' : 'NOT opened'}: ${dir}`)
  return ok ? { ok, dir } : { ok, dir, error: 'terminal' }
}
