import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { FetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { Commit, GitReads, RefRow } from './git-reads.ts'

const FETCH_HARD_TIMEOUT_MS = 30_000
const LATEST_FETCH_WAIT_MS = 4000
const FETCH_REUSE_MS = 60_000

export interface LatestCommit extends Commit {
  /** Empty when it is on no branch. */
  branch: string
  /** "local" without an origin; "stale" when the origin could not be reached in time. */
  freshness: 'fresh' | 'stale' | 'local'
  /** What is checked out, when that is another commit. */
  checkout?: { branch: string; sha: string; at: number }
}

interface LatestCommitDeps {
  reads: GitReads
  fetchOrigin: FetchOrigin
  fetchWaitMs?: number
  now?(): number
}

/** Local branches win over remote ones of the same age, and the current branch over the others. */
function newest(candidates: readonly RefRow[]): RefRow | undefined {
  const rank = ({ isRemote, current }: RefRow) => (isRemote ? 2 : 0) + (current ? 0 : 1)
  return [...candidates].sort((a, b) => b.at - a.at || rank(a) - rank(b))[0]
}

function candidatesOf(
  refs: readonly RefRow[],
  current: string | null,
  originDefault: string | null,
): RefRow[] {
  const local = (name: string | null) => refs.find((ref) => !ref.isRemote && ref.name === name)
  const remote = (name?: string | null) => refs.find((ref) => ref.isRemote && ref.name === name)
  const own = local(current)
  const upstream = remote(own?.upstream)
  // The upstream then holds every commit of the branch. Their times may be equal, or come from another computer's clock.
  const isBehind = upstream && own?.behind && !own.ahead
  const shared = originDefault ? remote(originDefault) : (remote('origin/main') ?? remote('origin/master'))
  const main = originDefault || shared ? shared : (local('main') ?? local('master'))
  return [isBehind ? null : own, upstream, main].flatMap((ref) => ref ?? [])
}

/** Finds the newest commit of the branches that matter: the current one and the default one, here and at the origin. */
export function createLatestCommit(deps: LatestCommitDeps) {
  const { reads, fetchOrigin, fetchWaitMs = LATEST_FETCH_WAIT_MS, now = Date.now } = deps
  /** All worktrees of a repository share a fetch. */
  const fetches = new Map<string, { at: number; done: Promise<boolean> }>()

  async function freshnessOf(root: string): Promise<LatestCommit['freshness']> {
    if (!(await reads.originAddress(root))) return 'local'
    const key = (await reads.commonFolder(root)) ?? root
    let fetch = fetches.get(key)
    if (!fetch || now() - fetch.at >= FETCH_REUSE_MS) {
      fetch = { at: now(), done: fetchOrigin(root, { timeoutMs: FETCH_HARD_TIMEOUT_MS }) }
      fetches.set(key, fetch)
      void fetch.done.then((ok) => {
        // The user may be online again at the next ask.
        if (!ok) fetches.delete(key)
      })
    }
    return (await settledWithin(fetch.done, fetchWaitMs, false)) ? 'fresh' : 'stale'
  }

  return async (root: string): Promise<LatestCommit | null> => {
    const freshness = await freshnessOf(root)
    const [refs, current, originDefault, log] = await Promise.all([
      reads.branches(root, 'all'),
      reads.currentBranch(root),
      reads.originDefault(root),
      reads.log(root, 1),
    ])
    const head = log?.[0]
    const picked = newest(candidatesOf(refs ?? [], current, originDefault))
    const commit = picked ?? head
    if (!commit) return null
    const tracking = refs?.find(
      (ref) => picked?.isRemote && ref.upstream === picked.name && ref.sha === picked.sha,
    )
    const { sha, at, subject, author } = commit
    return {
      sha,
      at,
      subject,
      author,
      freshness,
      branch: tracking?.name ?? picked?.name ?? current ?? '',
      ...(head && head.sha !== sha && { checkout: { branch: current ?? '', sha: head.sha, at: head.at } }),
    }
  }
}
