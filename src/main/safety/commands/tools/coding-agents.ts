import { rulesFor } from '../context.ts'
import { allow, ask } from '../verdict.ts'
import { reading } from './table.ts'

const SHOWS_STATE =
  /^(?:-h|help|(?:login|auth) status|mcp (?:list|get [\w.][\w.-]*)|features list|doctor --help)$/

/** Coding agents. They change files and run commands under their own rules. */
export const CODING_AGENT_RULES = rulesFor({
  'claude codex': reading(({ name, args }) =>
    SHOWS_STATE.test(args.join(' '))
      ? allow()
      : ask(`starts ${name}, which can change files and run commands`),
  ),
})
