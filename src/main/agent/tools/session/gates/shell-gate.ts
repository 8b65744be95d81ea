/*
 * Decides whether a shell may get a line. `judgeLine` comes first and settles what no yes can
 * change: the wrong shell, a foreign git identity or a refusal by the policy. `shellGate` then
 * lets through lines with a yes or that only read, passes other allowed lines to the place check
 * and `holdUnordered`, and asks the user about the rest. An undefined result means that the line
 * may run, so callers must stop on any receipt.
 */
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { expandHome } from '../../../../../shared/util/expand-home.ts'
import type { ChangedFile } from '../../../../safety/commands/verdict.ts'
import type { FileAct } from '../../../../safety/orders/act.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { lastSegment } from '../../../names/path-key.ts'
import { type Home, homeOf } from '../../files/paths/home.ts'
import type { SessionToolDeps, TabVerdict } from '../deps.ts'
import type { SessionMemory } from '../memory.ts'
import { gitIdentitySets, identityRefusal } from '../rules/git-identity.ts'
import { onlyOpensApp } from '../rules/opens-app.ts'
import { placeGate } from './place-gate.ts'
import { refusal } from './refusal.ts'

const SHOWN_MAX = 400

type GateDeps = Pick<SessionToolDeps, 'system' | 'home' | 'work' | 'ghUser' | 'shellCheck' | 'folders'>

const shownLine = (line: string) => `"${ellipsize(line.trim(), SHOWN_MAX)}"`

/** Judges a line for the folder in which it is to run. Returns the receipt of one that no yes can allow. */
export async function judgeLine(
  deps: GateDeps,
  { ask_id: askId, situation }: Pick<ToolRunContext, 'ask_id' | 'situation'>,
  line: string,
  folder: string,
): Promise<{ refused: ToolReceipt } | { refused?: undefined; verdict: TabVerdict }> {
  const wrongShell = deps.shellCheck?.(line)
  if (wrongShell) return { refused: refusal('wrong_shell', wrongShell) }
  // The GitHub account is looked up only when the line sets a git identity. A failed lookup counts
  // as no known account and leaves the decision to `identityRefusal`.
  if (gitIdentitySets(line).length > 0) {
    const gh = await deps.ghUser().catch(() => null)
    const foreign = identityRefusal(line, { said: situation.ask.said, gh })
    if (foreign) return { refused: refusal('not_allowed', foreign) }
  }
  // On Windows, a line that only opens an app skips the command policy. Marked as only reading, it
  // also passes `shellGate` without the place check.
  if (deps.system === 'win32' && onlyOpensApp(line))
    return { verdict: { verdict: 'allow', reason: '', onlyReads: true } }
  const verdict = await deps.work(askId).commandPolicy(line, folder)
  return verdict.verdict === 'refuse'
    ? { refused: refusal('not_allowed', `${shownLine(line)} ${verdict.reason}; nothing ran`) }
    : { verdict }
}

/** What a line does with files. */
const fileActs = (line: string, files: readonly ChangedFile[], { placeOf }: Home): FileAct[] =>
  files.map(({ from, path, isCovered }) =>
    from
      ? {
          does: 'move',
          at: placeOf(from.path),
          to: placeOf(path),
          beside: from.beside,
          isCopy: !from.isMoved,
        }
      : isCovered
        ? { does: 'create', at: placeOf(path), text: line }
        : { does: 'edit', at: placeOf(path) },
  )

/** Asks the user about a line where it needs that, before a shell gets it. Returns nothing when it may run. */
export async function shellGate(
  deps: GateDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  line: string,
  { folder, tty }: { folder: string; tty?: string },
): Promise<ToolReceipt | undefined> {
  const { ask_id: askId, confirmed, confirm, holdUnordered } = context
  const judged = await judgeLine(deps, context, line, folder)
  if (judged.refused) return judged.refused
  const { verdict, reason, onlyReads, stops } = judged.verdict
  const shown = shownLine(line)
  const yesKey = memory.yesKey(askId, 'shell', line, folder, tty)
  // This stands after the judgement on purpose: a yes, whether from the plan or from memory, can't
  // open a line that was refused. The key includes the tab, so a yes for one tab doesn't count for
  // another.
  if (confirmed || memory.hasSaidYes(yesKey)) return undefined
  if (verdict === 'allow') {
    if (onlyReads) return undefined
    const home = homeOf(deps.home)
    const at = folder ? home.placeOf(expandHome(folder, deps.home)) : { path: '', shown: 'a terminal' }
    // The order matters: `holdUnordered` runs only when the place check returned nothing, so one
    // line never raises both. With an empty folder the place check passes at once. A file with a
    // source is reported as a move or copy, and for the others `isCovered` decides between create
    // and edit.
    return (
      (await placeGate(deps, memory, context, { folder, does: `Run ${shown}`, line })) ??
      holdUnordered?.({
        does: 'command',
        at,
        line,
        files: fileActs(line, judged.verdict.files ?? [], home),
        installs: judged.verdict.remediation?.kind === 'install',
      })
    )
  }
  // Without a way to ask, the planner is told to get the yes first; the line is not treated as
  // declined.
  if (!confirm)
    return refusal('needs_confirm', `${shown} ${reason}: it needs the user's yes first; nothing ran`)
  const place = folder ? ` in ${lastSegment(folder)}` : ''
  // When the line stops something, the question names that thing instead of showing the command.
  const question = stops ? `Stop ${stops}?` : `Run this${place}? ${shown} It ${reason}.`
  // A failed question counts as a no and ends as `declined`, which `ensureAgent` remembers for the
  // ask. Null means no answer yet, and the receipt then carries the question along.
  const answer = await confirm(question).catch(() => false)
  if (answer) {
    memory.noteYes(yesKey)
    return undefined
  }
  return answer === null
    ? refusal('needs_user', 'the user has not answered yet; nothing ran', { data: { question } })
    : refusal('declined', `the user said no to ${shown}; nothing ran`)
}
