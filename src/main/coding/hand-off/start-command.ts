import { quoteArg } from '../../safety/commands/shell/word.ts'
import { AGENT_PROGRAMS, type StartableAgent } from '../agent-programs.ts'

interface HandoffOptions {
  agent: StartableAgent
  dir: string
  promptFile?: string
  continueSession?: boolean
}

/**
 * The shell line that starts an agent in a folder. The prompt reaches it as one argument, read from the file, which the
 * line removes.
 */
export function terminalHandoffCommand({ agent, dir, promptFile, continueSession }: HandoffOptions): string {
  const { name, command, page, resume = '', promptFlag = '' } = AGENT_PROGRAMS[agent]
  const removal = promptFile ? `rm -f ${quoteArg(promptFile)}` : ''
  const prompt = promptFile ? `${promptFlag} "$(cat ${quoteArg(promptFile)}; ${removal})"` : ''
  const args = `${continueSession ? resume : ''}${prompt}`
  const ownPath = '"$HOME/.local/bin/claude"'
  return [
    `cd ${quoteArg(dir)} && if command -v ${command} >/dev/null 2>&1; then ${command}${args}; `,
    agent === 'claude-code' ? `elif [ -x ${ownPath} ]; then ${ownPath}${args}; ` : '',
    `else ${removal && `${removal}; `}echo ${quoteArg(`${name} is not installed. Get it at ${page}, then run ${command} here.`)}; fi`,
  ].join('')
}
