import { z } from 'zod'
import { text } from './common.ts'

const attribution = z.record(z.string(), z.string())
const consent = z.enum(['granted', 'denied'])
export type MarketingConsent = z.input<typeof consent>

/** "desktop-session-claim": the application takes over a sign-in that was made on the web site. */
export const ClaimRequest = z.object({ token: text, attribution: attribution.optional() })
export type ClaimRequest = z.input<typeof ClaimRequest>
export interface ClaimReply {
  access_token: string
  refresh_token: string
  /** Seconds since the epoch. */
  expires_at: number
  user: { id: string; email: string }
  marketing_consent: MarketingConsent
}

/** "desktop-install-attribution": which visit of the web site this install came from. */
export const InstallLookup = z.object({ action: z.literal('lookup') })
export type InstallLookup = z.input<typeof InstallLookup>
export interface InstallReply {
  ok: true
  /** The visit's id; absent when no visit matches. */
  aid?: string
  attribution?: Record<string, string>
  /** The visitor's id in the web site's analytics. */
  ph_did?: string
}

/** "desktop-signup-attribution": what led the signed-in account here. */
export const SignupAttribution = z.object({ attribution, source: text, aid: text.optional() })
export type SignupAttribution = z.input<typeof SignupAttribution>

/** "desktop-lifecycle" */
export const LifecycleRequest = z.object({
  event_name: z.enum(['desktop_first_launch', 'desktop_signup_completed']),
  event_id: text,
  client_id: text,
  occurred_at: z.iso.datetime(),
  app_version: text,
  user_id: text.optional(),
  flow_started_at: z.iso.datetime().optional(),
  flow_finished_at: z.iso.datetime().optional(),
  marketing_consent: consent,
  attribution_id: text.optional(),
})
export type LifecycleRequest = z.input<typeof LifecycleRequest>
/** A lifecycle event without the fields that are added when it is sent. */
export type LifecycleEvent = Omit<LifecycleRequest, 'marketing_consent' | 'attribution_id'>
export interface LifecycleReply {
  status: 'recorded'
  event_id: string
}

/** "extension-track-event" */
export const BackendEvent = z.object({
  eventName: text,
  authUserId: text.nullable(),
  distinct_id: text,
  properties: z.record(z.string(), z.unknown()),
})
export type BackendEvent = z.input<typeof BackendEvent>
