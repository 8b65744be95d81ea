/** What a run of the helper printed. */
export interface AxCliResult {
  stdout: string
  stderr: string
}

export interface AxRunOptions {
  /** In milliseconds. */
  timeout?: number
  /** The maximum output size, in bytes. */
  maxBuffer?: number
  signal?: AbortSignal
  /** Called right before the command is sent. */
  allowed?(): boolean
}

interface FailureFacts {
  code?: number | string
  killed?: boolean
  signal?: string | null
  stdout?: string
  stderr?: string
  reason?: string
}

/** A failed run of the helper, on any transport. */
export class HelperRunError extends Error {
  /** The exit code, or a word such as "ABORT_ERR" or "ENOENT". */
  readonly code: number | string | undefined
  /** It timed out and was killed. */
  readonly killed: boolean
  readonly signal: string | null
  readonly stdout: string
  readonly stderr: string
  /** Only from a persistent helper. */
  readonly reason: string | undefined

  constructor(message: string, facts: FailureFacts = {}) {
    super(message)
    this.name = 'HelperRunError'
    this.code = facts.code
    this.killed = facts.killed ?? false
    this.signal = facts.signal ?? null
    this.stdout = facts.stdout ?? ''
    this.stderr = facts.stderr ?? ''
    this.reason = facts.reason
  }
}

/** Runs a command of the helper, its word first. */
export type RunHelper = (
  args: readonly string[],
  options?: AxRunOptions & { input?: string },
) => Promise<AxCliResult>
