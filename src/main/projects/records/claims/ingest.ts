import type { ProjectContribution } from '../../../../shared/ipc/registry.ts'
import { ownDomains } from '../domains.ts'
import type { ProjectRecord } from '../project-record.ts'
import { mergeAnalytics } from './analytics.ts'
import { applyContribution } from './apply-claim.ts'
import { idFrom, isUnbound, matchingRecords, unboundTarget } from './matching.ts'

/** Adds what another record of the same project knows. Each of its claims contests the slots again. */
function fold(primary: ProjectRecord, other: ProjectRecord): ProjectRecord {
  const { brand, repo, host, db, originTool, folder, confirmedByUser } = other
  const joined: ProjectRecord = {
    ...primary,
    names: [...new Set([...primary.names, ...other.names])],
    domains: ownDomains([...primary.domains, ...other.domains]),
    analytics: mergeAnalytics(primary.analytics, other.analytics),
  }
  return other.provenance.reduce(
    (record, { slots: _set, ...provenance }) =>
      applyContribution(record, { brand, repo, host, db, originTool, folder, confirmedByUser, provenance }),
    joined,
  )
}

/** A claim that was bound to a project by a guess, so that any other claim outranks it. */
function asGuess(claim: ProjectContribution): ProjectContribution {
  const { feeder } = claim.provenance
  return {
    ...claim,
    analytics: claim.analytics?.map((entry) => ({ ...entry, source: 'static' })),
    provenance: {
      ...claim.provenance,
      source: 'static',
      feeder: feeder ? `${feeder}:unbound` : 'unbound',
    },
  }
}

export interface Ingested {
  records: ProjectRecord[]
  /** Null when the claim names no project and fits no single one. */
  record: ProjectRecord | null
}

/** Merges a claim into the records, and the records that it shows to be one project into one. */
export function ingest(records: readonly ProjectRecord[], claim: ProjectContribution): Ingested {
  if (isUnbound(claim)) {
    const target = unboundTarget(records, claim)
    const record = target && applyContribution(target, asGuess(claim))
    return { records: records.map((each) => (each === target ? record! : each)), record }
  }
  const [primary, ...others] = matchingRecords(records, claim)
  if (!primary) {
    const empty = { id: idFrom(claim), names: [], domains: [], analytics: [], provenance: [] }
    const record = applyContribution(empty, claim)
    return { records: [...records, record], record }
  }
  const record = applyContribution(others.toReversed().reduce(fold, primary), claim)
  const kept = records.filter((each) => !others.includes(each))
  return { records: kept.map((each) => (each === primary ? record : each)), record }
}
