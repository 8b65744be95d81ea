export interface LookRun {
  /** The exit code; null when it ran out of time or could not start. */
  code: number | null
  timedOut?: boolean
  stdout: string
}

/** The user's command-line tools, as the looks use them. */
export interface LookTools {
  /** Returns the path of the first tool of this name that the user's terminal would find. */
  find(tool: string): Promise<string | undefined>
  /** Runs a tool without a shell and without standard input. Never rejects. */
  run(
    path: string,
    args: readonly string[],
    options: { timeoutMs: number; maxBytes?: number; cwd?: string },
  ): Promise<LookRun>
  /** Whether the command policy lets the command run without a question. */
  allows(tool: string, args: readonly string[]): boolean
}
