/** A command that only reads. "{project}" in an argument stands for the id of a project. */
export type LookCommand = readonly string[]

/** A service that the user may reach without a connection of Jarn's. */
export interface KnownService {
  id: string
  name: string
  /** The address of its dashboard. */
  home: string
  /** Finds the ids of projects in the output of its commands. */
  projectPattern?: RegExp
  cli?: {
    /** The names of its command-line tool, the usual one first. */
    tools: readonly string[]
    /** Ends with 0 when the user is signed in. */
    authCheck: readonly string[]
    /** Only commands that were tried with the tool itself. */
    look: readonly LookCommand[]
  }
  /** Its MCP server's own names of the tools that read. */
  lookTools?: readonly string[]
}

const OPEN = ['--state=open', '--limit=20', '--json=title,repository,updatedAt,url']

export const SERVICE_CATALOG: readonly KnownService[] = [
  {
    id: 'github',
    name: 'GitHub',
    home: 'https://github.com',
    projectPattern: /^[\w.-]+\/[\w.-]+$/,
    cli: {
      tools: ['gh'],
      authCheck: ['auth', 'status'],
      look: [
        ['search', 'prs', '--author=@me', ...OPEN],
        ['search', 'issues', '--assignee=@me', ...OPEN],
        ['repo', 'list', '--limit=10', '--json=nameWithOwner,pushedAt,isPrivate'],
        ['pr', 'list', '--repo={project}', '--limit=10', '--json=number,title,author,updatedAt'],
        ['run', 'list', '--repo={project}', '--limit=5', '--json=name,status,conclusion,headBranch'],
      ],
    },
    lookTools: ['list_issues', 'list_pull_requests', 'search_issues', 'search_pull_requests', 'list_commits'],
  },
  {
    id: 'claude-code',
    name: 'Claude Code',
    home: 'https://claude.ai',
    cli: { tools: ['claude'], authCheck: ['auth', 'status', '--json'], look: [] },
  },
  {
    id: 'linear',
    name: 'Linear',
    home: 'https://linear.app',
    lookTools: ['list_issues', 'get_issue', 'list_projects', 'get_project', 'list_cycles', 'list_comments'],
  },
  {
    id: 'sentry',
    name: 'Sentry',
    home: 'https://sentry.io',
    lookTools: ['search_issues', 'search_events', 'get_issue_details', 'find_projects', 'find_releases'],
  },
  {
    id: 'notion',
    name: 'Notion',
    home: 'https://www.notion.so',
    lookTools: ['notion-search', 'notion-fetch', 'notion-get-comments'],
  },
  {
    id: 'supabase',
    name: 'Supabase',
    home: 'https://supabase.com/dashboard',
    lookTools: ['list_projects', 'list_tables', 'list_migrations', 'get_logs', 'get_advisors'],
  },
  {
    id: 'neon',
    name: 'Neon',
    home: 'https://console.neon.tech',
    lookTools: ['list_projects', 'describe_project', 'get_database_tables', 'describe_table_schema'],
  },
  {
    id: 'stripe',
    name: 'Stripe',
    home: 'https://dashboard.stripe.com',
    lookTools: ['retrieve_balance', 'list_customers', 'list_invoices', 'list_subscriptions', 'list_disputes'],
  },
  {
    id: 'vercel',
    name: 'Vercel',
    home: 'https://vercel.com/dashboard',
    lookTools: ['list_deployments', 'get_deployment', 'get_runtime_errors', 'get_web_analytics'],
  },
]

export const catalogEntry = (service: string): KnownService | undefined =>
  SERVICE_CATALOG.find(({ id }) => id === service.toLowerCase())

/** The service that an MCP server of this name most likely belongs to. */
export function serviceOfServer(name: string): KnownService | undefined {
  const words = name.toLowerCase().split(/[^a-z\d]+/)
  return SERVICE_CATALOG.find(({ id }) => words.includes(id))
}
