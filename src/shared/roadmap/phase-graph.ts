export const PHASE_IDS = [
  'plan',
  'version_control',
  'ui',
  'backend',
  'ux',
  'functions',
  'auth',
  'apis',
  'hosting',
  'security',
  'notifications',
  'payments',
  'seo',
  'analytics',
  'testing',
  'launch',
] as const
export type PhaseId = (typeof PHASE_IDS)[number]

/** The kinds of project for which a phase may not apply. The service knows others, to which every phase applies. */
type LimitingNature = 'api_backend' | 'marketing_site' | 'library_cli' | 'internal_tool'

export interface PhaseNode {
  id: PhaseId
  title: string
  /** The id of the lessons that teach it. */
  learning_path: string | null
  /** The phases that come before it. */
  requires: readonly PhaseId[]
  /** The level in the graph, 0 for the root. */
  depth: number
  na_for: readonly LimitingNature[]
}

const phase = (
  depth: number,
  id: PhaseId,
  title: string,
  learning_path: string | null,
  requires: readonly PhaseId[],
  ...na_for: LimitingNature[]
): PhaseNode => ({ id, title, learning_path, requires, depth, na_for })

/** The phases of every project's roadmap. */
export const PHASE_GRAPH: readonly PhaseNode[] = [
  phase(0, 'plan', 'Plan the idea', 'intro-to-vibe-coding', []),
  phase(1, 'version_control', 'Version control', 'github-fundamentals', ['plan']),
  phase(1, 'ui', 'UI screens', 'ui', ['plan'], 'api_backend'),
  phase(1, 'backend', 'Backend & data', 'backend', ['plan'], 'marketing_site'),
  phase(2, 'ux', 'Usability', 'ux', ['ui'], 'api_backend', 'library_cli'),
  phase(2, 'functions', 'Server functions', 'backend', ['backend'], 'marketing_site', 'library_cli'),
  phase(2, 'auth', 'Sign in', 'auth', ['backend'], 'marketing_site', 'library_cli'),
  phase(2, 'apis', 'APIs & integrations', 'apis', ['backend']),
  phase(2, 'hosting', 'Hosting & deploy', 'scaling-hosting', ['ui']),
  phase(3, 'security', 'Security', null, ['auth', 'backend']),
  phase(3, 'notifications', 'Notifications', 'notifications', ['functions'], 'library_cli'),
  phase(3, 'payments', 'Payments', 'payments', ['auth'], 'internal_tool', 'library_cli'),
  phase(3, 'seo', 'SEO & sharing', null, ['hosting', 'ui'], 'internal_tool', 'api_backend', 'library_cli'),
  phase(3, 'analytics', 'Analytics', 'events', ['hosting'], 'library_cli'),
  phase(3, 'testing', 'Testing', null, ['ui', 'backend']),
  phase(4, 'launch', 'Launch', null, ['hosting', 'security']),
]
