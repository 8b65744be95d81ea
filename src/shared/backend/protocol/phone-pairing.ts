import { z } from 'zod'
import { text } from './common.ts'

/** "companion-pair": which phones may reach this computer. Only its own account is answered. */
export const PairingRequest = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('desktop.register'),
    /** The id that an earlier reply gave this computer. */
    desktopId: text.nullable(),
    name: z.string().max(80),
    /** In Base64, as all keys. */
    publicKey: text,
  }),
  z.object({ action: z.literal('devices.list'), desktopId: text }),
  /** Makes a code for one new phone. An earlier code of this computer ends. */
  z.object({ action: z.literal('code.create'), desktopId: text }),
  /** Sent by a phone, which the computer then lists. The code works once. */
  z.object({
    action: z.literal('code.claim'),
    code: text,
    name: z.string().max(80),
    platform: z.string().max(40),
    publicKey: text,
  }),
  z.object({ action: z.literal('device.approve'), deviceId: text }),
  z.object({ action: z.literal('device.revoke'), deviceId: text }),
])
export type PairingRequest = z.input<typeof PairingRequest>

/** To "desktop.register". */
export interface RegisterReply {
  desktopId: string
}

/** To "code.create". */
export interface PairingCodeReply {
  code: string
  /** Not a time of day, because the computer's clock may be wrong. */
  lastsMs: number
}

/** To "code.claim". */
export interface ClaimCodeReply {
  deviceId: string
  desktopId: string
  desktopName: string
  /** The computer's, in Base64. */
  publicKey: string
}

/** To "devices.list". */
export interface DevicesReply {
  devices: {
    id: string
    name: string
    platform: string
    approved: boolean
    revoked: boolean
    createdAt: string
    lastSeenAt: string
    publicKey: string
  }[]
}
