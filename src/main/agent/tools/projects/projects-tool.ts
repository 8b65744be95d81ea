/*
 * Turns a set of operations into one tool that the loop can call. A call picks its operation by
 * action, resolves the project's folder unless the operation needs none, gets the user's agreement
 * where there is a question, and then runs. Each stage can end the call with its own receipt, so
 * nothing after it happens. Receipts from an operation's run or runHosted pass through printed,
 * which masks secrets before it cuts the text.
 */
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { cutWithNote } from '../../../../shared/util/cut-text.ts'
import type { LoopTool, ToolReceipt } from '../../loop/tool-contract.ts'
import type { FolderAnswer } from '../run/deps.ts'
import { inferGitRepoFromContext } from '../run/infer-repo.ts'
import { OUT_MAX } from '../search/free-tool.ts'
import type { ProjectOperations, ProjectStep } from './operation.ts'

interface ProjectsToolDeps {
  operations: ProjectOperations
  /** Takes a path or a project's name. */
  projectFolder(asked: string): Promise<FolderAnswer>
}

/** Asks the question of a change. Returns nothing when the user has agreed. */
async function approve({ confirm }: ProjectStep, question: string): Promise<ToolReceipt | undefined> {
  // A context that cannot ask counts as no agreement, so a change never runs unasked.
  if (!confirm)
    return { ok: false, error: 'needs_confirm', out: 'the user must agree first; nothing changed' }
  const answer = await confirm(question)
  if (answer) return undefined
  return answer === null
    ? {
        ok: false,
        error: 'needs_user',
        out: 'the user has not answered yet; nothing changed',
        data: { question },
      }
    : { ok: false, error: 'declined', out: 'the user said no; nothing changed' }
}

/** Commit messages and the errors of git can hold tokens. */
const printed = (receipt: ToolReceipt): ToolReceipt => ({
  ...receipt,
  out: cutWithNote(maskScreenSecrets(receipt.out ?? ''), OUT_MAX),
})

/** Reads, explains and repairs the user's projects. */
export function projectsTool({ operations, projectFolder }: ProjectsToolDeps): LoopTool {
  // A Map finds just the entries of operations; a plain lookup by the name toString would return
  // an inherited function.
  const byAction = new Map(Object.entries(operations))

  return {
    lane: 'free',
    gate: 'self',
    async run(context) {
      const { step, signal } = context
      const operation = byAction.get(step.action?.trim() ?? '')
      if (!operation)
        return {
          ok: false,
          error: 'bad_action',
          out: `projects knows the actions ${[...byAction.keys()].join(', ')}`,
        }
      let folder = ''
      if (!operation.withoutProject) {
        // An explicit target wins over the repository inferred from the context. With neither, the
        // lookup gets an empty string and a failure is reported as ambiguous instead of not_found.
        const asked = step.target?.trim() || inferGitRepoFromContext(context) || ''
        const found = await projectFolder(asked)
        if (!found.ok) {
          // Tried only for a name that was really given, and it answers before any question or act
          // is considered.
          const hosted = asked ? await operation.runHosted?.(context, asked) : null
          return hosted
            ? printed(hosted)
            : {
                ok: false,
                error: asked ? 'not_found' : 'ambiguous',
                out: `${asked || 'the project'} is ${found.why}`,
              }
        }
        folder = found.root
      }
      const projectStep = { ...context, folder }
      const question = await operation.question?.(projectStep)
      // An empty question asks nothing, which lets an operation decide for each step whether it
      // needs agreement.
      const refused = question && (await approve(projectStep, question))
      if (refused) return refused
      const act = operation.act?.(projectStep)
      // A receipt from holdUnordered ends the call here, before the operation has started.
      const unordered = act && (await context.holdUnordered?.(act))
      if (unordered) return unordered
      // The user may have cancelled while the question was open, so this is checked once more
      // right before the run.
      if (signal.aborted) return { ok: false, error: 'cancelled' }
      const run = () => operation.run(projectStep)
      const receipt = await (question && context.whileAllowed ? context.whileAllowed(run) : run())
      // A failure after an abort is reported as cancelled, but a run that still succeeded keeps
      // its success.
      return printed(!receipt.ok && signal.aborted ? { ...receipt, error: 'cancelled' } : receipt)
    },
  }
}
