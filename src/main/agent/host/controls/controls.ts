import { screenCaptureAllowed, setPrivacyGate } from '../../../storage/privacy-gate.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { StandingApprovalsStore } from '../../loop/confirm/standing-approvals.ts'
import { receiptOf } from './receipt.ts'
import { readScope, type ScopeDeps } from './scope.ts'

interface LoopControlsDeps extends ScopeDeps {
  log: Pick<ActionLog, 'entries'>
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

    grantStanding: (proposal: unknown) => standingApprovals.grant(proposal),
    standingGrants: () => standingApprovals.listActive(),
    revokeStanding(id: string) {
      standingApprovals.revoke(id)
      return standingApprovals.listActive()
    },
  }
}
