import { appendFile, mkdir, rename, stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { redactValue } from '../../../shared/redaction/redact-records.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

/** A larger file becomes the previous one, which is dropped. */
const JOURNAL_MAX_BYTES = 8 * 1024 * 1024

/** Network or external volumes, and folders that sync to other computers. */
const NOT_LOCAL_DIR =
  /^\/(?:Volumes|Network|net|mnt|media)(?:\/|$)|\/(?:Library\/(?:CloudStorage|Mobile Documents)|iCloud ?Drive|Dropbox|Google ?Drive|OneDrive)(?:\/|[ -][^/]*(?:\/|$)|$)/i

/** Whether the journal of what was on the screen may be kept in the folder: it must stay on this computer. */
export function journalDirIsLocal(
  dir: string,
  { name, path }: Pick<OperatingSystem, 'name' | 'path'>,
): boolean {
  if (!path.isAbsolute(dir)) return false
  const resolved = path.resolve(dir)
  if (name !== 'win32') return !NOT_LOCAL_DIR.test(resolved)
  const slashed = resolved.replaceAll('\\', '/')
  return !slashed.startsWith('//') && !NOT_LOCAL_DIR.test(slashed.replace(/^[a-z]:(?=\/)/i, ''))
}

/** A picture's size, and where on the screen it was taken. */
interface JournalFrame {
  width: number
  height: number
  x: number
  y: number
  w: number
  h: number
}

export function journalFrameOf(raw: unknown): JournalFrame | null {
  const given = asObject(raw)
  if (!given) return null
  const [width, height, x, y, w, h] = ['width', 'height', 'x', 'y', 'w', 'h'].map((key) => Number(given[key]))
  const frame = { width, height, x, y, w, h } as JournalFrame
  const usable =
    Object.values(frame).every(Number.isFinite) &&
    frame.width >= 1 &&
    frame.height >= 1 &&
    frame.w > 0 &&
    frame.h > 0
  return usable ? frame : null
}

/** A developer's record of the screen's text at each turn of the hands, and of what they did. Null while it is off. */
export function createTurnJournal(
  os: Pick<OperatingSystem, 'name' | 'path'>,
  folder: string,
  environment: NodeJS.ProcessEnv,
) {
  if (environment.JARN_TURN_JOURNAL !== '1') return null
  if (!journalDirIsLocal(folder, os)) {
    console.warn('[jarn-journal] the data folder is not on this computer alone, so no journal is kept')
    return null
  }
  const file = os.path.join(folder, 'turns.jsonl')
  let writes = Promise.resolve()

  async function write(line: string): Promise<void> {
    await mkdir(folder, { recursive: true, mode: 0o700 })
    await appendFile(file, line, { mode: 0o600 })
    if ((await stat(file)).size > JOURNAL_MAX_BYTES)
      await rename(file, os.path.join(folder, 'previous.jsonl'))
  }

  return {
    /** Never rejects. */
    append(turn: object, frame: unknown): Promise<void> {
      const record = { at: Date.now(), ...asObject(redactValue(turn)), frame: journalFrameOf(frame) }
      const line = `${JSON.stringify(record)}\n`
      writes = writes
        .then(() => write(line))
        .catch((error) => console.warn('[jarn-journal] a turn was not written:', messageOf(error)))
      return writes
    },
  }
}
