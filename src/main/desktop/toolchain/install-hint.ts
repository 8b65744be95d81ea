/*
 * Words the advice on how to get a missing command-line tool, fitted to what a probe found on the
 * Mac, and defines the error that carries it. `installHint` cuts a path down to the tool's name,
 * has `hintFor` choose the sentence, and adds a note for a managed Mac. `MissingToolError` takes
 * the hint as finished text and does not look it up.
 */
import { basename } from 'node:path'
import { CLT_SHIMS } from './command-line-tools.ts'
import type { ToolchainProbe } from './probe.ts'

/**
 * The keys have to match the `codex` and `claude` cases of `hintFor`, which looks them up without
 * a check.
 */
const AGENT_PACKAGES: Record<string, [title: string, name: string]> = {
  codex: ['the Codex CLI', '@openai/codex'],
  claude: ['Claude Code', '@anthropic-ai/claude-code'],
}
/**
 * Starts with a space because it is appended directly to a finished sentence.
 */
const MANAGED = ' This Mac is managed by an organization, so its IT team may need to allow the install.'

/**
 * Without a probe, the user counts as an admin, and Homebrew and Node.js as absent.
 */
function hintFor(name: string, { tools, admin = true }: Partial<ToolchainProbe>): string {
  const [hasBrew, hasNode] = [tools?.brew?.path, tools?.node?.path]
  // Checked before the switch, since `git` or `make` would otherwise reach the default and be
  // offered through Homebrew. `python3` and `pip3` end here too, while `python` and `pip` have a
  // case of their own.
  if (CLT_SHIMS.has(name) || name === 'xcode-select')
    return "Install Apple's Command Line Tools: run xcode-select --install and click Install (no Homebrew or admin password needed)."
  switch (name) {
    case 'node':
    case 'npm':
    case 'npx':
      if (hasBrew) return 'Install Node.js with brew install node.'
      return admin
        ? 'Install Node.js with the macOS installer from https://nodejs.org, or with nvm in your home folder (no admin password needed).'
        : 'Install Node.js with nvm in your home folder (no admin password needed): see https://github.com/nvm-sh/nvm.'
    case 'pnpm':
    case 'yarn':
      return hasNode
        ? `Turn on ${name} with corepack enable ${name} (it ships with Node.js), or npm install -g ${name}.`
        : `Install Node.js first, then corepack enable ${name}.`
    case 'bun':
      return 'Install Bun with the installer at https://bun.sh (it installs into your home folder).'
    case 'gh':
      return hasBrew
        ? 'Install the GitHub CLI with brew install gh, then gh auth login.'
        : 'Install the GitHub CLI from https://cli.github.com (macOS package), then gh auth login.'
    case 'codex':
    case 'claude': {
      // The title is used only when Node.js is present: "Install Claude Code with npm install -g
      // …" becomes "Install Node.js first, then npm install -g …" without it.
      const [title, packageName] = AGENT_PACKAGES[name]!
      return `Install ${hasNode ? `${title} with` : 'Node.js first, then'} npm install -g ${packageName}.`
    }
    case 'brew':
      return admin
        ? 'Homebrew is not installed; it is optional. Install it from https://brew.sh if a tool needs it.'
        : "Homebrew is not installed and needs an admin account; use a tool's own installer instead."
    case 'tailscale':
      return 'Install Tailscale from https://tailscale.com/download or the Mac App Store.'
    case 'rg':
      return 'Jarn ships its own search; use the search tool.'
    case 'python':
    case 'pip':
      return 'Use python3; install it with the Command Line Tools (xcode-select --install) or from https://www.python.org.'
    default:
      return hasBrew
        ? `Install ${name} with brew install ${name}, or from its own installer.`
        : `Install ${name} from its own installer; Homebrew is not on this Mac.`
  }
}

/** One line that says how to get the tool. */
export const installHint = (tool: string, probe: Partial<ToolchainProbe> = {}): string =>
  hintFor(basename(tool), probe) + (probe.managed ? MANAGED : '')

/** Its message is JSON, because a model reads it as the command's result. */
export class MissingToolError extends Error {
  override readonly name = 'MissingToolError'
  readonly missing: string
  readonly installHint: string

  constructor(missing: string, hint: string) {
    const note = `${missing} is not installed on this Mac. Say that and how to get it; do not retry ${missing}, and use another installed tool when one can do the job.`
    // The fields below repeat the first two values, so that code which catches the error need not
    // parse its message.
    super(JSON.stringify({ missing, installHint: hint, note }))
    this.missing = missing
    this.installHint = hint
  }
}
