const WIRELESS_RE = /airpods|bluetooth|hands-?free|\bbeats|powerbeats|buds\b|\bw[fh]-\w*\d|\bhfp\b|shokz/i

/** Whether a sound device's name is that of a wireless one. */
export const isWirelessName = (name: string): boolean => WIRELESS_RE.test(name)
