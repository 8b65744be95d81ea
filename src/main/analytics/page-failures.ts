import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc.ts'
import type { PageFailure } from '../../shared/ipc-diagnostics.ts'
import { registerDomainOn } from '../ipc/domain-channels.ts'
import { parseStackText } from '../logging/analytics-exceptions.ts'
import type { ErrorEvent } from '../logging/error-event.ts'
import { reportPageEvent } from '../logging/error-reports.ts'

function eventOf(failure: PageFailure): ErrorEvent {
  const { surface, where, level, name, message, stack, data, breadcrumbs } = failure
  return {
    level,
    ...(name === undefined && { message }),
    tags: { 'jarn.surface': surface, ...(where && { 'jarn.where': where }) },
    // One failure site is one issue, whatever the message says.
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

/** Sends on what the pages report of their failures. */
export function registerPageFailures(messages: MessageEndpoint): void {
  registerDomainOn(messages, IPC_DOMAIN.memory, 'jarn:failure', ({ sender }, failure) => {
    try {
      reportPageEvent(eventOf(failure as PageFailure), sender.address())
    } catch {
      // A page that reports in another form is lost, and nothing else.
    }
  })
}
