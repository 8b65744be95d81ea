/*
 * Describes the database and analytics services as short rows, which `inGroup` expands into full
 * catalog entries when the module loads. It stamps the group on each row, fills in the icon and
 * sign-in modes where a row gives none, and splits the packed strings into lists. The two groups
 * are then joined into the one list that the catalog spreads among its others.
 */
import { inGroup } from './row.ts'

/**
 * `hot` is split at blanks and `topics` at commas, so "edge function" stays one topic. `hot` holds
 * the server's bare names and gets the id as prefix: list_projects becomes supabase_list_projects.
 * `overviewRead` isn't rewritten, so its tools must be spelled with the prefix already. In
 * `everyday`, "_ light" under neon marks "neon light" as ordinary speech, not the service.
 */
const DATABASES = inGroup('data', [
  {
    id: 'supabase',
    name: 'Supabase',
    endpoint: 'https://mcp.supabase.com/mcp',
    readOnlyEndpoint: 'https://mcp.supabase.com/mcp?read_only=true',
    hot: 'list_projects list_tables execute_sql get_logs get_advisors',
    topics: 'database, table, schema, migration, edge function, sql, query',
    overviewRead: {
      steps: [
        { tool: 'supabase_list_projects', noun: 'project' },
        { tool: 'supabase_list_tables', noun: 'table' },
      ],
    },
  },
  {
    id: 'neon',
    name: 'Neon',
    everyday: {
      neon: '_ light, _ lights, _ sign, _ signs, _ green, _ pink, _ colour, _ colours, _ color, _ colors, _ yellow',
    },
    endpoint: 'https://mcp.neon.tech/mcp',
    readOnlyEndpoint: 'https://mcp.neon.tech/mcp?readonly=true',
    scopeSets: { read: ['read'], write: ['write'] },
    hot: 'list_projects run_sql get_database_tables describe_table_schema',
    topics: 'database, postgres, branch, table, schema, sql',
    overviewRead: {
      steps: [
        { tool: 'neon_list_projects', noun: 'project' },
        { tool: 'neon_get_database_tables', noun: 'table' },
      ],
    },
  },
  {
    id: 'prisma',
    name: 'Prisma Postgres',
    endpoint: 'https://mcp.prisma.io/mcp',
    topics: 'database, postgres, schema, migration',
    names: 'prisma',
  },
  {
    id: 'airtable',
    name: 'Airtable',
    creates: 'record, row, entry',
    endpoint: 'https://mcp.airtable.com/mcp',
    hot: 'search_bases list_tables list_records_for_table search_records',
    topics: 'base, table, record, row, view, field',
  },
  {
    id: 'sanity',
    name: 'Sanity',
    everyday: { sanity: 'my _, our _, _ check, _ checks' },
    endpoint: 'https://mcp.sanity.io',
    hot: 'query_documents get_document list_projects',
    topics: 'content, document, dataset, schema, release',
  },
])

/**
 * The same short form under another group. An `id` is also the prefix of the tool names, so
 * querydataset becomes axiom_querydataset, and changing an id renames them all.
 */
const ANALYTICS = inGroup('analytics', [
  {
    id: 'posthog',
    name: 'PostHog',
    endpoint: 'https://mcp.posthog.com/mcp',
    readOnlyEndpoint: 'https://mcp.posthog.com/mcp?readonly=true',
    hot: 'insights_list query_trends query_funnel dashboards_get_all',
    topics: 'event, insight, dashboard, visitors, signups, funnel, feature flag, experiment',
  },
  {
    id: 'mixpanel',
    name: 'Mixpanel',
    endpoint: 'https://mcp.mixpanel.com/mcp',
    hot: 'get_projects run_query get_report list_dashboards',
    topics: 'event, funnel, retention, cohort, dashboard, visitors, signups, metric',
  },
  {
    id: 'amplitude',
    name: 'Amplitude',
    everyday: { amplitude: 'the _, _ modulation' },
    endpoint: 'https://mcp.amplitude.com/mcp',
    hot: 'search query_chart get_charts get_dashboard',
    topics: 'event, chart, dashboard, funnel, retention, cohort, experiment',
  },
  {
    id: 'axiom',
    name: 'Axiom',
    endpoint: 'https://mcp.axiom.co/mcp',
    hot: 'querydataset querymetrics',
    topics: 'log, trace, event, dataset, monitor, dashboard',
  },
  {
    id: 'algolia',
    name: 'Algolia',
    endpoint: 'https://mcp.algolia.com/mcp',
    scopeSets: { read: ['public'], write: [] },
    noWrites: true,
    topics: 'index, search, analytics, query, recommendation',
  },
])

/**
 * Databases come before analytics, and the catalog keeps that order. Its lookup returns the first
 * entry with a given id, so a repeated id would hide the later one.
 */
export const DATA = [...DATABASES, ...ANALYTICS]
