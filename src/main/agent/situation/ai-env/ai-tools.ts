/**
 * Holds a fixed table of AI tools, each with its roles and the signs by which it is recognised on
 * the user's computer. Other modules match the application and command names against what is
 * installed, and the hosts against visited pages. They also join the names into a memory query and
 * search remembered sentences for the table's words, so a new entry widens both detection and
 * preference lookup.
 */
export type AiRole = 'coding-agent' | 'ide' | 'builder' | 'chat'

interface AiTool {
  key: string
  name: string
  roles: AiRole[]
  /**
   * Compared with the installed names without regard to case, but as whole names.
   */
  apps?: string[]
  clis?: string[]
  /** Each a domain with an optional path. */
  hosts?: string[]
}

/**
 * One array shared by several entries and passed on by reference, so changing it in place would
 * change them all.
 */
const AGENT_IDE: AiRole[] = ['ide', 'coding-agent']

/**
 * A page can count for two entries: chatgpt.com/codex adds to Codex and also to ChatGPT, whose
 * host has no path. The order here breaks ties, because the later sort by score is stable.
 */
export const AI_TOOLS: readonly AiTool[] = [
  { key: 'claude-code', name: 'Claude Code', roles: ['coding-agent'], clis: ['claude'] },
  {
    key: 'codex',
    name: 'Codex',
    roles: ['coding-agent'],
    apps: ['Codex'],
    clis: ['codex'],
    hosts: ['chatgpt.com/codex'],
  },
  { key: 'gemini-cli', name: 'Gemini CLI', roles: ['coding-agent'], clis: ['gemini'] },
  {
    key: 'cursor',
    name: 'Cursor',
    roles: AGENT_IDE,
    apps: ['Cursor'],
    clis: ['cursor-agent'],
    hosts: ['cursor.com'],
  },
  {
    key: 'antigravity',
    name: 'Antigravity',
    roles: AGENT_IDE,
    apps: ['Antigravity'],
    clis: ['agy'],
    hosts: ['antigravity.google'],
  },
  { key: 'windsurf', name: 'Windsurf', roles: AGENT_IDE, apps: ['Windsurf'], hosts: ['windsurf.com'] },
  { key: 'vscode', name: 'VS Code', roles: ['ide'], apps: ['Visual Studio Code', 'Code'], clis: ['code'] },
  { key: 'zed', name: 'Zed', roles: ['ide'], apps: ['Zed'] },
  { key: 'lovable', name: 'Lovable', roles: ['builder'], hosts: ['lovable.dev', 'lovable.app'] },
  { key: 'replit', name: 'Replit', roles: ['builder'], apps: ['Replit'], hosts: ['replit.com'] },
  { key: 'bolt', name: 'Bolt', roles: ['builder'], hosts: ['bolt.new'] },
  { key: 'v0', name: 'v0', roles: ['builder'], hosts: ['v0.dev', 'v0.app'] },
  { key: 'rork', name: 'Rork', roles: ['builder'], hosts: ['rork.com'] },
  { key: 'base44', name: 'Base44', roles: ['builder'], hosts: ['base44.com'] },
  { key: 'claude', name: 'Claude', roles: ['chat'], apps: ['Claude'], hosts: ['claude.ai'] },
  {
    key: 'chatgpt',
    name: 'ChatGPT',
    roles: ['chat'],
    apps: ['ChatGPT'],
    hosts: ['chatgpt.com', 'chat.openai.com'],
  },
  {
    key: 'gemini',
    name: 'Gemini',
    roles: ['chat'],
    apps: ['Gemini'],
    hosts: ['gemini.google.com', 'aistudio.google.com'],
  },
  { key: 'grok', name: 'Grok', roles: ['chat'], apps: ['Grok'], hosts: ['grok.com'] },
  { key: 'perplexity', name: 'Perplexity', roles: ['chat'], apps: ['Perplexity'], hosts: ['perplexity.ai'] },
  {
    key: 'copilot',
    name: 'Copilot',
    roles: ['chat'],
    apps: ['Copilot', 'Microsoft Copilot'],
    hosts: ['copilot.microsoft.com'],
  },
]
