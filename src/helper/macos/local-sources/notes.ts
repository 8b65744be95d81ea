/*
 * Searches, reads, creates and extends notes through one script. The ops share a helper that waits
 * for control of Notes before each script run, and missing ids, titles or texts are refused before
 * that wait. Errors that the script returns, such as for a locked note, arrive here as a thrown
 * `Refusal`.
 */
import { numberOr, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Control } from './control.ts'
import { type Op, searchTerms } from './op.ts'
import type { RunScript } from './run-script.ts'
import { NOTES_SCRIPT } from './scripts/notes.ts'
import { timeText } from './times.ts'

const MAX_NOTES = 25

interface FoundNote {
  id: string
  title: string
  modified: number
  locked: boolean
  folder: string
}

export function createNoteOps(runScript: RunScript, control: Control): Record<string, Op> {
  async function run(op: string, input: object): Promise<object> {
    await control.need('notes')
    return (await runScript(NOTES_SCRIPT, op, input)) as object
  }
  const idOf = (id: unknown): string => {
    if (typeof id === 'string' && id) return id
    throw new Refusal('bad_input', { detail: 'it needs the id of a note' })
  }

  return {
    async notes_search({ query, limit }) {
      const max = numberOr(limit, MAX_NOTES)
      // One row more than the limit is requested to learn whether others exist: with a limit of
      // 25, a 26th row sets `truncated` and is cut off.
      const found = (await run('search', { terms: searchTerms(query), max: max + 1 })) as FoundNote[]
      return {
        notes: found.slice(0, max).map(({ id, title, modified, locked, folder }) => ({
          id,
          title,
          modified: timeText(modified),
          ...presentFields({ locked, folder }),
        })),
        truncated: found.length > max,
      }
    },
    notes_read: ({ id }) => run('read', { id: idOf(id) }),
    async notes_create({ title, body, folder }) {
      if (!title) throw new Refusal('bad_input')
      // An undefined folder vanishes when the input becomes JSON, and the script then uses the
      // default folder.
      return { created: await run('create', { title, body: textOr(body, ''), folder }) }
    },
    async notes_append({ id, text }) {
      if (!text) throw new Refusal('bad_input')
      return { changed: await run('append', { id: idOf(id), text }) }
    },
  }
}
