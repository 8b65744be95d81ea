/** The command of macOS whose listing has the state of the lid. */
export const LID_LISTING = {
  file: '/usr/sbin/ioreg',
  args: ['-r', '-k', 'AppleClamshellState', '-d', '1'],
} as const

/** Whether the lid is closed. Null when the listing has no answer, as on a Mac without a lid. */
export function parseClamshell(listing: string): boolean | null {
  const answer = /"AppleClamshellState"\s*=\s*(Yes|No)/.exec(listing)?.[1]
  return answer ? answer === 'Yes' : null
}
