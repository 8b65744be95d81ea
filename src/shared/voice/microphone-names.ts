const WIRELESS_RE = /airpods|bluetooth|hands-?free|\bbeats|powerbeats|buds\b|\bw[fh]-\w*\d|\bhfp\b|shokz/i
const BUILT_IN_RE = /built-?in|internal|macbook|imac|mac ?(?:mini|studio)/i

/** Whether a sound device's name is that of a wireless one. */
export const isWirelessName = (name: string): boolean => WIRELESS_RE.test(name)

/** Whether a microphone's name is that of a Mac's own. */
export const isBuiltInName = (name: string): boolean => BUILT_IN_RE.test(name)
