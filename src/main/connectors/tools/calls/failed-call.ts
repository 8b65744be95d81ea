import { messageOf } from '../../../../shared/util/message-of.ts'
import { ServiceRefusal } from '../../contract/errors.ts'

/** A call that the service refused, or that failed after the user had changed it on the card. */
export class FailedCall extends Error {
  override readonly name = 'FailedCall'
  /** The plain text of the failure. The message is for a model, so what the service wrote is fenced there. */
  readonly serviceMessage: string

  constructor(cause: unknown, { note, fence }: { note: string; fence(text: string): string }) {
    const serviceMessage = messageOf(cause)
    super(note + (cause instanceof ServiceRefusal ? fence(serviceMessage) : serviceMessage), { cause })
    this.serviceMessage = serviceMessage
  }
}
