/*
 * Builds the small state for the progress battery from the ask, the ledger and what changed during
 * a turn. Texts are put on one line, counted, scrubbed and capped before the state is measured. If
 * it is still too large, labels go first and the ledger last, so this builder returns a smaller
 * state where others throw.
 */
import { scrubScreenText } from '../../../../shared/redaction/redact.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { capLinesUtf8, scrubAndCap } from '../byte-caps.ts'
import { ledgerSteps, ledgerStepText, textsOf, type VerdictInput } from '../input.ts'
import { verdictStateFits } from './budget.ts'

const PROGRESS_ASK_MAX_BYTES = 600
const PROGRESS_LEDGER_MAX_BYTES = 1000
const PROGRESS_LABEL_MAX_BYTES = 80
const PROGRESS_MAX_LABELS = 24
const PROGRESS_MAX_LEDGER_LINES = 16
const PROGRESS_MAX_STEPS = 12
const PROGRESS_MAX_ACTIONS = 16
const PROGRESS_ACTION_KIND = /^[a-z][a-z_]{0,23}$/
const PROGRESS_STEP_STATUS = /^(?:pending|running|done|verified|failed|blocked|skipped)$/

const tidied = (texts: string[]) => texts.map((text) => oneLine(text)).filter(Boolean)

/**
 * Duplicates go before the count is limited, so repeated labels do not use up the 24 places.
 */
const progressLabels = (list: unknown): string[] =>
  [...new Set(tidied(textsOf(list)))]
    .slice(0, PROGRESS_MAX_LABELS)
    .map((label) => scrubAndCap(label, PROGRESS_LABEL_MAX_BYTES))

function progressLedgerLines(input: VerdictInput): string[] {
  const summary = asObject(input.turn)?.ledgerSummary
  // A summary given as text takes precedence over the steps, even when it is empty.
  if (typeof summary === 'string') return tidied(summary.split('\n')).slice(0, PROGRESS_MAX_LEDGER_LINES)
  return ledgerSteps(input)
    .slice(0, PROGRESS_MAX_STEPS)
    .map((step) => {
      // A status outside the known list becomes "other", so free text cannot stand in its place.
      const status = textOr(step.status, '')
      return `${PROGRESS_STEP_STATUS.test(status) ? status : 'other'}: ${oneLine(ledgerStepText(step))}`
    })
}

/** Drops labels, and then the ledger, until the state fits. */
export function buildProgressState(input: VerdictInput): JsonObject {
  const turn = asObject(input.turn) ?? {}
  const actions = textsOf(turn.actions)
    .filter((kind) => PROGRESS_ACTION_KIND.test(kind))
    .slice(0, PROGRESS_MAX_ACTIONS)
  // The state below holds these same two arrays, so removing a label here also shrinks the state.
  const [appeared, disappeared] = [progressLabels(turn.appeared), progressLabels(turn.disappeared)]
  const state = {
    ask: scrubAndCap(textOr(input.ask, ''), PROGRESS_ASK_MAX_BYTES),
    ledgerSummary: capLinesUtf8(
      scrubScreenText(progressLedgerLines(input).join('\n')),
      PROGRESS_LEDGER_MAX_BYTES,
    ),
    turn: { actions, appeared, disappeared },
  }
  while (!verdictStateFits('progress', state)) {
    // Takes from the longer list, and from `appeared` on a tie: 3 and 2 labels become 2 and 2,
    // then 1 and 2. When the longer one is empty, both are, and the ledger is given up without
    // measuring again.
    const longer = appeared.length >= disappeared.length ? appeared : disappeared
    if (longer.pop() === undefined) return { ...state, ledgerSummary: '' }
  }
  return state
}
