import { appendFile, rename, stat } from 'node:fs/promises'
import { scrubScreenText } from '../../shared/redaction/redact.ts'
import { maskScreenSecrets } from '../../shared/redaction/scrub/screen.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { createSerialQueue } from '../../shared/util/serial-queue.ts'
import type { PhoneEvent } from './phone-event.ts'

const MAX_BYTES = 1_000_000
const MAX_TEXT = 200
/** What a phone had done here. Watching and its like are left out. */
const LOGGED = ['user.message', 'user.answer', 'user.nudge', 'run.cancel', 'agents.reply', 'file.chunk']

export function isLogged({ type, index }: PhoneEvent): boolean {
  return LOGGED.includes(type) && (type !== 'file.chunk' || index === 0)
}

/** Creates the log of what phones asked for. A line that can't be written is skipped. */
export function createActivityLog(path: string) {
  const inTurn = createSerialQueue()

  async function write(line: string): Promise<void> {
    const size = await stat(path).then(
      (file) => file.size,
      () => 0,
    )
    if (size > MAX_BYTES) await rename(path, `${path}.1`)
    await appendFile(path, line, { mode: 0o600 })
  }

  return async function audit(phone: string, event: PhoneEvent): Promise<void> {
    if (!isLogged(event)) return
    const { type, text, sessionId } = event
    // The bare answer to a question may be a password, which nothing would recognise.
    const shown = typeof text === 'string' && type !== 'user.answer' ? text : ''
    // Before the cut: the rest of a secret would no longer be recognised.
    const masked = maskScreenSecrets(scrubScreenText(shown))
    const entry = {
      at: new Date().toISOString(),
      phone,
      type,
      text: cutCharsSafe(masked, MAX_TEXT) || undefined,
      sessionId: sessionId || undefined,
    }
    await inTurn(() => write(`${JSON.stringify(entry)}\n`)).catch(() => {})
  }
}
