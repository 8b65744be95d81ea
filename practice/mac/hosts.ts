import type { Answers, Peer } from '../../src/platform/chromium/peer.ts'
import type { HostCalls } from '../../src/platform/chromium/protocol.ts'
import type { JarnLauncher } from './jarn.ts'

type Host = Peer<HostCalls>

/** The connected Jarns: usually one, briefly two. */
export function createHosts(jarn: JarnLauncher) {
  const joined = new Map<Host, { pid: number }>()
  /** Links that came while no Jarn was there. */
  let links: string[] = []

  return {
    join(host: Host, who: { pid: number }) {
      joined.set(host, who)
      for (const address of links) host.tell('openLink', { address })
      links = []
    },
    forget: (host: Host) => void joined.delete(host),
    pidOf: (host: Host) => joined.get(host)?.pid,
    /** The process of the Jarn that has been there the longest. */
    firstPid: () => [...joined.values()][0]?.pid,
    tellAll<M extends keyof HostCalls>(method: M, ...args: Parameters<Answers<HostCalls>[M]>) {
      for (const host of joined.keys()) host.tell(method, ...(args as never))
    },
    /** Opens a link of Jarn's own in the Jarn that has been there the longest, or starts one for it. */
    openLink(address: string) {
      const [host] = joined.keys()
      if (host) {
        host.tell('openLink', { address })
        return
      }
      links.push(address)
      if (!jarn.runs()) jarn.launch()
    },
  }
}

export type Hosts = ReturnType<typeof createHosts>
