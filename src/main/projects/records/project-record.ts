import type {
  DatabaseClaim,
  HostClaim,
  ProjectProvenance,
  RepositoryClaim,
} from '../../../shared/ipc/registry.ts'
import { asObject, numberOr, oneOf, textOr } from '../../../shared/util/json.ts'
import { definedFields, objectsOf, presentFields } from '../../../shared/util/present.ts'

/** The fields that hold one value, which a later claim must outrank to replace. */
export const SLOTS = ['brand', 'repo', 'host', 'db', 'originTool', 'folder'] as const
export type Slot = (typeof SLOTS)[number]

export const SOURCES = ['user', 'observation', 'import', 'static'] as const

export interface AnalyticsEntry {
  provider: string
  dashboardUrl?: string
  /** Of the claim that gave the dashboard. */
  source?: ProjectProvenance['source']
  at?: number
}

interface AppliedClaim extends ProjectProvenance {
  /** The slots that the claim set. */
  slots?: string[]
}

/** What is known of one of the user's projects, and who claimed it. */
export interface ProjectRecord {
  /** Made from the first claim, and never changed. */
  id: string
  names: string[]
  brand?: string
  domains: string[]
  repo?: RepositoryClaim
  host?: HostClaim
  db?: DatabaseClaim
  analytics: AnalyticsEntry[]
  originTool?: string
  folder?: string
  confirmedByUser?: true
  provenance: AppliedClaim[]
  /** The claim that set each slot. */
  slotWinners?: Partial<Record<Slot, ProjectProvenance>>
}

/** The fields that are texts; undefined when the value is no object. */
export function textFields(value: unknown): Record<string, string> | undefined {
  const fields = asObject(value)
  return fields
    ? Object.fromEntries(
        Object.entries(fields).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
      )
    : undefined
}

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []

function provenanceOf(value: unknown): ProjectProvenance[] {
  const { source, at, feeder, device } = asObject(value) ?? {}
  const known = oneOf(SOURCES, source)
  const time = numberOr(at, undefined)
  if (!known || time === undefined) return []
  return [
    definedFields({
      source: known,
      at: time,
      feeder: textOr(feeder, undefined),
      device: textOr(device, undefined),
    }),
  ]
}

function slotWinnersOf(value: unknown): ProjectRecord['slotWinners'] {
  const stored = asObject(value) ?? {}
  const winners = SLOTS.flatMap((slot) => provenanceOf(stored[slot]).map((winner) => [slot, winner] as const))
  return winners.length > 0 ? Object.fromEntries(winners) : undefined
}

/** A stored record without its malformed parts; null without an id. */
export function coerceRecord(value: unknown): ProjectRecord | null {
  const stored = asObject(value)
  const id = textOr(stored?.id, '')
  if (!stored || !id) return null
  return definedFields<ProjectRecord>({
    id,
    names: textsOf(stored.names),
    brand: textOr(stored.brand, undefined),
    domains: textsOf(stored.domains),
    repo: textFields(stored.repo),
    host: textFields(stored.host),
    db: textFields(stored.db),
    analytics: objectsOf(stored.analytics)
      .map(({ provider, dashboardUrl, source, at }) =>
        definedFields({
          provider: String(provider ?? ''),
          dashboardUrl: textOr(dashboardUrl, undefined),
          source: oneOf(SOURCES, source),
          at: numberOr(at, undefined),
        }),
      )
      .filter(({ provider }) => provider !== ''),
    originTool: textOr(stored.originTool, undefined),
    folder: textOr(stored.folder, undefined),
    confirmedByUser: stored.confirmedByUser === true || undefined,
    provenance: objectsOf(stored.provenance).flatMap((claim) =>
      provenanceOf(claim).map((known) => ({ ...known, ...presentFields({ slots: textsOf(claim.slots) }) })),
    ),
    slotWinners: slotWinnersOf(stored.slotWinners),
  })
}

/** The record without its folder and the name that came from it. Null when nothing else identifies the project. */
export function withoutFolder(
  record: ProjectRecord,
  baseName: (path: string) => string,
): ProjectRecord | null {
  const { folder, slotWinners: { folder: _winner, ...winners } = {}, ...rest } = record
  const left: ProjectRecord = {
    ...rest,
    names: record.names.filter((name) => !folder || name !== baseName(folder)),
    slotWinners: Object.keys(winners).length > 0 ? winners : undefined,
  }
  return isIdentified(left) ? definedFields(left) : null
}

/** Whether anything but a folder says which project is meant. */
export const isIdentified = ({
  names,
  brand,
  domains,
  repo,
  host,
  db,
  analytics,
}: Partial<Omit<ProjectRecord, 'provenance'>>): boolean =>
  !!brand || !!repo || !!host || !!db || [names, domains, analytics].some((list) => list && list.length > 0)
