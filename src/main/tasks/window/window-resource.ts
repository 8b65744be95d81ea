/*
 * Gives a background task one tool, `window`, with which it reads and changes a single window of
 * another application. The outer function takes the desktop services once; the function it returns
 * builds a resource for each task, whose closure variables are that task's own state. A look finds
 * the window on first use, starts following the user's input and keeps the numbered rows. A change
 * is then accepted only against that kept look, and only while no input has been reported since.
 * Refusals are thrown as errors whose text tells the worker how to go on, and suspending or
 * closing ends the following and forgets the look.
 */
import { windowHandoffMissLine } from '../../../shared/speech/tasks/hand-off.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { type JsonObject, textOr } from '../../../shared/util/json.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { HANDOFF_ANSWER_SHAPE, NO_LOOKALIKE_RULE } from '../../browsers/hand-off/worker-lines.ts'
import type { HandoffWindow } from '../../desktop/menus/handoff-window.ts'
import type { Menus } from '../../desktop/menus/install.ts'
import { CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import type { RuntimeResource } from '../contract/runtime-resource.ts'
import type { ToolCall, WorkerTool } from '../contract/worker-tool.ts'
import { isPlainKey } from './plain-keys.ts'
import type { FollowUserInput } from './user-input.ts'
import { isReadWhole, type WindowRow, windowText } from './window-text.ts'

/**
 * Maps the worker's action names to those that `menus.mutate` takes. `look` is not among them
 * because `run` handles it before it consults this table.
 */
const ACTIONS = { insert_text: 'insert-text', set_value: 'set-value', press_keys: 'keys' } as const

const IN_USE =
  'Nothing was done there. Do what else there is to do and try again then. When only this is left, ask_user to tell you once you may go on in it.'
/**
 * Covers three cases in `change`: no look yet, the number of another look, and an index that the
 * look did not list. The helper's own `stale-sequence` refusal gets the same words.
 */
const LOOK_FIRST = 'Nothing was changed: look at the window, and name the number of that look.'
const TOUCHED =
  'Nothing was changed: the user has been in the window since your look. Look again, and leave what they have changed as it is.'
const NOT_READ =
  'Nothing was changed: you could not read all that the field holds, and set_value would replace it. Use insert_text.'
/**
 * The fallback for a delivery that is not `exact` and whose receipt carries no note. Repeating
 * such a change could enter the text twice.
 */
const UNCONFIRMED =
  'The application took it, but the window shows nothing new. Look whether it is there before anything else, and do not simply repeat it.'

/** Why a look or a change was refused, in words that tell the worker what to do. */
const REFUSALS: Readonly<Record<string, string>> = {
  disabled: 'Work in the windows of the user is turned off.',
  'accessibility-denied': 'Jarn may not use other applications: Accessibility is off for it.',
  'window-not-found': 'The window was closed. Leave the others of the application alone.',
  'stale-sequence': LOOK_FIRST,
  'target-gone': 'That control is gone. Look again.',
  'target-disabled': 'That control is disabled.',
  'secure-field': 'That is a password field, which only the user fills in.',
  'not-settable': 'That control takes no text.',
  'unsupported-key': 'The window takes no such key while another one is in front.',
  'combo-blocked': 'Jarn never presses these keys.',
  'needs-user': 'Only the user may do that.',
  'not-delivered': 'The application did not take it.',
}

interface WindowResourceDeps {
  menus: Pick<Menus, 'resolveHandoffWindow' | 'frontWindowPid' | 'inspect' | 'mutate'>
  followUserInput: FollowUserInput
}

type TaskWindow = NonNullable<BackgroundTask['window']>

/**
 * The return type `never` lets callers write `return refused(...)` where a string is promised, and
 * leaves only the successful form of the result after that line. A code without an entry is still
 * named in the message.
 */
function refused(refusal: string): never {
  throw new Error(REFUSALS[refusal] ?? `The window could not be used (${refusal}).`)
}

/** Asks the user before keys that may do more than move, select, undo or save. */
function holdKeys(keys: readonly string[], app: string, { approvals }: ToolCall): void {
  // One key that is not plain holds the whole list, so no part of a sequence is pressed before the
  // user has agreed.
  if (keys.every(isPlainKey)) return
  // Keys `a` and `b` in Notes become `press "a", "b" in Notes`. The approval key is made from this
  // text, so other keys or another application give another text to approve.
  const command = `press "${keys.join('", "')}" in ${app}`
  const key = commandKey('window', [command])
  const reason = 'may send or delete something'
  // The executor turns this error into a question to the user. Once the key is approved, the same
  // call passes here when the worker makes it again.
  if (!approvals.allows(key))
    throw new CommandPolicyHold({ verdict: 'ask', reason, command, isAct: true }, key)
}

/** Returns the function that lets a task work in the window that was handed to it. */
export function createWindowResource({ menus, followUserInput }: WindowResourceDeps) {
  return ({ app, observed }: TaskWindow): RuntimeResource => {
    // Kept from the first successful search on. `leave` does not clear it, so a look after a
    // suspend goes to the same window instead of searching again.
    let window: HandoffWindow | undefined
    let endFollowing: (() => void) | undefined
    let latest: { sequence: number; rows: readonly WindowRow[] } | undefined
    /** The user has done something in the application since the latest look. */
    let isTouched = false

    /** Throws while the user is in the application. */
    async function windowNow(): Promise<HandoffWindow> {
      // Once the window is known, only the process in front is compared: the user being in another
      // window of the same application blocks the task as well. Before that, the search itself
      // reports `user-in-app`.
      if (window) {
        if ((await menus.frontWindowPid()) === window.pid)
          throw new Error(`The user is in ${app} right now. ${IN_USE}`)
        return window
      }
      const found = await menus.resolveHandoffWindow(app, observed)
      if (found.ok) {
        window = found.window
        return window
      }
      const { reason } = found
      throw new Error(
        reason === 'user-in-app'
          ? `The user is in ${app} right now. ${IN_USE}`
          : `The window can't be used. Jarn would tell the user: "${windowHandoffMissLine(app, reason)}"`,
      )
    }

    async function look(): Promise<string> {
      const target = await windowNow()
      // Following starts with the first look and goes on through later ones, so there is one
      // follower at a time. If it could not start, the variable stays empty and the next look
      // tries again.
      endFollowing ??= await followUserInput(target.pid, () => {
        isTouched = true
      })
      if (!endFollowing) throw new Error(windowHandoffMissLine(app, 'input-monitoring-off'))
      // Reset before the window is read, not after: input that arrives during the reading sets the
      // flag again, and the next change is refused. A reset afterwards would lose that input.
      isTouched = false
      const seen = await menus.inspect(target)
      if (!seen.ok) return refused(seen.refusal)
      latest = seen
      const { sequence, partial, rows } = seen
      return `Look ${sequence} at ${app}${partial ? ', of which only a part could be read' : ''}:\n${windowText(rows)}`
    }

    async function change(
      action: (typeof ACTIONS)[keyof typeof ACTIONS],
      input: JsonObject,
      call: ToolCall,
    ): Promise<string> {
      const target = await windowNow()
      if (isTouched) throw new Error(TOUCHED)
      // The comparison is strict, so an index given as the string "3" finds no row 3.
      const row = latest?.rows.find(({ index }) => index === input.index)
      if (!latest || latest.sequence !== input.look || !row) throw new Error(LOOK_FIRST)
      // Only `set_value` replaces what is there, so only it needs the whole old text. A value of
      // 20,000 characters counts as not read whole, because `isReadWhole` asks for fewer.
      if (action === 'set-value' && !isReadWhole(row)) throw new Error(NOT_READ)
      const keys = Array.isArray(input.keys) ? input.keys.map(String) : []
      if (action === 'keys') holdKeys(keys, app, call)
      // The last stop before the window changes. Unlike a look, a change is not raced against the
      // signal, so once it has been sent its outcome is awaited.
      call.signal.throwIfAborted()
      const { pid, windowId } = target
      // The number of the look goes along, so that the receiving side can refuse it as stale too.
      const where = { pid, windowId, sequence: latest.sequence, target: row.index }
      const what = action === 'keys' ? { keys } : { text: textOr(input.text, '') }
      const changed = await menus.mutate({ ...where, action, ...what })
      if (!changed.ok) return refused(changed.refusal)
      const { delivery, note } = changed.receipt
      return delivery === 'exact' ? 'Done: the window shows the change.' : (note ?? UNCONFIRMED)
    }

    const tool: WorkerTool = {
      isReadOnly: ({ action }) => action === 'look',
      async run(input, call) {
        const { action } = input
        if (action === 'look') return untilAborted(look(), call.signal)
        // `hasOwn` keeps inherited names such as `toString` from passing as actions.
        if (typeof action !== 'string' || !Object.hasOwn(ACTIONS, action))
          throw new Error(`The actions are look, ${Object.keys(ACTIONS).join(', ')}.`)
        return change(ACTIONS[action as keyof typeof ACTIONS], input, call)
      },
    }

    // May run more than once: the second time there is nothing left to end. Without `latest`,
    // every change is refused until a new look, which also starts the following again.
    function leave(): void {
      endFollowing?.()
      endFollowing = undefined
      latest = undefined
    }

    return {
      tools: { window: tool },
      list: () => [],
      control: async () => {
        throw new Error('Unsupported control.')
      },
      openingNote: async () =>
        ` HANDED OFF FROM THE FOREGROUND: this goal was being done on the user's screen in ${app}, and the user went back to working in another application, so you finish it in the background. This is no code task: the project folder is an empty scratch folder. Your tool \`window\` reads and changes that window of theirs where it stands. Look at it first, because a part may be done already. Work only there, open nothing else of theirs, and leave what the goal does not ask for as it is. ${NO_LOOKALIKE_RULE} ${HANDOFF_ANSWER_SHAPE}`,
      suspend: async () => leave(),
      close: async () => leave(),
      closeNow: leave,
    }
  }
}
