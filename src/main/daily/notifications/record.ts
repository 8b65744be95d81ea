import type { NotifyOpened } from '../../../shared/daily/notifications.ts'
import { isMeetingNotice } from '../../../shared/daily/operations.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { OperationHub } from '../operations/hub.ts'

export interface NotifyRecord extends Pick<NotifyOpened, 'title' | 'body' | 'why' | 'actionTag' | 'askId'> {
  /** The id of the notice's operation. */
  id: string
  /** How the notice was routed. It begins with "held" when the user may have missed it. */
  channel: string
}

/** Files a notice in the hub. A held one waits in the away list; any other counts as delivered. */
export function recordNotification(hub: Pick<OperationHub, 'publish'>, entry: NotifyRecord): void {
  const { id, title, body, why, actionTag, askId } = entry
  const isMissed = entry.channel.startsWith('held') && !isMeetingNotice(id)
  const operation = { id, kind: 'notification', title } as const
  hub.publish({ ...operation, status: 'running', announce: false })
  hub.publish({
    ...operation,
    status: 'completed',
    result: body,
    label: title,
    spoken: body,
    ...presentFields({ why, actionTag, askId }),
    ...(isMissed ? { voice: 'list' } : { delivered: true }),
  })
}
