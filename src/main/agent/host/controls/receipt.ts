/*
 * Turns the log entries of one ask into the receipt that the user sees. Each kept step becomes a
 * row, joined with the last plan of its turn that was not escalated and with the gate entries that
 * judged it. From these the row gets a readable target and, under stricter rules, the destination
 * that a standing approval can be compared with. The totals then come from the rows, the folded
 * record of the ask and the effect count that the caller supplies.
 */
import type { AskReceipt, ReceiptStep } from '../../../../shared/loop/controls.ts'
import { isHandleId } from '../../../../shared/loop/plan/ids.ts'
import { HARD_FLOOR_RULES } from '../../../../shared/loop/standing-grant.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { inspectWriteArgsForStanding } from '../../../safety/gate/services/standing-approval.ts'
import { type ActionLogEntry, type EntryOf, entriesOf, keptSteps } from '../../loop/action-log/entries.ts'
import { isShotPath } from '../../loop/action-log/shot-names.ts'
import { foldRecord } from '../../loop/history/ask-record.ts'
import { maskedText } from './scope.ts'

/**
 * Only a step with one of these effects can make a receipt eligible for a standing approval.
 */
const STANDING_EFFECTS = ['change', 'send', 'publish']

/**
 * Brings a logged path into relative form before the check, so `\ask\1.jpg` and `/ask/1.jpg` both
 * become `ask/1.jpg`. A path such as `../ask/2.jpg` is refused, and the row then has no picture.
 */
function cleanShot(path = ''): string | undefined {
  const relative = path.replaceAll('\\', '/').replace(/^\/+/, '')
  return isShotPath(relative) ? relative : undefined
}

/** A handle means nothing outside its ask, so it cannot name a destination. */
function firstDestination(...candidates: unknown[]): string | undefined {
  // The order of the candidates is their priority. For `w2` and `Ada`, the handle is skipped and
  // the result is `Ada`.
  const name = candidates
    .map((text) => trimmedText(text))
    .find((text) => text && !isHandleId(text.toLowerCase()))
  return name && maskedText(name, 120)
}

/** Where a service's write went. A later one is compared with this, and not with the words of the plan. */
function sentTo({ input }: EntryOf<'step'>): string | undefined {
  // The arguments may sit under `args` or directly in the input, so `{ args: { to } }` and `{
  // channel, text }` are both inspected as flat objects.
  const { args, ...rest } = asObject(input) ?? {}
  const { destinations } = inspectWriteArgsForStanding((asObject(args) ?? rest) as JsonObject)
  // With two or more destinations none is named, since one name would not cover the whole write.
  return destinations.length === 1 ? firstDestination(destinations[0]) : undefined
}

/**
 * The order of these checks is the rule: each return outranks the ones below it. Undefined means
 * that the receipt names no destination.
 */
function destinationOf(
  step: EntryOf<'step'>,
  plan: EntryOf<'plan'> | undefined,
  conversation?: string,
): string | undefined {
  const { kind, id, display, from } = asObject(plan?.plan?.interpretation?.destination) ?? {}
  // This comes before the conversation check, so even a conversation seen by the gate does not
  // name a destination that was read from somewhere.
  if (from === 'read') return undefined
  // A service's write depends on its arguments alone. When they name nothing, the plan is not
  // tried.
  if (step.result.tool === 'service' && step.effect !== 'read') return sentTo(step)
  if (conversation) return conversation
  const usesScreen = step.result.tool === 'computer'
  const isNamed = trimmedText(id) || trimmedText(display)
  // An app is no recipient.
  if (usesScreen && step.effect !== 'change' && (kind === 'app' || !isNamed)) return undefined
  // If both the id and the display name are handles, the result is undefined, and the step's
  // target is not used instead.
  if (isNamed) return firstDestination(id, display)
  // Only a `change` without a named destination gets this far on the screen. Its own target comes
  // first, then the app that was in front.
  if (usesScreen) return firstDestination(step.target, plan?.front?.app)
  // The one read that names its target here is a service's. Its writes have returned above.
  return step.result.tool === 'service' || step.effect !== 'read' ? firstDestination(step.target) : undefined
}

function receiptStep(step: EntryOf<'step'>, entries: readonly ActionLogEntry[]): ReceiptStep {
  const { id, tool, state, checks } = step.result
  // A turn can have several plans. The last one that was not escalated describes its steps.
  const plan = entriesOf(entries, 'plan').findLast(({ turn, escalated }) => turn === step.turn && !escalated)
  const gates = entriesOf(entries, 'gate').flatMap(({ step: judged, gate }) => (judged === id ? gate : []))
  const gate = gates.at(-1)
  // Conversation and app are taken from the same gate entry, so they belong together. Without any
  // conversation, the newest gate supplies the app.
  const { conversation, app = '' } = gates.findLast((each) => each.conversation) ?? gate ?? {}
  // A check whose `pass` is neither true nor false counts as unread: of 5 checks with 3 passed and
  // 1 failed, 1 is unread.
  const checksPassed = checks.filter(({ pass }) => pass === true).length
  const checksFailed = checks.filter(({ pass }) => pass === false).length
  return {
    id,
    tool,
    effect: step.effect,
    state,
    checksPassed,
    checksFailed,
    checksUnread: checks.length - checksPassed - checksFailed,
    ...presentFields({
      target: conversation
        ? `${conversation} in ${app}`
        : (firstDestination(step.target, app) ?? maskedText(step.target ?? '', 120)),
      destinationId: destinationOf(step, plan, conversation),
      destinationApp: conversation && app,
      beforeShot: cleanShot(step.shots?.before),
      afterShot: cleanShot(step.shots?.after),
      gateRules: gate && [...gate.rules],
      gateWhy: gate?.why,
    }),
  }
}

interface ReceiptFacts {
  /** The number of the ask's rows in the effect ledger. */
  committedEffects: number
  isJarnApp(name: string, bundle: string): boolean
}

/** Returns null when the entries hold no ask. */
export function receiptOf(entries: readonly ActionLogEntry[], facts: ReceiptFacts): AskReceipt | null {
  const record = foldRecord(entries)
  if (!record) return null
  const steps = keptSteps(entries).map((step) => receiptStep(step, entries))
  // A turn with no front app, or with one of Jarn's own windows in front, adds nothing. Repeats
  // are removed when the receipt is built.
  const apps = record.turns.flatMap(({ front }) =>
    front?.app && !facts.isJarnApp(front.app, front.bundle ?? '') ? front.app : [],
  )
  // A step counts as a change only if it ended as verified or unverified. Steps in other states
  // are left out.
  const changes = steps.filter(
    ({ effect, state }) => effect !== 'read' && ['verified', 'unverified'].includes(state),
  )
  // The ledger's count wins unless it is 0: with 2 rows in the ledger and 3 changes the receipt
  // says 2, with 0 rows and 1 change it says 1. One qualifying step is enough to make the whole
  // receipt eligible.
  return {
    askId: record.ask_id,
    said: maskedText(record.said, 300),
    status: record.outcome.status,
    doneBasis: record.outcome.done_basis,
    ms: record.outcome.ms,
    steps,
    apps: [...new Set(apps)],
    effectsCount: facts.committedEffects || changes.length,
    confirmedCount: entriesOf(entries, 'gate').filter(({ gate }) => gate.new === 'confirm').length,
    standingEligible: steps.some(
      ({ effect, gateRules = [] }) =>
        STANDING_EFFECTS.includes(effect) && !gateRules.some((rule) => HARD_FLOOR_RULES.includes(rule)),
    ),
  }
}
