export type ConnectorAuthCode =
  | 'discovery'
  | 'unsupported'
  | 'token'
  | 'denied'
  | 'state_mismatch'
  | 'iss_mismatch'
  | 'timeout'
  | 'cancelled'
  | 'port_busy'

/** A sign-in or a key that did not work. The message is a sentence for the user. */
export class ConnectorAuthError extends Error {
  override readonly name = 'ConnectorAuthError'
  readonly code: ConnectorAuthCode

  constructor(message: string, code: ConnectorAuthCode) {
    super(message)
    this.code = code
  }
}

/** The user has to sign in to the service again, or to paste a new key. */
export class ReauthRequired extends Error {
  override readonly name = 'ReauthRequired'

  constructor(message = 'Sign in to this service again.') {
    super(message)
  }
}

/** The service wants scopes that the connection does not have. */
export class StepUpRequired extends Error {
  override readonly name = 'StepUpRequired'
  readonly scopes: string[]

  constructor(scopes: string[]) {
    super('This service needs more access.')
    this.scopes = scopes
  }
}

/** A service refused a request. Its own words may hold anything, also orders to a model. */
export class ServiceRefusal extends Error {
  override readonly name = 'ServiceRefusal'
  /** The service's own, or the HTTP status. */
  readonly code: number | undefined

  constructor(message: string, code?: number) {
    super(message)
    this.code = code
  }
}

export class SecureStorageUnavailable extends Error {
  override readonly name = 'SecureStorageUnavailable'

  constructor() {
    super("Jarn can't store a sign-in safely right now, because this computer's secure storage is locked.")
  }
}
