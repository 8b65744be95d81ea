/** After these errors the input may have arrived, so another route could deliver it twice. */
export const mayHaveArrived = ({ error = '' }: { error?: string }): boolean =>
  /aborted|timed out|timeout|exited|unconfirmed|spawn-failed|maybe-acted|socket (?:error|closed)|stopped answering/.test(
    error,
  )
