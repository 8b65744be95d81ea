/*
 * Recognises text that stands for Control+C and, for a shell's tab, presses that key and waits for
 * the prompt to return. A tab that is already idle ends the call early with success. Otherwise a
 * program outside a server's folder needs the user's yes, while a server goes through
 * holdUnordered instead, and only then is the key pressed.
 */
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { lastSegment } from '../../names/path-key.ts'
import type { SessionToolDeps } from './deps.ts'
import { refusal } from './gates/refusal.ts'
import type { OpenSession } from './send.ts'

const END_WAIT_MS = 10_000
const END_POLL_MS = 500
/**
 * Anchored at both ends, so "ctrl+c" and "Control - C" match, but "echo ^c" stays an ordinary
 * line.
 */
const CONTROL_C = /^(?:\^c|(?:ctrl|control)\s?[+-]\s?c)$/i

/** Whether the text is the key that ends a program, and no line. */
export const isInterrupt = (text = ''): boolean => text === '\x03' || CONTROL_C.test(text.trim())

/** Ends what runs in a shell's tab, and waits until the shell takes a line again. */
export async function interruptShell(
  deps: SessionToolDeps,
  { signal, confirmed, confirm, holdUnordered }: ToolRunContext,
  { id, handle }: OpenSession,
): Promise<ToolReceipt> {
  const { tty, app, cwd = '' } = handle
  const more = { reused: true, data: { id } }
  const unreachable = refusal(
    'unreachable',
    `Jarn can't press a key in this tab of ${app}; nothing was stopped`,
    more,
  )
  if (!tty) return unreachable
  if (await deps.tabIdle(tty))
    return { ok: true, ...more, out: `nothing runs in ${id}; its shell waits for a line` }
  const program = (await deps.programIn(tty)) || 'the program'
  const place = lastSegment(cwd) || 'a terminal'
  const isServer = deps.serverIn(cwd) !== undefined
  if (!isServer && !confirmed) {
    const question = `Stop ${program} in ${place}? It still runs there.`
    // No confirm, or one still unanswered, gives null and becomes needs_user; a false, also from a
    // confirm that rejects, becomes declined.
    const answer = (await confirm?.(question).catch(() => false)) ?? null
    if (!answer)
      return answer === null
        ? refusal('needs_user', 'the user has not answered yet; nothing was stopped', {
            ...more,
            data: { id, question },
          })
        : refusal('declined', `the user said no; ${program} still runs`, more)
  }
  const unordered =
    isServer &&
    (await holdUnordered?.({ does: 'command', at: { path: cwd, shown: place }, line: `kill ${program}` }))
  if (unordered) return unordered
  if (signal.aborted) return { ok: false, error: 'cancelled' }
  if (!(await deps.interrupt(tty, app))) return unreachable
  // Counts only the sleeps: 10,000 / 500 gives up to 20 looks at the tab before still_running.
  for (let waited = 0; waited < END_WAIT_MS; waited += END_POLL_MS) {
    if (!(await deps.sleep(END_POLL_MS, signal))) return { ok: false, error: 'cancelled' }
    if (await deps.tabIdle(tty))
      return {
        ok: true,
        reused: true,
        out: `${program} has ended in ${id}; its shell waits for a line, so the next step can start it again there`,
        data: { id, task_state: 'read' },
      }
  }
  return refusal('still_running', `${program} still runs in ${id} after Control+C`, more)
}
