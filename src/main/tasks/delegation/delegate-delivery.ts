/*
 * Decides where the result of delegated work lands: a connected service, an application, or, when
 * undefined, the task's own card. A destination from the plan is matched against the services
 * first, and the user's wording is searched only when the plan gives none. A writable service wins
 * over an application, and a matched service that cannot be written to is treated as an
 * application of that name.
 */
import type { PlanInterpretation } from '../../../shared/loop/plan/interpretation.ts'
import type { ServiceRow } from '../../../shared/loop/situation.ts'
import type { TaskDeliverTarget } from '../../../shared/tasks/task.ts'
import { escapeRegExp, wholeWords } from '../../../shared/util/phrase-pattern.ts'

const DOCUMENT = 'doc|document|page|note|sheet|draft|post|message|card|issue|ticket|task'
const SERVICE_ID = /^[\w-]{1,40}$/
const DISPLAY_CHARS = 80

/** Whether the user names the service as the place for the result, and not as what the work is about. */
function namedAsDestination(said: string, name: string): boolean {
  const plain = name
    .toLowerCase()
    .replace(/[^a-z\d ]/g, '')
    .trim()
  if (!plain) return false
  const place = escapeRegExp(plain).replace(/ +/g, String.raw`\s+`)
  // "Put it into my Notion" and "a new Notion page" match, while "fix the Notion import" does not,
  // because there the name is only the subject.
  return new RegExp(
    String.raw`\b(?:in|on)?to\s+(?:(?:my|our|the|an?|new)\s+)*${place}\b|\b(?:an?|new|one)\s+(?:new\s+)?${place}\s+(?:${DOCUMENT})\b`,
    'i',
  ).test(said)
}

/** Where the result of delegated work must land. Undefined for the task's own card. */
export function delegateDeliver(
  destination: PlanInterpretation['destination'],
  services: readonly Pick<ServiceRow, 'id' | 'name' | 'write'>[],
  said: string,
): TaskDeliverTarget | undefined {
  const named = destination && `${destination.id} ${destination.display}`
  // Whole words keep a service "Box" from matching "Dropbox".
  const service = services.find(({ id, name }) =>
    named
      ? wholeWords(id).test(named) || wholeWords(name).test(named)
      : id !== 'files' && namedAsDestination(said, name),
  )
  const display = (text: string) => text.trim().slice(0, DISPLAY_CHARS)
  if (service?.write && SERVICE_ID.test(service.id))
    return { kind: 'service', service: service.id, display: display(service.name) }
  if (destination?.kind === 'app') {
    // "app:notes" becomes "notes", and a bare "app:" falls back to the display name.
    const app = display(destination.id.replace(/^app:/, '') || destination.display)
    return app ? { kind: 'app', app, display: display(destination.display) || app } : undefined
  }
  return service && { kind: 'app', app: display(service.name), display: display(service.name) }
}
