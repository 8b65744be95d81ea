/** For workers that open the user's files themselves, as coding agents do. */
export const goalWithFiles = (goal: string, paths: readonly string[]): string =>
  paths.length > 0 ? `${goal}\n\nThe user attached these files: ${paths.join(', ')}` : goal
