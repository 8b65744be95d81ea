/** "timeout": the service may have done the work all the same, or a part of it. */
export type CallErrorClass =
  'declined' | 'offline' | 'auth' | 'timeout' | 'rate_limit' | 'not_found' | 'input' | 'other'

// The first match counts. A message of the network that can't tell whether the request was sent is a "timeout".
const CLASSES: readonly [CallErrorClass, RegExp][] = [
  ['declined', /\bnothing was written\b|\bdid not approve this change\b/i],
  [
    'offline',
    /\bECONNREFUSED\b|\bENOTFOUND\b|\bEAI_AGAIN\b|\bgetaddrinfo\b|\bERR_(?:INTERNET_DISCONNECTED|NAME_NOT_RESOLVED|CONNECTION_REFUSED)\b|closed while it was opening/i,
  ],
  [
    'auth',
    /\bsign in (?:to|again)\b|\bsigned out\b|\breconnect it\b|\bneeds a new key\b|\bpaste (?:a new key|one)\b|\bunauthori[sz]ed\b|\binvalid[_ ](?:token|grant|api key)\b|\b(?:HTTP|status)\D{0,8}401\b/i,
  ],
  [
    'timeout',
    /\btime[d-]?[ -]?out\b|\bETIMEDOUT\b|\btook too long\b|\bdeadline exceeded\b|\bfetch failed\b|\bnetwork (?:error|changed)\b|\bsocket hang up\b|\bother side closed\b|\bECONNRESET\b|\bEPIPE\b|\bERR_(?:CONNECTION|NETWORK|TIMED_OUT|EMPTY_RESPONSE)|\bconnection (?:was )?(?:closed|reset|lost|aborted|dropped|terminated)\b|\bstream disconnected\b|\b(?:operation|request|call) (?:was )?(?:aborted|cancell?ed|stopped)\b|\bAbortError\b|^\W*(?:stopped|terminated|aborted|cancell?ed)\W*$|\b(?:HTTP|status|error)\D{0,8}(?:408|502|504)\b|\b(?:bad gateway|gateway time-?out)\b|"created":true|\bdid not say which \w+ it made\b/i,
  ],
  ['rate_limit', /\brate.?limit|\btoo many requests\b|\b429\b/i],
  ['not_found', /\bnot[ _]found\b|\b404\b|\bdoes not exist\b/i],
  ['input', /\binvalid\b|\brequired\b|\bvalidation\b|\b4(?:00|22)\b/i],
]

export const classifyCallError = (text: string): CallErrorClass =>
  CLASSES.find(([, pattern]) => pattern.test(text))?.[0] ?? 'other'
