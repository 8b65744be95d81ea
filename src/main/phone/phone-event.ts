/** What this computer and a phone tell each other. Each type has fields of its own. */
export interface PhoneEvent {
  type: string
  [field: string]: unknown
}

/** One message on the channel. */
export interface PhoneEnvelope {
  /** The id of the phone that sent it, or that it is for. */
  d: string
  /** The nonce, in Base64. */
  n: string
  /** The sealed payload, in Base64. */
  c: string
}
