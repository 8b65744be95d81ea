import type { RepoReport } from './report.ts'

type Status = Pick<
  RepoReport,
  | 'unborn'
  | 'detachedHead'
  | 'branch'
  | 'upstream'
  | 'ahead'
  | 'behind'
  | 'stagedCount'
  | 'dirtyCount'
  | 'untrackedCount'
  | 'conflictFiles'
>

export const STATUS = ['status', '--porcelain=v2', '--branch', '-z']

const CONFLICTS_MAX = 50
const INITIAL = '(initial)'
const DETACHED = '(detached)'
/** The path follows this many fields. */
const FIELDS_BEFORE_CONFLICT = 10

/** Reads what `STATUS` prints. */
export function parseStatus(output: string): Status {
  const rows = output.split('\0')
  const header = (name: string) =>
    rows.find((row) => row.startsWith(`# branch.${name} `))?.slice(`# branch.${name} `.length) ?? ''
  const head = header('head')
  // Git leaves the distance out when the upstream branch was deleted.
  const distance = /^\+(\d+) -(\d+)$/.exec(header('ab'))
  const status: Status = {
    unborn: header('oid') === INITIAL,
    detachedHead: head === DETACHED,
    branch: head === DETACHED ? '' : head,
    upstream: distance ? header('upstream') : '',
    ahead: Number(distance?.[1] ?? 0),
    behind: Number(distance?.[2] ?? 0),
    stagedCount: 0,
    dirtyCount: 0,
    untrackedCount: 0,
    conflictFiles: [],
  }
  for (let at = 0; at < rows.length; at++) {
    const row = rows[at]!
    const kind = row.slice(0, 2)
    if (kind === '? ') status.untrackedCount++
    else if (kind === 'u ' && status.conflictFiles.length < CONFLICTS_MAX)
      status.conflictFiles.push(row.split(' ').slice(FIELDS_BEFORE_CONFLICT).join(' '))
    else if (kind === '1 ' || kind === '2 ') {
      if (row[2] !== '.') status.stagedCount++
      if (row[3] !== '.') status.dirtyCount++
      // The old path of a renamed file.
      if (kind === '2 ') at++
    }
  }
  return status
}
