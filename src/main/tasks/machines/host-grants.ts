/*
 * Holds the machines with a read-only grant, in memory and in one stored list. The list is read
 * once, at creation; later each change replaces the array and writes it whole. Host names are kept
 * in lower case, so lookups ignore case.
 */
import type { HostGrant } from '../../../shared/tasks/host-grant.ts'
import { asObject } from '../../../shared/util/json.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { HOST_NAME } from './remote-host.ts'

const GRANTS_MAX = 50

function grantOf(value: unknown): HostGrant | undefined {
  const { host, scope, at } = asObject(value) ?? {}
  return typeof host === 'string' && HOST_NAME.test(host) && scope === 'read-only'
    ? { host: host.toLowerCase(), scope, at: String(at) }
    : undefined
}

/** Keeps the machines at which tasks may look without asking. */
export function createHostGrants(path: string) {
  const file = new StoredList(path, 'machines that tasks may look at')
  let grants = file
    .read()
    .flatMap((value) => grantOf(value) ?? [])
    .slice(0, GRANTS_MAX)

  return {
    list: (): readonly HostGrant[] => grants,

    rememberHostGrant(name: string): void {
      const host = name.toLowerCase()
      if (!HOST_NAME.test(host) || grants.some((grant) => grant.host === host)) return
      const at = new Date().toISOString()
      // The newest grant goes last and the slice drops from the front, so a 51st machine pushes
      // out the oldest.
      grants = [...grants, { host, scope: 'read-only' as const, at }].slice(-GRANTS_MAX)
      file.write(grants)
    },

    /** Returns whether there was a yes. */
    forgetHostGrant(name: string): boolean {
      const host = name.trim().toLowerCase()
      const left = grants.filter((grant) => grant.host !== host)
      // An equal length means that nothing matched, so nothing is written.
      if (left.length === grants.length) return false
      grants = left
      file.write(grants)
      return true
    },
  }
}
