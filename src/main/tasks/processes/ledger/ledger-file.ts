import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { writeFileAtomicSync } from '../../../storage/atomic-files.ts'

const LEDGER_VERSION = 1
const ENTRIES_MAX = 500
const ID_CHARS = 80

const id = z
  .string()
  .transform((text) => text.slice(0, ID_CHARS))
  .optional()
  .catch(undefined)

/** One process that a task started. It leads a process group of its own. */
const entrySchema = z.object({
  pid: z.int().gt(1),
  cwd: z.string().min(1),
  /** In milliseconds. */
  startedAt: z.number(),
  commandHash: z
    .string()
    .regex(/^[\da-f]{16}$/)
    .optional()
    .catch(undefined),
  label: z.string().catch('process'),
  taskId: id,
  crewId: id,
  retained: z.boolean().catch(false),
  /** The run of the application that started it. */
  ownerPid: z.number(),
})

export type TaskProcessEntry = z.infer<typeof entrySchema>

export const commandHash = (command: string): string =>
  createHash('sha256').update(command).digest('hex').slice(0, 16)

/** Returns the valid entries. There are none when the file can't be read. */
export function readLedger(path: string): TaskProcessEntry[] {
  try {
    const { version, entries } = JSON.parse(readFileSync(path, 'utf8'))
    if (version !== LEDGER_VERSION || !Array.isArray(entries)) return []
    return entries.flatMap((entry) => entrySchema.safeParse(entry).data ?? [])
  } catch {
    return []
  }
}

export function writeLedger(path: string, entries: readonly TaskProcessEntry[]): void {
  const text = JSON.stringify({ version: LEDGER_VERSION, entries: entries.slice(-ENTRIES_MAX) })
  try {
    // After a power failure none of the processes is left.
    writeFileAtomicSync(path, text, { flush: false })
  } catch (error) {
    console.warn(
      `[jarn-background] task process ledger not saved: ${messageOf(error).slice(0, 160) || 'error'}`,
    )
  }
}
