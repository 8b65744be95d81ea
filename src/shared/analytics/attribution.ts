/** The link parameters that say where an install came from. */
export const ATTRIBUTION_KEYS = [
  'utm_source',
  'utm_medium',
  'utm_campaign',
  'utm_content',
  'utm_term',
  'gclid',
  'fbclid',
  'ph_did',
] as const

/** The id by which the web site's analytics knows a visitor. */
export const WEB_DISTINCT_ID_RE = /^[\w-]{8,100}$/
