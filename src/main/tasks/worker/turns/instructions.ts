import { createHash } from 'node:crypto'
import { posix } from 'node:path'
import type { InstructionBundle } from '../../../../shared/backend/protocol/worker-turn.ts'
import { textOr } from '../../../../shared/util/json.ts'
import type { ToolUse } from './messages.ts'

export type LoadInstructions = (directories: readonly string[]) => Promise<InstructionBundle | undefined>

const CHANGED =
  'Additional or changed project instructions apply. Read the updated instruction bundle on the next turn before making this change.'

const digestOf = (bundle: InstructionBundle | undefined): string =>
  createHash('sha256')
    .update(JSON.stringify(bundle ?? null))
    .digest('hex')

/** The folder that a call looked at or wrote to, from the project root. */
function folderOf({ name, input }: ToolUse): string | undefined {
  const path = textOr(input.path, '')
  if (!path || input.host !== undefined || posix.isAbsolute(path)) return undefined
  return posix.normalize(name === 'list_files' ? path : posix.dirname(path))
}

/** Follows which of the project's instruction files the model has been given. */
export function createInstructions(load: LoadInstructions | undefined, known: readonly string[] = []) {
  const directories = new Set(known)
  let sent: { digest: string; bundle?: InstructionBundle } = { digest: digestOf(undefined) }
  const current = async () => load?.([...directories].sort())

  return {
    directories: () => [...directories].sort(),
    /** The bundle that the model was given last. */
    latest: () => sent.bundle,

    async forTurn(): Promise<InstructionBundle | undefined> {
      const bundle = await current()
      sent = { digest: digestOf(bundle), bundle }
      return bundle && bundle.files.length > 0 ? bundle : undefined
    },

    noteFolderOf(call: ToolUse): void {
      const folder = folderOf(call)
      if (folder && folder !== '.' && !folder.startsWith('..')) directories.add(folder)
    },

    /** Throws when the model has not read what applies now. */
    async requireCurrentInstructions(): Promise<void> {
      if (load && digestOf(await current()) !== sent.digest) throw new Error(CHANGED)
    },
  }
}
export type Instructions = ReturnType<typeof createInstructions>
