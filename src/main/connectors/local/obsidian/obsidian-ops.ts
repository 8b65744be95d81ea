/*
 * Carries out the Obsidian ops on the Markdown files of a vault. `withObsidian` picks the op by
 * name and turns whatever it throws into a failed reply, so the ops themselves may throw. Reading,
 * creating and appending share `onNote`, which checks the input and builds the file path, while
 * searching goes through `findNotes`.
 */
import { appendFile, mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import type { FolderReader } from '../../../desktop/folder-reader.ts'
import type { BlockedFolders } from '../../../safety/blocked-folders/blocked-folders.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { LocalFailure, LocalHelper, LocalReply } from '../helper.ts'
import { findNotes } from './find-notes.ts'
import { listVaults } from './vaults.ts'

const MAX_FOUND = 25

interface ObsidianDeps {
  home: string
  /** Leaves out the folders that the user has blocked. */
  reader: FolderReader
  blocked: Pick<BlockedFolders, 'assertNotBlocked'>
}

type Op = (input: JsonObject, signal?: AbortSignal) => Promise<LocalReply>

const refused = (error: string, detail = ''): LocalFailure => ({
  ok: false,
  error,
  ...(detail && { detail }),
})
/**
 * "ideas" becomes "ideas.md", while "Ideas.MD" stays as it is.
 */
const fileOf = (path: string) => (/\.md$/i.test(path) ? path : `${path}.md`)

/** Reads and writes the notes of Obsidian, which are plain files. The paths have been checked to lie inside the vault. */
export function createObsidianOps({ home, reader, blocked }: ObsidianDeps): Record<string, Op> {
  /** Runs an op on one note. */
  const onNote =
    (run: (file: string, path: string, text: string) => Promise<LocalReply>): Op =>
    async ({ vault_root, path, text }) => {
      const [vault, said] = [textOr(vault_root, ''), textOr(path, '')]
      // A missing vault is reported as access that is off, and only a missing path as bad input.
      if (!vault) return refused('access_off', 'obsidian')
      return said ? run(join(vault, fileOf(said)), fileOf(said), textOr(text, '')) : refused('bad_input')
    }

  return {
    async obsidian_vaults() {
      return { ok: true, vaults: (await listVaults(reader, home)).map((path) => ({ path })) }
    },
    async obsidian_search({ vault_root, query, limit }, signal) {
      const vault = textOr(vault_root, '')
      // A blocked vault passes this test without a check that it exists, so it isn't reported here
      // as access that is off.
      if (!vault || !(reader.isBlocked(vault) || (await reader.exists(vault))))
        return refused('access_off', 'obsidian')
      // `findNotes` compares these words with normalized lines, so they need the same treatment.
      // The filter drops the empty string that splitting an empty query leaves.
      const words = normText(textOr(query, '')).split(' ').filter(Boolean)
      if (words.length === 0) return refused('bad_input', 'it needs words to look for')
      const notes = await findNotes(reader, vault, words, signal)
      const max = numberOr(limit, MAX_FOUND)
      // With 30 notes found and no limit given, 25 are returned and `truncated` is true.
      return { ok: true, notes: notes.slice(0, max), truncated: notes.length > max }
    },
    obsidian_read: onNote(async (file, path) => {
      const text = await reader.text(file)
      return text === null ? refused('not_found', path) : { ok: true, path, text }
    }),
    obsidian_create: onNote(async (file, path, text) => {
      // This has to come before `mkdir`, which could otherwise create folders inside a blocked
      // one.
      blocked.assertNotBlocked(dirname(file))
      await mkdir(dirname(file), { recursive: true })
      // The `wx` flag makes the write fail with EEXIST instead of replacing a note, and
      // `withObsidian` reports that as "exists".
      await writeFile(file, text, { flag: 'wx' })
      return { ok: true, created: { path } }
    }),
    obsidian_append: onNote(async (file, path, text) => {
      blocked.assertNotBlocked(file)
      const old = await reader.text(file)
      if (old === null) return refused('not_found', path)
      // The new text starts on its own line and ends with a line break: "b" added to "a" gives
      // "a\nb\n", and added to an empty note gives "b\n".
      await appendFile(file, `${old === '' || old.endsWith('\n') ? '' : '\n'}${text}\n`)
      return { ok: true, changed: { path } }
    }),
  }
}

/** Answers the ops of Obsidian here, and leaves the others to the helper. */
export function withObsidian(helper: LocalHelper, deps: ObsidianDeps): LocalHelper {
  const ops = createObsidianOps(deps)
  return async (name, input, signal) => {
    // Only own keys count, so a name such as "toString" goes to the helper instead of matching an
    // inherited method.
    const op = Object.hasOwn(ops, name) ? ops[name]! : undefined
    if (!op) return helper(name, input, signal)
    try {
      return await op(asObject(input) ?? {}, signal)
    } catch (error) {
      // An aborted search ends here too, which keeps the promise of `LocalHelper` that it doesn't
      // reject.
      return refused('failed', errorCode(error) === 'EEXIST' ? 'exists' : messageOf(error))
    }
  }
}
