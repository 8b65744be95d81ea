/*
 * Sends one step of a plan to the handler for its action and turns each Refusal into a failed
 * receipt, while other errors go on to the caller. The handlers, the early checks and readHead
 * share one workspace, created once per call of filesTool. A precheck tries writes and trashings
 * before they run. When a read finds nothing, the receipt may also name a folder that macOS keeps
 * closed.
 */
import { decodeText } from '../../../documents/text/encoding.ts'
import { fileActionOf, isFileRead } from '../../loop/plan/shape-steps.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { mkdir, move, rename } from './actions/arrange.ts'
import { edit } from './actions/edit.ts'
import { find } from './actions/find.ts'
import { read } from './actions/read.ts'
import { screenshot } from './actions/screenshot.ts'
import { placesToTrash, trash, trashList } from './actions/trash.ts'
import { checkWrite, write } from './actions/write.ts'
import { readBytes } from './disk.ts'
import { keptFolderLine } from './kept-folders.ts'
import { Refusal } from './refusal.ts'
import { createWorkspace, type FilesDeps, type Workspace } from './workspace.ts'

type Action = (files: Workspace, context: ToolRunContext) => Promise<ToolReceipt>

/**
 * "list" and "read" share a handler. A Map finds only these names, whereas a plain object would
 * also answer to inherited ones such as "constructor".
 */
const ACTIONS = new Map<string, Action>(
  Object.entries({ read, list: read, find, write, edit, mkdir, move, rename, trash, screenshot }),
)

const FOUND_NOTHING = ['not_found', 'no_match']

/** Reads and changes files inside the user's home folder. */
export function filesTool(deps: FilesDeps) {
  const files = createWorkspace(deps)
  const tool: LoopTool = {
    lane: 'free',
    gate: 'loop',
    removes: async (step) =>
      fileActionOf(step) === 'trash' ? trashList(files, step).catch(() => null) : null,
    async precheck(step, { ask_id: askId }) {
      const action = fileActionOf(step)
      try {
        if (action === 'write') await checkWrite(files, askId, step)
        if (action === 'trash') await placesToTrash(files, step)
        return undefined
      } catch (error) {
        // Only a Refusal is an answer for the planner; anything else is rethrown as a failure.
        if (!(error instanceof Refusal)) throw error
        return { error: error.receipt.error ?? 'not_allowed', out: error.message }
      }
    },
    async run(context) {
      const action = ACTIONS.get(fileActionOf(context.step))
      if (!action)
        return {
          ok: false,
          error: 'bad_action',
          out: `files knows the actions ${[...ACTIONS.keys()].join(', ')}`,
        }
      try {
        return await action(files, context)
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        const { receipt } = error
        if (!isFileRead(context.step) || !FOUND_NOTHING.includes(receipt.error ?? '')) return receipt
        // The line is null off macOS or when no folder is kept. It follows the text of a no_match
        // but replaces that of a not_found.
        const line = await keptFolderLine(files, context.step)
        // A file that no search has found may be missing all the same.
        return line
          ? { ...receipt, out: receipt.error === 'no_match' ? `${receipt.out}. ${line}` : line }
          : receipt
      }
    },
  }

  /** The start of a file for step checks; null for a file that the tool may not read. */
  async function readHead(path: string, bytes: number): Promise<string | null> {
    const place = await files.access.existing(path, 'read').catch(() => null)
    const head = place && (await readBytes(place.real, bytes))
    // A head of exactly `bytes` bytes counts as cut, so its last character may be incomplete.
    // Latin-1 gives every byte a character when decoding yields nothing.
    return head && (decodeText(head, { isCut: head.length === bytes }) ?? head.toString('latin1'))
  }

  return { tool, readHead }
}
