const NETWORK_FACT_RE =
  /\b(?:tailscale|tailnet|magic ?dns|ssh|sftp|host ?names?|ip address(?:es)?|ips?|(?:lan|local) address|100(?:\.\d{1,3}){3}|known hosts?)\b/i
const MACHINE_RE =
  /\b(?:mac ?mini|mac ?studio|imac|macbook|my (?:other )?(?:mac|server|machine|computer|box|desktop|laptop|nas|pi|raspberry pi))\b/i
const CONNECTION_RE = /\b(?:connect|connection|address|host|ssh|reach|remote|network)\b/i

/** Whether an ask needs facts about the user's own machines and how to reach them. */
export const looksLikeLocalFactsAsk = (ask: string): boolean =>
  NETWORK_FACT_RE.test(ask) ||
  ask.split('\n').some((line) => MACHINE_RE.test(line) && CONNECTION_RE.test(line))
