/*
 * Types text into an open terminal session and returns what the session shows afterwards.
 * sendToSession first settles whether the text is an interrupt and whether the session is the one
 * the user means, then hands over to the shell or the agent branch. Both branches run their gates
 * before typing, and both read the screen beforehand, because readReply needs that earlier screen
 * to tell new output from old. The same screen goes into the session memory once the text is in.
 * Problems come back as refusals that say what did or didn't reach the session.
 */
import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { agentName, type StartableAgent } from '../../../coding/agent-programs.ts'
import { isOpenEnded } from '../../../coding/command-watch/command-kind.ts'
import { isAsking, questionOn } from '../../../coding/session-work/agent-screen.ts'
import { menuChoice, namesOption } from '../../../desktop/terminals/menu-answer.ts'
import { ttyHostOf } from '../../../desktop/terminals/tabs/tty-io.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { SessionHandle } from '../../names/handles.ts'
import { lastSegment } from '../../names/path-key.ts'
import { completedAsk } from '../../situation/completed-ask.ts'
import type { SessionToolDeps } from './deps.ts'
import { echoesAgent } from './echo.ts'
import { briefGate } from './gates/brief-gate.ts'
import { refusal } from './gates/refusal.ts'
import { shellGate } from './gates/shell-gate.ts'
import { interruptShell, isInterrupt } from './interrupt.ts'
import type { SessionMemory } from './memory.ts'
import { readReply, runningNote } from './replies.ts'
import { printed, screenOf } from './screen-text.ts'
import { otherProject } from './targets/other-project.ts'
import { sendTargetCheck } from './targets/send-target.ts'
import { sessionsTalkedAbout } from './targets/talked-about.ts'

const SHOWN_MAX = 300
const MENU_SHOWN = 1500

/** An open session that a step names. */
export interface OpenSession {
  id: string
  handle: SessionHandle
  row?: SessionRow
  /** All open sessions. */
  rows: readonly SessionRow[]
  /** Unset for a shell. */
  agent?: StartableAgent
}

/** Types into the session that the user means, and returns what it answers. */
export async function sendToSession(
  deps: SessionToolDeps,
  memory: SessionMemory,
  launchedAt: number,
  context: ToolRunContext,
  session: OpenSession,
): Promise<ToolReceipt> {
  const { step, situation } = context
  const { id, agent, rows } = session
  const text = step.text?.trim()
  if (!text) return refusal('no_text', 'send needs the text to type')
  // Only a shell gets the key press. For an agent the same text goes on through the checks below
  // as ordinary text.
  if (!agent && isInterrupt(text)) return interruptShell(deps, context, session)
  const named = trimmedText(step.input.named)
  const { said } = situation.ask
  const other = session.row && (await otherProject(deps, session.row, said, named))
  if (other)
    return refusal(
      'name_mismatch',
      `the user means the project in ${other}, and ${id} works elsewhere; start a session in that folder, or ask; nothing sent`,
      { reused: true, data: { id } },
    )
  // The words of the last completed ask are joined to the present ones, so a short follow-up can
  // still be matched to a session named before. With no earlier ask, join treats undefined as
  // empty and trim drops the leading space.
  const target = sendTargetCheck(id, named, rows, {
    said: [completedAsk(situation)?.said, said].join(' ').trim(),
    talkedAbout: sessionsTalkedAbout(situation.thread, launchedAt, rows, deps.home),
  })
  if (!target.ok) return refusal(target.error, target.out, { reused: true, data: { id } })
  return agent
    ? sendToAgent(deps, memory, context, session, agent, text)
    : sendToShell(deps, memory, context, session, text)
}

async function sendToShell(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  { id, handle }: OpenSession,
  line: string,
): Promise<ToolReceipt> {
  const { ask_id: askId, signal } = context
  const { tty, app, cwd } = handle
  const more = { reused: true, data: { id } }
  if (!tty) return pasteIntoShell(deps, memory, context, { id, handle }, line)
  const work = deps.work(askId)
  // The gate judges the line for this folder, and runInShell gets the same one, so that it can
  // answer "moved" when the shell has left it in the meantime.
  const folder = await work.folderOf({ tty, cwd })
  const refused = await shellGate(deps, memory, context, line, { folder, tty })
  // data is spread last on purpose: more also has a data field, which would otherwise replace what
  // the gate reported.
  if (refused) return { ...refused, ...more, data: { ...refused.data, id } }
  // Must be read before the line runs, or its output would count as old. A screen that can't be
  // read becomes an empty string here and doesn't stop the send.
  const before = (await screenOf(deps, handle)) ?? ''
  const startedAt = Date.now()
  const ran = await work.runInShell({ tty, app, cwd }, folder, line, signal)
  if (signal.aborted) return { ok: false, error: 'cancelled' }
  if (ran === 'moved')
    return refusal(
      'moved',
      `${id} no longer stands in ${folder || 'its folder'}, for which the line was checked; nothing was typed. Start the command in its folder instead`,
      more,
    )
  if (ran === 'busy')
    return refusal(
      'busy',
      `a program runs in ${id}, so nothing was typed there; start the command in a new tab`,
      more,
    )
  if (ran !== 'ok')
    return refusal('not_sent', `the tab of ${id} could not be reached; nothing was typed`, more)
  memory.noteSend(askId, id, before)
  const reply = await readReply(deps, context, { id, handle }, before, line)
  // readReply stops after about 20 seconds of polling, so its return doesn't prove that the
  // command ended; the tab decides. An idle tab gives an exit code, or null if none can be read. A
  // build that takes 90 seconds is still busy here, so it is noted as running and returned with
  // is_running.
  if (await deps.tabIdle(tty)) {
    const code = (await deps.tabExit?.(tty).catch(() => null)) ?? null
    return { ...reply, data: { ...reply.data, exit_code: code } }
  }
  work.noteRunning({ tty, app, command: line, project: lastSegment(folder), startedAt })
  const out = `"${line}" still runs in ${id}. ${runningNote(id, !isOpenEnded(line))} ${reply.out ?? ''}`
  return { ...reply, out, data: { ...reply.data, is_running: true } }
}

/** Runs a line in a tab of a terminal that can't be scripted. Only the tab in front can be read and typed into. */
async function pasteIntoShell(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  { id, handle }: Pick<OpenSession, 'id' | 'handle'>,
  line: string,
): Promise<ToolReceipt> {
  const { ask_id: askId, signal } = context
  const { app, cwd } = handle
  const more = { reused: true, data: { id } }
  const unreachable = refusal(
    'unreachable',
    `Jarn can't type into this tab of ${app}; start a shell session in ${cwd || 'the folder'} instead`,
    more,
  )
  // A paste would join the lines of a longer command.
  if (!cwd || /[\r\n]/.test(line)) return unreachable
  // Comes before focus, so a refused line doesn't bring the tab to the front.
  const refused = await shellGate(deps, memory, context, line, { folder: cwd })
  if (refused) return { ...refused, ...more, data: { ...refused.data, id } }
  if (signal.aborted) return { ok: false, error: 'cancelled' }
  // Has to come before both the read and the paste, since they reach only the tab in front.
  if (!(await deps.focus(handle)).ok) return unreachable

  const before = await screenOf(deps, handle)
  const pasted = await deps.pasteToTerminal({ app, cwd }, line, signal)
  if (pasted === 'missing') return unreachable
  if (pasted === 'busy')
    return refusal(
      'busy',
      `a program may be running in ${id}, so nothing was typed there; start the command in a new tab`,
      more,
    )
  if (pasted === 'unsent')
    return refusal('not_sent', `the line may stand at the prompt of ${id}, but was not run`, more)
  // The line has already run, but there is no earlier screen to compare with, so no reply is read.
  if (before === null)
    return { ok: true, ...more, out: `the line was run in ${id}, which is in front; look for its output` }
  memory.noteSend(askId, id, before)
  const reply = await readReply(deps, context, { id, handle }, before, line)
  return { ...reply, data: { ...reply.data, exit_code: null } }
}

async function sendToAgent(
  deps: SessionToolDeps,
  memory: SessionMemory,
  context: ToolRunContext,
  { id, handle, row }: OpenSession,
  agent: StartableAgent,
  given: string,
): Promise<ToolReceipt> {
  const { ask_id: askId, situation, signal, confirm } = context
  const { tty, app, cwd } = handle
  const who = agentName(agent)
  const more = { reused: true, data: { id } }
  const { said } = situation.ask
  const suspended = refusal(
    'not_in_foreground',
    `${who} is not in the foreground of ${id}: it was suspended or has ended, and the shell there would run the text. Nothing was typed. Tell the user; fg brings a suspended agent back`,
    more,
  )
  const asking = (text: string) =>
    refusal(
      'awaiting_choice',
      `${who} waits for an answer to the question below, and would take this text as one; nothing sent. When the user has chosen, send the option's number, else tell them the question.\n${printed(id, text, MENU_SHOWN)}`,
      more,
    )
  // What the agent last showed stays on the screen, also a question.
  if (tty && !(await deps.hasKeyboard(tty, agent))) return suspended
  // For a tab with a tty, an unreadable screen stops the send. Without a tty it becomes an empty
  // string, and the row's state tells whether a question is open.
  const shown = await screenOf(deps, handle)
  if (shown === null && tty)
    return refusal(
      'unreadable',
      `what ${id} shows can't be read now, and it may be a question; nothing sent`,
      more,
    )
  const screen = shown ?? ''

  const hasQuestion = tty ? isAsking(screen) : row?.state === 'awaiting_input'
  // Looked up only while a question is open, so a "2" sent to an agent that asks nothing stays
  // plain text. A question that the text doesn't answer ends in a refusal, not in a guess.
  const choice = hasQuestion ? menuChoice(screen, given) : undefined
  if (hasQuestion && !choice) return asking(screen)
  const place = `${row?.project ?? ''} ${lastSegment(cwd ?? '')}`
  // "No, and update the changelog" begins with the answer. A yes can have a condition after it.
  const [, refused = ''] = /^\s*(no(?:pe)?)\b[,.;!]/i.exec(said) ?? []
  // The option counts as the user's own only if their words lead to the same digit as the given
  // text or name that option. If the given text picks 1 and the user's words pick 2 without naming
  // 1, the user is asked first.
  const isOwnAnswer =
    !!choice &&
    ([said, refused].some((words) => menuChoice(screen, words, place)?.digit === choice.digit) ||
      namesOption(screen, said, choice.digit))
  // Two different doubts lead to the same question: a menu choice that the user didn't make, or,
  // with no menu, a text that echoesAgent flags.
  if (choice ? !isOwnAnswer : echoesAgent(given, said, screen)) {
    const question = choice
      ? `${who} asks: "${ellipsize(row?.asks || questionOn(screen), SHOWN_MAX)}" Answer "${ellipsize(choice.label, SHOWN_MAX)}"?`
      : `Send this to ${who}? "${ellipsize(given, SHOWN_MAX)}"`
    const answer = context.confirmed || (await confirm?.(question).catch(() => false))
    if (!answer)
      return answer === null
        ? refusal('needs_user', 'the user has not answered yet; nothing sent', {
            ...more,
            data: { id, question },
          })
        : refusal('declined', 'the user did not approve this answer; nothing sent', more)
  }

  // Claude Code runs a line that begins with "!" in a shell.
  const command = /^!\s*(\S.*)$/s.exec(given)?.[1]
  // The gate sees the command without its mark: "! ls -la" is checked as "ls -la". Text without
  // the mark skips this check.
  const forbidden = command && (await shellGate(deps, memory, context, command, { folder: cwd ?? '' }))
  if (forbidden) return { ...forbidden, ...more }
  // For a choice only the digit is typed, whatever the wording: a "yes" that picks option 1 is
  // sent as "1" and skips the brief gate.
  const brief = choice
    ? { text: choice.digit }
    : await briefGate(deps, memory, context, { agent, text: given, id, folder: cwd })
  if ('refused' in brief) return brief.refused
  if (signal.aborted) return { ok: false, error: 'cancelled' }

  // Delivers through the agent's session id instead of the tab. It neither notes a screen nor
  // waits for a reply; a failure becomes a refusal under the code that the caller passes.
  const handOver = async (sessionId: string, code: string): Promise<ToolReceipt> => {
    try {
      await deps.sendFollowUp(sessionId, brief.text)
    } catch (error) {
      return refusal(code, messageOf(error), more)
    }
    return { ok: true, ...more, out: `${who} has the text and takes it as its next turn` }
  }
  if (!tty || (deps.system === 'darwin' && !ttyHostOf(app)))
    return handle.sessionId
      ? handOver(handle.sessionId, 'not_sent')
      : refusal('unreachable', `Jarn can't type into this tab of ${app}; nothing sent`, more)
  // Confirming and the gates can take a while, so the states ruled out above may be back by now.
  // typeIntoAgent reports them again, and a new question is shown from a fresh read of the screen.
  const typed = await deps.typeIntoAgent({ tty, app }, agent, brief.text)
  if (typed === 'suspended') return suspended
  if (typed === 'asking') return asking((await screenOf(deps, handle)) ?? '')
  // A draft in the input line is left alone. Codex with a known session id can take the text by
  // the other route; in other cases the user has to clear the draft first.
  if (typed === 'writing')
    return agent === 'codex' && handle.sessionId
      ? handOver(handle.sessionId, 'user_writing')
      : refusal(
          'user_writing',
          `the user has begun to write in the input line of ${who} in ${id}, and a Return would send that too; nothing was typed. Tell them to send or delete it first`,
          more,
        )
  if (typed === 'missing')
    return refusal('not_sent', `the tab of ${id} could not be reached; nothing was typed`, more)
  if (typed === 'unsent')
    return refusal('not_sent', `the text stands in the input line of ${who} in ${id}, but was not sent`, more)
  // Reached only after the text went in; the refusals above return without noting a send.
  memory.noteSend(askId, id, screen)
  const reply = await readReply(deps, context, { id, handle, agent }, screen)
  // The agent records no prompt for a chosen option. New output shows that the menu took it.
  if (choice && reply.ok) return { ...reply, data: { ...reply.data, task_state: 'read' } }
  return brief.note ? { ...reply, out: `${brief.note}. ${reply.out ?? ''}` } : reply
}
