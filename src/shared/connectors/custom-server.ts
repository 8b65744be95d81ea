/** A server that the user added by its address, as it is stored. */
export interface CustomServerRecord {
  /** "custom" and 1 to 40 lower-case letters. */
  id: string
  name: string
  endpoint: string
  auth: 'oauth' | 'registered' | 'static' | 'none'
  /** Present with "registered". */
  clientId?: string
  /** The id of the preset that it was added from. */
  preset?: string
}
