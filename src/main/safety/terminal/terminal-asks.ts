import { TERMINAL_ASK_RE } from '../../desktop/focus/task-focus-pin.ts'
import { hostCallNames } from './host-names.ts'

const SHELL_ASK = /\b(?:in|into|from|open) (?:the|a|my) (?:new )?shell\b(?! station)|\bssh (?:in)?to\b/i
const TOOLCHAIN =
  /\b(?:npm|npx|pnpm|pip3?|cargo|homebrew|git|docker|kubectl|xcodebuild|cocoapods|gradle|pytest|terraform)\b/i
const TOOLCHAIN_JOB =
  /\b(?:run|install|uninstall|build|test|update|upgrade|start|restart|deploy|clone|commit|push|pull|rebase|status)\b/i
const SIMULATOR_JOB =
  /\b(?:boot|build|run)\b[^.?!]{0,40}\b(?:ios simulator|android emulator|(?:in|on) the simulator)\b/i
const REACH = /\b(?:ssh|mosh|connect|log ?(?:in|on)|sign in|remote|hop|jump)/.source
const REACH_FILLER = /(?:(?:in|on|to|into|onto|over|the|my|our)\s+){0,3}/.source
const MACHINE_JOB =
  /\b(?:run|restart|reboot|deploy|install|update|upgrade|build|start|stop|kill|tail|logs?|disk|uptime|memory|process(?:es)?|services?)\b/
const NAME_END = /(?![a-z\d-]|'s\b)/.source

const AGENT_ASK = /\b(?:claude|codex|coding agent)\b/i
const TELLS_AGENT = /\b(?:tell|ask|have|get) (?:the )?(?:claude(?: code)?|codex|coding agent)\b/i
const SEND_PROMPT = /\b(?:send|submit|(?:hit|press) (?:enter|return))\b/i
const HOLD_PROMPT =
  /\b(?:don['’]?t|do not|never|without|not)\b[^.,;]{0,20}\b(?:send|submit|enter|return|run)|\bdraft\b/i
/** In "tell Claude not to run the tests", the agent gets the prohibition. */
const HOLD_TOLD =
  /(?<!\b(?:claude(?: code)?|codex|agent|does) )\b(?:don['’]?t|do not|never|without|not)\b[^.,;]{0,20}\b(?:send|submit|enter|return)(?:t?ing)?(?: (?:it|this|that|anything|the prompt|key|yet|now))*\s*(?:$|[.,;!?]|\b(?:and|until|till|before|unless|please|so|because|for now)\b)|\b(?:just|only) draft\b|\bdraft\b.{0,40}\b(?:tell|ask)s? (?:claude|codex)\b/i

const askCallsForTerminal = (ask: string): boolean => TERMINAL_ASK_RE.test(ask) || SHELL_ASK.test(ask)

/** Whether the ask names a terminal, is a toolchain job, or reaches one of the user's own machines. */
export function askCallsForTerminalTarget(ask: string, { hosts }: { hosts: readonly string[] }): boolean {
  if (askCallsForTerminal(ask) || (TOOLCHAIN.test(ask) && TOOLCHAIN_JOB.test(ask)) || SIMULATOR_JOB.test(ask))
    return true
  const { whole, pieces } = hostCallNames(hosts)
  const text = ask.toLowerCase().replace(/[‘’]/g, "'")
  // Call names hold only word characters and hyphens, so they need no escaping.
  const follows = (lead: string, names: string[]) =>
    names.length > 0 && new RegExp(`${lead}(?:${names.join('|')})${NAME_END}`).test(text)
  if (follows(`${REACH}\\s+${REACH_FILLER}`, [...whole, ...pieces])) return true
  return MACHINE_JOB.test(text) && follows('\\b(?:on|into|onto|at)\\s+(?:the |my )?', whole)
}

export const askIsAboutAgent = (ask: string): boolean => AGENT_ASK.test(ask)

/** Whether the user wants the agent's prompt sent, not only typed. */
export const askSendsPrompt = (ask: string): boolean =>
  TELLS_AGENT.test(ask) ? !HOLD_TOLD.test(ask) : SEND_PROMPT.test(ask) && !HOLD_PROMPT.test(ask)
