/*
 * Replaces passages in an existing text file, finding them by their exact old text. The target is
 * resolved, names that have Office guidance are refused with it, and the edits are parsed before
 * the real path is locked. Under the lock the file is read, the edits are applied in memory and
 * the result is written once, so one edit that fails leaves the file as it was. The digest in the
 * shared map is carried forward only if the file held exactly what the tool had last recorded.
 */
import { z } from 'zod'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { officeToolGuidance } from '../../../../documents/file-types.ts'
import { encodeInto, exactText } from '../../../../documents/text/encoding.ts'
import { withLineEndsOf } from '../../../../documents/text/line-ends.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { READ_MAX_BYTES, readBytes, statOf } from '../disk.ts'
import type { Place } from '../paths/access.ts'
import { Refusal, throwIfCancelled } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { throwIfEditUnordered } from './ordered-edit.ts'
import { changedMeanwhile, digestOf, fileReceipt, writeOrRefuse } from './write.ts'

const SHOWN_MAX = 250

const editsSchema = z.array(z.object({ old: z.string().min(1), new: z.string() })).min(1)
type Edit = z.infer<typeof editsSchema>[number]

/** Later asks read this, to say what was changed or to undo it. */
const describe = (edit: Edit) =>
  `${JSON.stringify(ellipsize(edit.old, SHOWN_MAX))} -> ${JSON.stringify(ellipsize(edit.new, SHOWN_MAX))}`

function applied(text: string, edit: Edit): string {
  const old = withLineEndsOf(text, edit.old)
  const at = text.indexOf(old)
  if (at < 0)
    throw new Refusal('no_match', 'input.old is not in the file: read it again and copy the text exactly')
  // Searching from at + 1, not from the end of the match, finds overlapping matches too: "aa" in
  // "aaa" is found at 0 and again at 1, so it is refused.
  if (text.includes(old, at + 1))
    // No "ambiguous", after which the planner may end the ask with a question: it can mend this itself.
    throw new Refusal(
      'several_matches',
      'input.old occurs more than once: include more surrounding text so it matches once',
    )
  // Joined by position, because String.replace would expand patterns such as $& in the new text.
  return text.slice(0, at) + withLineEndsOf(text, edit.new) + text.slice(at + old.length)
}

async function editFile(
  files: Workspace,
  context: ToolRunContext,
  { path: named, real: path }: Place,
  edits: Edit[],
) {
  const { written } = files
  // One byte over the limit, so that growth shows in the later comparison: a file of exactly
  // 1048576 bytes that gains one would otherwise read the same both times.
  const currentBytes = () => readBytes(path, READ_MAX_BYTES + 1)
  const stats = await statOf(path)
  if (!stats) throw new Refusal('not_found', 'that file is gone')
  if (stats.isDirectory()) throw new Refusal('is_folder', 'that is a folder, not a file')
  if (stats.size > READ_MAX_BYTES) throw new Refusal('too_big', 'that file is too big to edit here')
  const bytes = await currentBytes()
  const before = bytes && exactText(bytes)
  if (!before) throw new Refusal('not_text', 'that file is no text that could be written back as it is')

  // An edit searches the result of the one before it, so a later old may match text that an
  // earlier new brought in.
  const after = encodeInto(before, edits.reduce(applied, before.text))
  if (!after)
    throw new Refusal(
      'not_text',
      `the file was read as ${before.encoding}, into which input.new does not fit`,
    )
  const text = edits.map((each) => each.new).join('\n')
  await throwIfEditUnordered(files, context, { path: named, real: path }, text)
  if (!(await currentBytes())?.equals(bytes)) throw changedMeanwhile()
  throwIfCancelled(context.signal)
  await writeOrRefuse(files, path, after, 'replace')
  if (written.get(path) === digestOf(bytes)) written.set(path, digestOf(after))
  // The extra byte reveals a file that goes on after the expected content.
  if (!(await readBytes(path, after.length + 1))?.equals(after))
    throw new Refusal('write_failed', 'the file does not hold the edit after it was written: read it again')
}

export async function edit(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { target = '', input } = context.step
  const place = await files.access.existing(target, 'edit')
  const { path, real } = place
  const guidance = officeToolGuidance(files.home.rules.basename(path), 'edit', files.home.isWindows)
  if (guidance) throw new Refusal('not_text', guidance)
  const { data: edits } = editsSchema.safeParse(input.edits ?? [input])
  if (!edits) throw new Refusal('no_text', 'an edit needs input {"old":"...","new":"..."}')
  await files.withLock(real, () => editFile(files, context, place, edits))
  files.noteWorked(context.ask_id, path)
  const receipt = await fileReceipt(files, context, 'edited', path)
  return { ...receipt, out: `${receipt.out}: ${edits.map(describe).join('; ')}` }
}
