/**
 * Queues work by process: each call starts once the previous one for that pid has settled, even if
 * it failed.
 */
const leases = new Map<number, Promise<void>>()

/** Serialises changes to another process. */
export function withPidLease<Result>(pid: number, work: () => Promise<Result>): Promise<Result> {
  const turn = (leases.get(pid) ?? Promise.resolve()).then(work)
  const end = () => {
    if (leases.get(pid) === ended) leases.delete(pid)
  }
  const ended: Promise<void> = turn.then(end, end)
  leases.set(pid, ended)
  return turn
}
