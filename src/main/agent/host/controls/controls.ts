import { screenCaptureAllowed, setPrivacyGate } from '../../../storage/privacy-gate.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { entriesOf } from '../../loop/action-log/entries.ts'
import type { StandingApprovalsStore } from '../../loop/confirm/standing-approvals.ts'
import { receiptOf } from './receipt.ts'
import { readScope, type ScopeDeps } from './scope.ts'

interface LoopControlsDeps extends ScopeDeps {
  log: Pick<ActionLog, 'entries' | 'readShot'>
  committedEffects(askId: string): number
  standingApprovals: Pick<StandingApprovalsStore, 'grant' | 'listActive' | 'revoke'>
}

export type LoopControls = ReturnType<typeof createLoopControls>

/** What the island reads and sets beside running asks. */
export function createLoopControls(deps: LoopControlsDeps) {
  const { standingApprovals } = deps
  return {
    scope: () => readScope(deps),

    toggleScreenSight: () => ({
      screenSightPaused: !setPrivacyGate({ screenCapture: !screenCaptureAllowed() }).screenCapture,
    }),

    async receipt(askId: string) {
      const entries = await deps.log.entries(askId).catch(() => [])
      return receiptOf(entries, { committedEffects: deps.committedEffects(askId), isJarnApp: deps.isJarnApp })
    },

    /** The last picture that the ask's steps left, as a data URI. Private windows are blacked out in it. */
    async picture(askId: string): Promise<string | null> {
      const entries = await deps.log.entries(askId).catch(() => [])
      // A step that was stopped has only the pictures that were taken while it ran.
      const paths = entriesOf(entries, 'step').map(
        ({ shots, trace }) => shots?.after ?? trace?.frames?.at(-1)?.shot,
      )
      const path = paths.findLast(Boolean)
      const jpeg = path && (await deps.log.readShot(path))
      return jpeg ? `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}` : null
    },

    grantStanding: (proposal: unknown) => standingApprovals.grant(proposal),
    standingGrants: () => standingApprovals.listActive(),
    revokeStanding(id: string) {
      standingApprovals.revoke(id)
      return standingApprovals.listActive()
    },
  }
}
