/**
 * Sorts a failed microphone open into a kind by the error's `name`, then picks the sentence for
 * the user by that kind. `MicOpenError` accepts only a kind, so the browser's own message never
 * reaches the user through it.
 */
type MicErrorKind = 'permission' | 'not-found' | 'in-use' | 'constraint' | 'unknown'

const MIC_FAILURE_COPY: Record<MicErrorKind, string> = {
  permission: 'Jarn isn’t allowed to use your mic. Turn on microphone access in your system settings.',
  'not-found': 'No microphone found. Connect one and try again.',
  'in-use': 'Another app is using your mic. Close it and try again.',
  constraint: 'That microphone didn’t work. Try another input device.',
  unknown: 'Couldn’t open your mic. Try again.',
}

/**
 * Older browser names such as `TrackStartError` sit beside the standard ones. A name that is not
 * listed becomes 'unknown'.
 */
const KINDS_BY_NAME = new Map<string, MicErrorKind>([
  ['NotAllowedError', 'permission'],
  ['PermissionDeniedError', 'permission'],
  ['SecurityError', 'permission'],
  ['NotFoundError', 'not-found'],
  ['DevicesNotFoundError', 'not-found'],
  ['NotReadableError', 'in-use'],
  ['TrackStartError', 'in-use'],
  ['OverconstrainedError', 'constraint'],
  ['ConstraintNotSatisfiedError', 'constraint'],
  ['TypeError', 'constraint'],
])

/**
 * Anything can be thrown, so null, a plain string or an empty name gives 'unknown'.
 */
export const micErrName = (error: unknown): string => (error as Error | null)?.name || 'unknown'

export const classifyMicError = (error: unknown): MicErrorKind =>
  KINDS_BY_NAME.get(micErrName(error)) ?? 'unknown'

/** Its message is the line that the user sees. */
export class MicOpenError extends Error {
  readonly kind: MicErrorKind

  constructor(kind: MicErrorKind) {
    super(MIC_FAILURE_COPY[kind])
    this.name = 'MicOpenError'
    this.kind = kind
  }
}
