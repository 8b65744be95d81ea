/*
 * Lists the machines on which background tasks may look around, with one row for each, and lets
 * the user withdraw that.
 */
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { SettingsRow } from '../../rows/row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'

/** The user's other machines at which background tasks may look. */
export function MachineRows() {
  const { getBackgroundHostGrants, forgetBackgroundHostGrant } = window.jarnIsland
  const { value: grants, set } = useFetched(getBackgroundHostGrants, [])
  // Forgetting returns no list that is used here, so the grants are read again afterwards. The row
  // goes away only then.
  async function forget(host: string): Promise<void> {
    await forgetBackgroundHostGrant(host)
    set(await getBackgroundHostGrants())
  }
  // Without grants this is an empty array, and nothing is rendered.
  return grants.map(({ host }) => (
    <SettingsRow
      key={host}
      icon="monitor"
      tint="green"
      title={`Looks around on ${host}`}
      about="Background tasks may read there over ssh. They ask before they change anything."
      control={
        <Button small aria-label={`Ask again before looking around on ${host}`} onClick={() => forget(host)}>
          Ask again
        </Button>
      }
    />
  ))
}
