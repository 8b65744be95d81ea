import { useEffect, useState } from 'react'
import type { OperationOutcome, OperationsSnapshot } from '../../../shared/daily/operations.ts'

/** Newest first. An outcome that is only to be listed does not wait for the character page to file it. */
const awayOutcomes = ({ outcomes }: OperationsSnapshot) =>
  outcomes.filter(({ state, voice }) => state === 'away' || voice === 'list').reverse()

/** What a shown outcome may still change in. */
const keyOf = (outcomes: OperationOutcome[]) =>
  JSON.stringify(outcomes.map(({ id, why, actionTag, askId }) => [id, why, actionTag, askId]))

/** Returns the outcomes that the user missed. */
export function useAwayOutcomes(): OperationOutcome[] {
  const [outcomes, setOutcomes] = useState<OperationOutcome[]>([])

  useEffect(() => {
    const { getOperations, onOperationsUpdate } = window.jarnIsland
    let awaitingFirst = true
    function take(snapshot: OperationsSnapshot): void {
      awaitingFirst = false
      const next = awayOutcomes(snapshot)
      setOutcomes((shown) => (keyOf(shown) === keyOf(next) ? shown : next))
    }
    const unsubscribe = onOperationsUpdate(take)
    getOperations().then(
      (snapshot) => awaitingFirst && take(snapshot),
      () => {},
    )
    return () => {
      awaitingFirst = false
      unsubscribe()
    }
  }, [])

  return outcomes
}
