import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { classifyCallError } from '../../ledger/call-error.ts'

/** A failure in words for the user and the model. */
export class ToolFailure extends Error {
  override readonly name: string = 'ToolFailure'
}

/** A change was sent, and nobody knows whether it was made. The ledger recognises it by its words. */
export class UnclearWrite extends ToolFailure {
  override readonly name = 'UnclearWrite'

  constructor(service: string, wasStopped: boolean) {
    const why = wasStopped ? 'The call was stopped' : 'The call timed out'
    super(
      `${why} before ${service} confirmed the change, so it may have been made. Look it up before trying it again.`,
    )
  }
}

/** The service answered with a failed status. */
export class ServiceError extends Error {
  override readonly name = 'ServiceError'
  readonly status: number
  /** Empty when the reply was no JSON object. */
  readonly body: JsonObject

  constructor(status: number, body: JsonObject) {
    super(`The service returned ${status}`)
    this.status = status
    this.body = body
  }
}

export const isTimeout = (error: unknown): boolean => asObject(error)?.name === 'TimeoutError'

/** Whether the request can't have reached the service. */
export function wasNeverSent(error: unknown): boolean {
  const { cause } = asObject(error) ?? {}
  const texts = [messageOf(error), asObject(cause)?.code, cause && messageOf(cause)]
  return classifyCallError(texts.filter(Boolean).join(' ')) === 'offline'
}
