import {
  consentCovers,
  type DangerConsent,
  type HeldAct,
  isSameMessage,
} from '../../../desktop/guards/danger-consent.ts'

/** Long enough to observe again and repeat the act. */
const CONSENT_MS = 30_000

export type ActWindow = Pick<HeldAct, 'pid' | 'windowId' | 'draft'>
export type DangerConsents = ReturnType<typeof createDangerConsents>

/** The user's yes to one held act. It serves one act, on a control of that label in that window. */
export function createDangerConsents(now: () => number = Date.now) {
  let lastHeld: HeldAct | undefined
  let pending: DangerConsent | undefined

  return {
    noteHeld(act: HeldAct): void {
      lastHeld = act
    },

    /** Records a yes to the act that was held last. Returns false when the label is not that act's. */
    dangerConsent(label: string, { allowMoney = false } = {}): boolean {
      const consent = lastHeld && { ...lastHeld, label, allowMoney, until: now() + CONSENT_MS }
      pending = consentCovers(consent, lastHeld, now()) ? consent : undefined
      lastHeld = undefined
      return pending !== undefined
    },

    /** Spends the consent if it covers the act. */
    takeDangerConsent(act: HeldAct): boolean {
      if (!consentCovers(pending, act, now())) return false
      pending = undefined
      console.log(
        `[jarn-desktop] danger gate: "${act.label.toLowerCase().slice(0, 60)}" passes on the user's confirmation (one click)`,
      )
      return true
    },

    isPending: () => pending !== undefined,

    /** Withdraws the consent to a message that has changed since. Returns whether it did. */
    withdrawIfChanged(window: ActWindow): boolean {
      if (!pending || isSameMessage(pending, window)) return false
      pending = undefined
      return true
    },

    clear(): void {
      lastHeld = undefined
      pending = undefined
    },
  }
}
