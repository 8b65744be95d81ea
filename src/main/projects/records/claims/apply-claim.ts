/*
 * Merges one claim into a project record and returns a new record, leaving the given one as it
 * was. Each slot is first worked out as an offer, then filtered by emptiness and rank, and only
 * the offers that win are written, with their claim noted as the winner of the slot. Later claims
 * are ranked against those noted winners, so the result of one call decides what the next can
 * replace. Names and domains are not ranked but gathered.
 */
import { basename } from 'node:path'
import type { DatabaseClaim, HostClaim, ProjectContribution } from '../../../../shared/ipc/registry.ts'
import { definedFields, presentFields } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { ownDomains } from '../domains.ts'
import { nameKeys } from '../names.ts'
import { type ProjectRecord, SLOTS, type Slot } from '../project-record.ts'
import { mergeAnalytics } from './analytics.ts'
import { incomingWins } from './ranking.ts'

/**
 * The entries applied last are kept. Ranking reads slotWinners and not this list, so dropping old
 * entries changes no later decision.
 */
const PROVENANCE_MAX = 40

export const withoutSlash = (path = ''): string => trimEndChars(path, '/\\')
const baseName = (path: string): string => basename(withoutSlash(path).replaceAll('\\', '/'))
const repositoryName = (url = ''): string => baseName(url).replace(/\.git$/i, '')

/**
 * A host claim without a provider can add to a known host, but it never starts one.
 */
function mergeHost(current: HostClaim | undefined, incoming: HostClaim | undefined): HostClaim | undefined {
  if (!incoming || !(current || incoming.provider)) return current
  const { provider, team, projectId, liveUrl } = incoming
  return { ...current, ...presentFields({ provider, team, projectId, liveUrl }) }
}

/** A claim that only names the service does not replace what is known of its database. */
function mergeDatabase(current: DatabaseClaim | undefined, incoming: DatabaseClaim | undefined) {
  // With the same provider and no new ref the fields are joined, so a known ref that the claim
  // leaves out stays. Otherwise the claim replaces the whole value.
  const isSame = current?.provider === incoming?.provider && !incoming?.ref
  return isSame ? { ...current, ...incoming } : incoming
}

/** Whether a folder is only a copy of the known one, such as "shop-2" beside "shop". */
function folderLosesToCurrent(
  { folder, repo }: ProjectRecord,
  { folder: incoming, provenance }: ProjectContribution,
): boolean {
  if (!folder || !incoming || withoutSlash(folder) === withoutSlash(incoming) || provenance.source === 'user')
    return false
  const [current, next, repository] = [baseName(folder), baseName(incoming), repositoryName(repo?.url)]
  // The repository decides when exactly one of the folders bears its name: with a repository
  // "shop.git", the folder "web" gives way to "shop".
  if (repository && (repository === current) !== (repository === next)) return repository === current
  // The separator matters: "shop-2" leaves "-2" and counts as a copy, while "shopping" leaves
  // "ping" and does not.
  return next.startsWith(current) && /^[-_.\s]/.test(next.slice(current.length))
}

const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === ''

/** The record with what the claim adds to it, and with the slots that the claim wins. */
export function applyContribution(record: ProjectRecord, claim: ProjectContribution): ProjectRecord {
  const { provenance } = claim
  const offered: Partial<Pick<ProjectRecord, Slot>> = {
    brand: claim.brand,
    repo: claim.repo,
    host: mergeHost(record.host, claim.host),
    db: claim.db && mergeDatabase(record.db, claim.db),
    originTool: claim.originTool,
    folder: folderLosesToCurrent(record, claim) ? undefined : claim.folder,
  }
  // An empty offer never clears a slot. A filled slot without a noted winner is open to any claim.
  const won = SLOTS.filter(
    (slot) =>
      !isEmpty(offered[slot]) &&
      (isEmpty(record[slot]) || incomingWins(record.slotWinners?.[slot], provenance)),
  )
  const winner = definedFields({
    source: provenance.source,
    at: provenance.at,
    feeder: provenance.feeder,
    device: provenance.device,
  })
  const slots = [...won, ...(claim.confirmedByUser ? ['confirmedByUser'] : [])]
  const applied: ProjectRecord = {
    ...record,
    ...Object.fromEntries(won.map((slot) => [slot, offered[slot]])),
    names: [...new Set([...record.names, ...(claim.names ?? [])])],
    domains: ownDomains([...record.domains, ...(claim.domains ?? [])]),
    analytics: mergeAnalytics(record.analytics, claim.analytics, provenance),
    ...(claim.confirmedByUser && { confirmedByUser: true }),
    provenance: [...record.provenance, { ...provenance, slots }].slice(-PROVENANCE_MAX),
    ...(won.length > 0 && {
      slotWinners: { ...record.slotWinners, ...Object.fromEntries(won.map((slot) => [slot, winner])) },
    }),
  }
  // A brand taken from the names gets no winner, so the next claim with a brand replaces it. Of
  // "my app" and "shop" it is "shop", as the first is generic.
  const brand = applied.brand || applied.names.find((name) => nameKeys({ names: [name] }).length > 0)
  return definedFields({ ...applied, brand })
}
