/*
 * Takes failure reports from the app's pages over IPC and forwards them as error events. A report
 * passes three steps in order: the schema checks its shape, `eventOf` maps it to the event format,
 * and `reportPageEvent` receives it with the sender's address. Nothing is kept between reports.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { PageFailure } from '../../../shared/ipc/diagnostics.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOn } from '../../ipc/domain-channels.ts'
import { EVERY_PAGE } from '../../ipc/own-pages.ts'
import { parseStackText } from '../../logging/analytics-exceptions.ts'
import type { ErrorEvent } from '../../logging/error-event.ts'
import { reportPageEvent } from '../../logging/error-reports.ts'

const Level = z.enum(['fatal', 'error', 'warning', 'log', 'info', 'debug'])
const Data = z.record(z.string(), z.unknown()).optional()
/**
 * Typed as `z.ZodType<PageFailure>`, so the schema and the shared IPC type cannot drift apart
 * without a compile error.
 */
const Failure: z.ZodType<PageFailure> = z.object({
  surface: z.string(),
  where: z.string().optional(),
  level: Level,
  name: z.string().optional(),
  message: z.string(),
  stack: z.string().optional(),
  data: Data,
  breadcrumbs: z.array(z.object({ message: z.string(), level: Level, timestamp: z.number(), data: Data })),
})

/**
 * The site decides most of the shape. With `where` set to "save", the event gets a `jarn.where`
 * tag, the fingerprint ['jarn', 'save'] and `handled: true`. Without it, tag and fingerprint are
 * left out and `handled` is false. A failure without a name also carries its message at the top
 * level.
 */
function eventOf(failure: PageFailure): ErrorEvent {
  const { surface, where, level, name, message, stack, data, breadcrumbs } = failure
  return {
    level,
    ...(name === undefined && { message }),
    tags: { 'jarn.surface': surface, ...(where && { 'jarn.where': where }) },
    // Failures are grouped by site, whatever their message.
    ...(where && { fingerprint: ['jarn', where] }),
    extra: data,
    exception: {
      values: [
        {
          type: name,
          value: message,
          mechanism: { type: 'generic', handled: where !== undefined },
          stacktrace: { frames: parseStackText(stack) },
        },
      ],
    },
    breadcrumbs: breadcrumbs.map((crumb) => ({ ...crumb, category: 'sentry.event' })),
  }
}

/** Forwards the pages' failure reports. */
export function registerPageFailures(messages: MessageEndpoint): void {
  registerDomainOn(
    messages,
    IPC_DOMAIN.memory,
    'jarn:failure',
    { callers: EVERY_PAGE },
    ({ sender }, given) => {
      // `data` is undefined when parsing fails, so a malformed report is dropped silently instead
      // of throwing in the handler.
      const failure = Failure.safeParse(given).data
      if (failure) reportPageEvent(eventOf(failure), sender.address())
    },
  )
}
