import './ipc.ts'

/** The link to the phones: "off" when the user switched it off. */
export type PhoneLink = 'off' | 'connecting' | 'ready' | 'signed-out' | 'error'

/** What the settings page shows of the phones that are paired with this computer. */
export interface PhoneCompanionStatus {
  enabled: boolean
  /** The code that pairs a new phone; empty when there is none. */
  code: string
  /** In ms since the epoch; 0 when there is no code. */
  codeExpiresAt: number
  link: PhoneLink
  /** The name of the connected phone. */
  connected: string | null
  phones: {
    id: string
    name: string
    platform: string
    /** False until the user has let the phone in. */
    approved: boolean
    pairedAt: string
    lastSeenAt: string
  }[]
}

/** Only development builds answer these. */
declare module './ipc.ts' {
  interface SettingsOps {
    'jarn:phone:get': () => PhoneCompanionStatus
    'jarn:phone:setEnabled': (on: boolean) => PhoneCompanionStatus
    'jarn:phone:newCode': () => PhoneCompanionStatus
    'jarn:phone:remove': (id: string) => PhoneCompanionStatus
  }
}
