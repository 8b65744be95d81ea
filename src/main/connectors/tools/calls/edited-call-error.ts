import { messageOf } from '../../../../shared/util/message-of.ts'

/** A write that failed after the user had changed it on the card. */
export class EditedCallError extends Error {
  override readonly name = 'EditedCallError'
  /** The service's own words. */
  readonly serviceMessage: string

  constructor(note: string, cause: unknown) {
    const serviceMessage = messageOf(cause)
    super(note + serviceMessage, { cause })
    this.serviceMessage = serviceMessage
  }
}
