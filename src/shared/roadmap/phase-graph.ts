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
export type LimitingNature = 'api_backend' | 'marketing_site' | 'library_cli' | 'internal_tool'

export interface PhaseNode {
  id: PhaseId
  title: string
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
  requires: readonly PhaseId[],
  ...na_for: LimitingNature[]
): PhaseNode => ({ id, title, learning_path: null, requires, depth, na_for })

/** The phases of every project's roadmap. */
export const PHASE_GRAPH: readonly PhaseNode[] = [
  phase(0, 'plan', 'Plan the idea', []),
  phase(1, 'version_control', 'Version control', ['plan']),
  phase(1, 'ui', 'UI screens', ['plan'], 'api_backend'),
  phase(1, 'backend', 'Backend & data', ['plan'], 'marketing_site'),
  phase(2, 'ux', 'Usability', ['ui'], 'api_backend', 'library_cli'),
  phase(2, 'functions', 'Server functions', ['backend'], 'marketing_site', 'library_cli'),
  phase(2, 'auth', 'Sign in', ['backend'], 'marketing_site', 'library_cli'),
  phase(2, 'apis', 'APIs & integrations', ['backend']),
  phase(2, 'hosting', 'Hosting & deploy', ['ui']),
  phase(3, 'security', 'Security', ['auth', 'backend']),
  phase(3, 'notifications', 'Notifications', ['functions'], 'library_cli'),
  phase(3, 'payments', 'Payments', ['auth'], 'internal_tool', 'library_cli'),
  phase(3, 'seo', 'SEO & sharing', ['hosting', 'ui'], 'internal_tool', 'api_backend', 'library_cli'),
  phase(3, 'analytics', 'Analytics', ['hosting'], 'library_cli'),
  phase(3, 'testing', 'Testing', ['ui', 'backend']),
  phase(4, 'launch', 'Launch', ['hosting', 'security']),
]
