/**
 * Debugging is on through an environment variable of exactly '1' or a flag.
 */
export const isDebugRun = (): boolean =>
  process.env.JARN_DEBUG === '1' || process.argv.includes('--jarn-debug')
