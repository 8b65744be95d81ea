/*
 * Reads windows of other apps, changes their elements, and reports whether a change could be seen.
 * A request arrives as JSON on the input, and its kind picks the function that answers it. An
 * inspection keeps hold of its window and hands out a sequence number; a later mutation must give
 * that number with the same window and pid, or it is refused as stale. The receipt of a mutation
 * rests on readings from before and after its actions, not on what the actions themselves report.
 */
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type {
  ControlMutation,
  ControlRequest,
  ControlResults,
} from '../../../shared/desktop/helper/streams.ts'
import { chordOf } from '../../../shared/desktop/keys.ts'
import type { Back, BackgroundAction, BackgroundWindows, HeldWindow, WindowRows } from '../back.ts'
import { parseChord } from '../keys.ts'
import { type Command, MAYBE_ACTED, Refusal, requestOf, shows } from './command.ts'
import { hitOf } from './elements.ts'

/** How long an app may take to show a change. */
const CHANGE_MS = 300

/** How many windows keep their elements. */
const MAX_INSPECTIONS = 32

/** Stands for the rows that are new or gone. */
const OTHER_ROWS = 'other-rows'

/**
 * Ties each kind of request to its own reply, so a function that returns the reply of another kind
 * doesn't compile.
 */
type Requests = {
  [Kind in keyof ControlResults]: (
    request: Extract<ControlRequest, { kind: Kind }>,
    signal: AbortSignal,
  ) => Promise<ControlResults[Kind]>
}

/**
 * A held window, from its inspection until it is inspected again or newer ones push it out. The
 * hold must be released, so entries leave the map through `forget`.
 */
interface Inspection {
  /**
   * One counter serves all windows, so the number of one inspection never fits another.
   */
  sequence: number
  pid: number
  held: HeldWindow
  /** The latest reading of the window. */
  last: WindowRows
}

/**
 * Rows without a target all get the same id, and a map by id then keeps just the last of them.
 */
const idOf = ({ target }: HelperElement) => target?.id ?? ''

/**
 * An array as JSON gives one text to compare. A missing field becomes null in it, so undefined and
 * null count as the same state.
 */
const stateOf = ({ label, value, url, enabled, checked, selected, expanded }: HelperElement) =>
  JSON.stringify([label, value, url, enabled, checked, selected, expanded])

/** The ids of the rows that say something else than before. */
function changesBetween(before: WindowRows, after: WindowRows): Set<string> {
  const statesOf = ({ rows }: WindowRows) => new Map(rows.map((row) => [idOf(row), stateOf(row)]))
  const [old, now] = [statesOf(before), statesOf(after)]
  // Only ids that are in both readings count here. New and vanished ones are left to the
  // comparison below.
  const changed = [...now].filter(([id, state]) => old.has(id) && old.get(id) !== state).map(([id]) => id)
  // Apps also replace elements by others that say the same.
  const onlyIn = (one: typeof old, other: typeof old) =>
    [...one].flatMap(([id, state]) => (other.has(id) ? [] : state)).toSorted()
  // A row that is missing from a partial reading may still be in the window, so new and gone rows
  // are compared between whole readings only.
  const isWhole = !before.partial && !after.partial
  // The states are compared without their ids. If row 1 gives way to row 2 with the same state,
  // both lists are equal and nothing has changed.
  const hasOthers = isWhole && onlyIn(old, now).join() !== onlyIn(now, old).join()
  return new Set(hasOthers ? [...changed, OTHER_ROWS] : changed)
}

/**
 * Puts the actions in the order in which they are sent: a text first, then each combination, so a
 * text with two combinations gives three actions. All keys are parsed here, before anything is
 * sent, so an unsupported one leaves the window untouched.
 */
function actionsOf({ action, text = '', keys = [], menuPaths = {} }: ControlMutation): BackgroundAction[] {
  if (action !== 'keys') return [action === 'press' ? { kind: action } : { kind: action, text }]
  const pressed = keys.map((keys): BackgroundAction => {
    // A combination with a known menu path is sent as that menu item instead of as keys. The check
    // for an own property keeps inherited names from being taken for paths.
    const path = Object.hasOwn(menuPaths, keys) ? menuPaths[keys] : undefined
    if (path) return { kind: 'menu', path }
    const chord = parseChord(chordOf(keys))
    if (!chord) throw new Refusal('unsupported-key')
    return { kind: 'keys', chord }
  })
  return text ? [{ kind: 'insert-text', text }, ...pressed] : pressed
}

/** Returns the command that reads and changes windows behind the front one. It remembers what it has inspected. */
export function createControlCommand(
  windows: BackgroundWindows,
  { apps, menus, permissions }: Pick<Back, 'apps' | 'menus' | 'permissions'>,
): Command {
  let lastSequence = 0
  /** By the windows' ids, the oldest first. */
  const inspections = new Map<number, Inspection>()

  // Does nothing for a window that isn't held, so callers needn't check first.
  function forget(windowId: number): void {
    inspections.get(windowId)?.held.release()
    inspections.delete(windowId)
  }

  /**
   * Waits until the window shows the change. Apps report success for texts that they drop, and return what was written
   * without showing it. So the written element doesn't count, nor does what changes by itself.
   */
  async function showsChange(
    inspection: Inspection,
    before: WindowRows,
    written: string | undefined,
    signal: AbortSignal,
  ): Promise<boolean> {
    // What already differed between the last reading and the one before the actions changed
    // without this request. If a clock in row 7 did so, its next change proves nothing. New and
    // gone rows can be restless in the same way, as they share one id.
    const restless = changesBetween(inspection.last, before)
    inspection.last = before
    return shows(
      async () => {
        try {
          inspection.last = await inspection.held.readAgain()
        } catch (error) {
          // A window that is gone counts as a change, since the action may have closed it. After
          // any other failure the next look tries again.
          return (error as Error).message === 'window-not-found'
        }
        // Each look compares with the reading from before the actions, not with the previous look,
        // so an early change isn't lost.
        const changes = changesBetween(before, inspection.last)
        return [...changes].some((id) => id !== written && !restless.has(id))
      },
      CHANGE_MS,
      signal,
    )
  }

  const requests: Requests = {
    async 'window-inspect'({ pid, windowId }) {
      const started = performance.now()
      // The new hold comes before the old one is dropped, so a failed inspection leaves the
      // previous one and its sequence usable.
      const held = await windows.hold({ pid, id: windowId })
      forget(windowId)
      // A map keeps the order of insertion, so the oldest goes first. With 32 held, one is dropped
      // to make room, and the check in each round then spares the rest.
      for (const [oldest] of inspections) if (inspections.size >= MAX_INSPECTIONS) forget(oldest)
      const { rows, partial, visited } = held
      const sequence = ++lastSequence
      inspections.set(windowId, { sequence, pid, held, last: held })
      const ms = Math.round(performance.now() - started)
      return {
        sequence,
        partial,
        rows: rows.map((row, index) => ({ index, ...row })),
        // Each element takes one call.
        stats: { nodes: visited, axCalls: visited, ms },
      }
    },

    async mutate(request, signal) {
      const started = performance.now()
      const { pid, windowId, sequence, target } = request
      const inspection = inspections.get(windowId)
      // The number isn't used up by a mutation, so several may follow one inspection.
      if (inspection?.sequence !== sequence || inspection.pid !== pid) throw new Refusal('stale-sequence')
      const { held } = inspection
      // The baseline for the receipt, so it must be read before the first action.
      const before = await held.readAgain()
      const found = await held.find(target)
      if (found.secure) throw new Refusal('secure-field')
      if (!found.enabled) throw new Refusal('disabled')
      const actions = actionsOf(request)
      const writes = actions.some(({ kind }) => kind === 'set-value' || kind === 'insert-text')
      if (writes && !found.editable) throw new Refusal('not-settable')

      const frontBefore = await apps?.front()
      // Counts the actions that went through. If the second of three fails, this stays at 1, the
      // error isn't thrown, and the receipt says `sent-unconfirmed`.
      let sent = 0
      try {
        for (const action of actions) {
          await held.act(target, action)
          sent++
        }
      } catch (error) {
        // What was sent before it must not be sent again.
        if (sent === 0 && (error as Error).message !== MAYBE_ACTED) throw error
      }
      // Only a written element is left out of the proof. A pressed one may show the effect itself,
      // as a checkbox does.
      const written = writes ? found.id : undefined
      // The wait stands first in the condition, so it also runs after an incomplete send and
      // refreshes the latest reading for the next mutation.
      const changed = (await showsChange(inspection, before, written, signal)) && sent === actions.length
      const unproved =
        request.action === 'keys' || sent < actions.length ? 'sent-unconfirmed' : 'posted-unverified'
      return {
        receipt: {
          delivery: changed ? 'exact' : unproved,
          focusDisturbed: (await apps?.front())?.pid !== frontBefore?.pid,
          settleMs: Math.round(performance.now() - started),
          settledBy: changed ? 'change' : 'time',
          target: hitOf(found),
        },
      }
    },

    async 'menu-shortcut'({ pid, keys }) {
      if (!menus) return { items: [] }
      const { items, partial } = await menus.list(pid)
      return {
        items: keys.flatMap((combo): ControlResults['menu-shortcut']['items'] => {
          const item = items.find((each) => each.keys && chordOf(each.keys) === chordOf(combo))
          if (item) return [{ combo, path: item.path, keys: item.keys }]
          // A shortcut that is missing from a partial list may be in the part that wasn't read, so
          // it is marked as timed out. From a complete list it is simply left out.
          return partial ? [{ combo, path: [], timedOut: true }] : []
        }),
      }
    },

    async 'background-probe'({ pid, windowId }) {
      // Holds the window just to see whether that works, and releases it at once. A failure isn't
      // thrown, but its message becomes the answer.
      const window = await windows.hold({ pid, id: windowId }).then(
        (held) => {
          held.release()
          return 'ok'
        },
        ({ message }: Error) => message,
      )
      return { listen: permissions?.check().input === 'granted', ...windows.functions(), window }
    },

    // The mode that keeps running listens to the input itself.
    'control-watch': async () => ({ tap: false, syntheticFocus: windows.functions().records }),
  }

  return ({ input, signal }) => {
    const request = requestOf<ControlRequest>(input)
    // The kind comes from the caller, so inherited names such as `toString` must not be found as
    // functions.
    const run = Object.hasOwn(requests, request.kind) ? requests[request.kind] : undefined
    if (!run) throw new Refusal('invalid-request')
    return run(request as never, signal)
  }
}
