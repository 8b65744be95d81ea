import type { RecordKind, ServiceRecord } from '../../service/records/records.ts'
import type { AtlasDocument } from '../../src/shared/atlas/document.ts'
import type { LoggedRequest, Outage } from './control-protocol.ts'
import type { SentMail } from './mailbox.ts'

/** Controls a running service: its outages and its logs. */
export function controlService(port: number) {
  async function call(method: string, path: string, body?: object) {
    const address = `http://127.0.0.1:${port}/control/${path}`
    const reply = await fetch(address, { method, body: body && JSON.stringify(body) })
    if (!reply.ok) throw new Error(`The service refused ${method} ${address}: ${await reply.text()}`)
    return reply
  }
  const read = async <T>(path: string): Promise<T> => (await call('GET', path)).json() as Promise<T>

  return {
    /** Outages of one path apply in the order in which they were begun. */
    async begin(outage: Outage) {
      await call('POST', 'outages', outage)
    },
    /** Ends the outages of one path, or all. */
    async end(path?: string) {
      await call('DELETE', `outages${path ? `?${new URLSearchParams({ path })}` : ''}`)
    },
    async expireAccessTokens() {
      await call('DELETE', 'access-tokens')
    },
    /** Oldest first. */
    requests: () => read<LoggedRequest[]>('requests'),
    /** Newest first. */
    mail: () => read<SentMail[]>('mail'),
    /** Newest first; `name` finds any part of a name. */
    records: (search: { kind?: RecordKind; name?: string } = {}) =>
      read<ServiceRecord[]>(`records?${new URLSearchParams(search)}`),
    /** Publishes rows of what is known of applications. */
    async publishAtlas(document: Partial<AtlasDocument>) {
      await call('POST', 'atlas', document)
    },
    /** The uploads that wait for a review, oldest first. */
    atlasUploads: () => read<{ list: string; row: unknown }[]>('atlas'),
    /** Ends every outage and forgets the requests that came. What is stored stays. */
    async reset() {
      await call('POST', 'reset')
    },
  }
}
