/*
 * Shows one row for each standing grant, with a button that revokes it. The answer of
 * revokeStanding replaces the whole list through set, so the rows follow that answer without a
 * second fetch.
 */
import { standingActionWords } from '../../../../../shared/loop/standing-grant.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { SettingsRow } from '../../rows/row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'

/** What Jarn may do without a question, because the user allowed it after an ask. */
export function StandingRows() {
  const { standingGrants, revokeStanding } = window.jarn.loop
  // Starts as an empty list, which renders no row at all.
  const { value: grants, set } = useFetched(standingGrants, [])
  return grants.map((grant) => (
    <SettingsRow
      key={grant.id}
      icon="bell"
      tint="green"
      title="Allowed without asking"
      about={`Jarn ${standingActionWords(grant)}.`}
      control={
        <Button
          small
          aria-label={`Ask again before Jarn ${standingActionWords(grant)}`}
          onClick={async () => set(await revokeStanding(grant.id))}
        >
          Ask again
        </Button>
      }
    />
  ))
}
