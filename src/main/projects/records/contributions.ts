/*
 * Takes the claims about projects that pages send as messages, checks them and hands them on to be
 * merged. The sent value has no known type, so the claim is rebuilt field by field from what has
 * the right type, and a malformed field is left out without refusing the rest. Only a value that
 * is no object, or that has no known source, is refused as a whole.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { ProjectContribution, ProjectProvenance } from '../../../shared/ipc/registry.ts'
import { asObject, numberOr, oneOf, textOr } from '../../../shared/util/json.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { SOURCES, textFields } from './project-record.ts'

const NAMES_MAX = 20
const ANALYTICS_MAX = 12

function names(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined
  // The limit comes after the filter, so items that are no texts use up none of it.
  return value.filter((item) => typeof item === 'string').slice(0, NAMES_MAX)
}

/**
 * An entry with a falsy provider is dropped before the limit counts. A dashboardUrl that is no
 * text is left out alone, and its entry stays.
 */
function analytics(value: unknown): ProjectContribution['analytics'] {
  if (!Array.isArray(value)) return undefined
  return value
    .map(asObject)
    .filter((item) => item !== null)
    .map(({ provider, dashboardUrl }) => ({
      provider: String(provider || ''),
      ...(typeof dashboardUrl === 'string' && { dashboardUrl }),
    }))
    .filter(({ provider }) => provider !== '')
    .slice(0, ANALYTICS_MAX)
}

function provenance(value: unknown, now: number): ProjectProvenance | undefined {
  const { source, at, feeder, device } = asObject(value) ?? {}
  const known = oneOf(SOURCES, source)
  if (!known) return undefined
  // A claim without a usable time counts as made now. The time matters because the later claim
  // wins between equal sources.
  const time = numberOr(at, now)
  return definedFields({
    source: known,
    at: time,
    feeder: textOr(feeder, undefined),
    device: textOr(device, undefined),
  })
}

/** Validates a page's claim about a project. Returns null to refuse it. */
export function cleanContribution(value: unknown, now = Date.now()): ProjectContribution | null {
  const sent = asObject(value)
  const from = provenance(sent?.provenance, now)
  if (!sent || !from) return null
  return definedFields<ProjectContribution>({
    names: names(sent.names),
    brand: textOr(sent.brand, undefined),
    domains: names(sent.domains),
    repo: textFields(sent.repo),
    host: textFields(sent.host),
    db: textFields(sent.db),
    analytics: analytics(sent.analytics),
    originTool: textOr(sent.originTool, undefined),
    folder: textOr(sent.folder, undefined),
    confirmedByUser: sent.confirmedByUser === true || undefined,
    provenance: from,
  })
}

interface ContributionsDeps {
  messages: MessageEndpoint
  /** Merges the claim into the project records. */
  ingest(contribution: ProjectContribution): unknown
}

export function registerContributions({ messages, ingest }: ContributionsDeps): void {
  registerDomainOp(
    messages,
    IPC_DOMAIN.workspaces,
    'jarn:project:contribute',
    { callers: TASK_PAGES },
    async (_event, sent) => {
      const contribution = cleanContribution(sent)
      if (!contribution) return { ok: false }
      // The result is not looked at, so the answer tells that the claim was well formed and handed
      // on, not that a record took it.
      await ingest(contribution)
      return { ok: true }
    },
  )
}
