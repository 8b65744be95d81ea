import type { CommandPolicy } from '../../safety/commands/policy.ts'

/** They run whatever they are given. */
const ATLAS_CLI_REFUSE =
  /^(?:sudo|su|doas|(?:ba|z|fi|c|tc|k|da)?sh|osascript|python[\d.]*|perl|ruby|node|deno|bun|php|lua|env|xargs|eval|exec|nohup|ssh|rm|dd|kill(?:all)?|powershell|pwsh|cmd)$/i
/** They bring up an application or read something. */
const ATLAS_CLI_ALLOW = new Set(['code', 'cursor', 'windsurf', 'subl', 'zed', 'xed', 'idea', 'git', 'gh'])

/** Says whether a command of a stored entry runs, needs the user's yes or is refused. */
export function atlasCliGate(
  bin: string,
  args: readonly string[],
  { policy, home }: { policy: Pick<CommandPolicy, 'classifyCommand'>; home: string },
): 'refuse' | 'confirm' | 'run' {
  if (!/^[A-Za-z\d][\w.-]*$/.test(bin) || ATLAS_CLI_REFUSE.test(bin)) return 'refuse'
  const { verdict } = policy.classifyCommand(bin, args, {
    workspace: home,
    env: {},
    guardWorkspaceSecrets: true,
  })
  if (verdict === 'refuse') return 'refuse'
  return ATLAS_CLI_ALLOW.has(bin) && verdict === 'allow' ? 'run' : 'confirm'
}
