const REF_NAME = /^[a-z\d][\w./-]{0,199}$/i
const NOT_IN_REF = /\.\.|\/\/|[/.]$|\.lock$/

/** Whether a name can be handed to git without being read as an option or a range. */
export const isSafeRefName = (name: unknown): name is string =>
  typeof name === 'string' && REF_NAME.test(name) && !NOT_IN_REF.test(name)

const AGENT_START = '(?:(?:worktree-)?agent-|(?:claude|codex|cursor|copilot|devin|dependabot|renovate)/)'
const AGENT_BRANCHES = [
  new RegExp(`^${AGENT_START}`, 'i'),
  // A remote branch, such as "origin/codex/login".
  new RegExp(`^[^/]+/${AGENT_START}`),
  // Agents often end a name with a random id.
  /(?:^|[-_/])(?=\d*[a-f])[\da-f]{7,40}$/i,
]

/** Whether a branch looks made by a coding agent or a bot. */
export const isAgentBranch = (name: string): boolean => AGENT_BRANCHES.some((pattern) => pattern.test(name))
