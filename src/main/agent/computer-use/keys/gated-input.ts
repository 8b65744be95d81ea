/** Puts an input to the safety gate, shows the gate's question, and checks after a yes that nothing has moved. */
import { presentFields } from '../../../../shared/util/present.ts'
import type { LoopGateInput } from '../../../safety/gate/act-request.ts'
import { changeSince } from '../../../safety/gate/rules/change-since.ts'
import type { GateDecision } from '../../../safety/gate/rules/request.ts'
import type { Halt, KeysWindow } from './deps.ts'
import { describeFocused, type FocusedField, fieldId, isSameField, isSameText, POLL_MS } from './read-back.ts'
import type { KeysRun } from './run.ts'

const REFRONT_TRIES = 10
const REFOCUS_TRIES = 10

export interface GatedInput {
  /** Names the input in the reasons for a stop. */
  what: string
  act: LoopGateInput
  /** The field that has the focus. */
  field: FocusedField | null
  /** The input sends what the field holds. */
  sendsField?: boolean
}

const moved = (why: string): Halt => ({
  reason: 'focus_moved',
  observed: `after the yes ${why}; nothing was pressed`,
})

async function pinnedWindow({ deps: { desktop }, pin }: KeysRun): Promise<KeysWindow | null> {
  const first = await desktop.frontWindowId()
  const second = first && (await desktop.pinInFront(pin)) ? await desktop.frontWindowId() : null
  return second?.id === first?.id && second?.pid === first?.pid ? second : null
}

/** The app in front gets the keyboard back only some time after Jarn's question has closed. */
async function focusedAgain({ deps, options }: KeysRun, field: FocusedField | null) {
  for (let tries = 1; ; tries++) {
    const now = await deps.desktop.focused()
    const isBack = !field || field.none || (now && fieldId(now) === fieldId(field))
    if (isBack || tries === REFOCUS_TRIES || options.signal.aborted) return now
    await deps.sleep(POLL_MS, options.signal)
  }
}

/** Why the input would no longer reach what the user was asked about. */
async function movedSince(
  run: KeysRun,
  field: FocusedField | null,
  window: KeysWindow | null,
): Promise<Halt | undefined> {
  const { deps, options, pin } = run
  const { desktop } = deps
  const isThere = async () =>
    (await desktop.pinInFront(pin)) && (!window || (await desktop.frontWindowId())?.id === window.id)
  let there = await isThere()
  if (!there && window) {
    await desktop.refront(window).catch(() => {})
    for (let tries = 0; !there && tries < REFRONT_TRIES && !options.signal.aborted; tries++) {
      if (tries > 0) await deps.sleep(POLL_MS, options.signal)
      there = await isThere()
    }
  }
  if (!there) return moved(`${pin.name} was no longer in front and could not be brought back`)
  const now = await focusedAgain(run, field)
  if (!field || field.none) return undefined
  if (!now) return moved(`the focus could not be read, so it is not known to be in ${describeFocused(field)}`)
  if (fieldId(now) !== fieldId(field))
    return moved(`focus was in ${describeFocused(now)}, not ${describeFocused(field)}`)
  return isSameText(now.value, field.value)
    ? undefined
    : moved(`the text in ${describeFocused(field)} had changed`)
}

function refusalOf({ options }: KeysRun, what: string, { why, message }: GateDecision): Halt {
  if (why !== 'wrong_destination')
    return { reason: 'gate_denied', observed: `${what} refused by the gate (${why})` }
  const open = message?.recipient ? `"${message.recipient}" is open` : 'something else is open'
  const wanted = options.recipient ? `, not "${options.recipient}"` : ''
  const observed = `${what} not pressed: ${open}${wanted}. Delete only what you wrote there, open the right one and write it again`
  return { reason: 'wrong_recipient', observed }
}

/** Undefined lets the input go. It must be sent next, because the gate may have recorded it as done. */
export async function passGate(
  run: KeysRun,
  { what, act: given, field, sendsField = false }: GatedInput,
): Promise<Halt | undefined> {
  const { deps, options, pin } = run
  const { desktop, gate } = deps
  async function isTargetUnchanged(): Promise<boolean> {
    const [isInFront, now] = await Promise.all([desktop.pinInFront(pin), desktop.focused()])
    return isInFront && (!field || (!!now && isSameField(now, field)))
  }
  const act = { ...given, site: 'keys', isTargetUnchanged }
  const verdict = await gate.judge(act)
  if (!verdict || verdict.decision === 'allow') return undefined
  if (verdict.decision === 'deny') return refusalOf(run, what, verdict)
  const held = (why: string, draft?: string): Halt => ({
    reason: 'held',
    observed: `${what} held: ${why}`,
    ...presentFields({ draft }),
  })
  const draft = sendsField ? field?.value : undefined
  if (!options.confirm || !verdict.question || (sendsField && draft === undefined))
    return held('it could not be shown to the user')

  const window = await pinnedWindow(run)
  const yes = await options.confirm(verdict.question)
  if (draft) deps.refusedDrafts.noteAnswer(pin.name, draft, yes)
  if (!yes) return held('the user did not say yes', draft)
  let halt = await movedSince(run, field, window)
  const change = halt
    ? undefined
    : changeSince(verdict, await gate.judge({ ...act, preview: true, asked: true }))
  if (change) halt = moved(change)
  if (!halt) gate.passed()
  // The gate may have seen no commit in this input, and the yes must not cover the next one.
  gate.dropToken()
  return halt
}
