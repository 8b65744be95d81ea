/*
 * Fetches the receipt of one ask and lists its steps under a summary line. From the same receipt
 * it derives a possible standing approval, and only if there is one does it add the offer, which
 * sends that proposal to the main program when the user accepts.
 */
import { useState } from 'react'
import type { AskReceipt } from '../../../../shared/loop/controls.ts'
import { standingActionWords } from '../../../../shared/loop/standing-grant.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { useFetched } from '../../pages/rows/use-fetched.ts'
import styles from './receipt.module.css'
import { type StandingProposal, standingGrantForReceipt } from './standing-proposal.ts'
import { receiptSummaryLabel, stepLines } from './summary.ts'

/** Such steps run without a question, and Jarn reports them. */
const PROPOSED_RUNG = 3

/** Offers to run the kind of action that the user has just confirmed without asking next time. */
function StandingOffer({ proposal }: { proposal: StandingProposal }) {
  // Empty until the first attempt ends; until then the status line falls back to saying that Jarn
  // asks.
  const [note, setNote] = useState('')
  const [isGranted, setIsGranted] = useState(false)
  const action = standingActionWords(proposal)

  async function grant(): Promise<void> {
    try {
      // Both updates below wait for this call. If it rejects, `isGranted` stays false, so the
      // button remains beside the error message and the user can try again.
      await window.jarn.loop.grantStanding(proposal)
      setIsGranted(true)
      setNote(`Jarn no longer asks before it ${action}.`)
    } catch (error) {
      setNote(error instanceof Error ? error.message : String(error))
    }
  }
  return (
    <div className={styles.offer}>
      <p className={text.note} role="status">
        {note || `Jarn asks before it ${action}.`}
      </p>
      {!isGranted && (
        <Button small onClick={grant}>
          Don’t ask again
        </Button>
      )}
    </div>
  )
}

/** What one ask did, step by step, and what was checked of it. */
export function ReceiptView({ askId }: { askId: string }) {
  const { value: receipt, isLoading } = useFetched<AskReceipt | null>(
    () => window.jarn.loop.receipt(askId),
    null,
  )
  // Null stands both for a receipt still on its way and for one that does not exist; `isLoading`
  // tells them apart, so the notice does not flash up while loading.
  if (!receipt)
    return isLoading ? null : <p className={text.note}>Nothing is recorded of this ask any more.</p>
  // The rung goes into the proposal as its `maxRung`; it plays no part in choosing the step.
  const proposal = standingGrantForReceipt(receipt, PROPOSED_RUNG)
  return (
    <div className={styles.receipt}>
      <p className={styles.summary}>{receiptSummaryLabel(receipt)}</p>
      {receipt.steps.length > 0 && (
        <ol>
          {receipt.steps.map((step) => {
            // `checks` is empty for a step without checks, and becomes undefined below so that no
            // empty tooltip is set.
            const { action, state, checks } = stepLines(step)
            return (
              <li key={step.id} data-state={step.state}>
                <span title={action}>{action}</span>
                <small title={checks || undefined}>{state}</small>
              </li>
            )
          })}
        </ol>
      )}
      {proposal && <StandingOffer proposal={proposal} />}
    </div>
  )
}
