import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import type { CoachBridge } from '../run.ts'

export type AddressCheck = ReturnType<typeof createAddressCheck>

/** Decides which addresses of the walkthrough's model Jarn may open or type: they may carry what the model saw. */
export function createAddressCheck(jarn: Pick<CoachBridge, 'loop'>, askId: string) {
  /** The places where the texts were read, by text. */
  const seen = new Map<string, string>()

  return {
    noteScreen({ axText = '', elements = [], frontApp = '', url }: ComputerObservation): void {
      const rows = elements.map(({ label, value }) => [label, value].filter(Boolean).join(' '))
      seen.set([axText, ...rows].join('\n'), url || frontApp)
    },

    mayOpen: (address: string): Promise<boolean> =>
      jarn.loop
        .mayOpen(
          askId,
          address,
          [...seen].map(([text, from]) => ({ text, from })),
        )
        .catch(() => false),
  }
}
