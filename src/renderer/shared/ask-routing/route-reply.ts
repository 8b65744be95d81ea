import {
  ASK_KINDS,
  GUIDE_MODES,
  MEANS_GOALS,
  MEANS_SURFACES,
  MEMORY_GOALS,
  MEMORY_VALUES,
} from '../../../shared/backend/protocol/route-words.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { z } from '../backend/schema.ts'

// The router's reply comes from a model. Each field is validated as a whole, and a malformed one is dropped.

/** Also matches "none". */
const SERVICE_ID = /^[a-z][a-z0-9-]{1,39}$/
/** The programs whose MCP servers an ask can go through. */
const MEANS_CLIENTS = ['claude-code', 'claude-desktop', 'codex', 'cursor']
const MEANS_REASON_MAX = 160

const SYMBOL_RE = /^[A-Z][A-Z0-9.-]{0,9}$/
const COMPANY_MAX = 80
const LOOKUP_QUERY_MAX = 200

const APP_NAME_MAX = 256
const MENU_PATH_MAX = 6
const MENU_ITEM_MAX = 80
const KEY_COMBO = /^(?:(?:cmd|ctrl|alt|shift)\+){0,4}[a-z0-9]{1,14}$/

const ASK_NAME_MAX = 120
const GUIDE_TASK_MAX = 400

const MEMORY_FACT_MAX = 240

const ROUTE_HOST_MODE_MAX = 40
const DELEGATE_GOAL_MAX = 400

/** A text as one line; a longer one is cut, an empty one refused. */
const line = (max: number) =>
  z
    .string()
    .transform((text) => oneLine(text, max))
    .pipe(z.string().min(1))
const optional = <T extends z.ZodType>(schema: T) => schema.optional().catch(undefined)
/** Refuses control characters instead of dropping them. */
const cleanText = z
  .string()
  .regex(/^\P{Cc}*$/u)
  .trim()
const webAddress = z.url({ protocol: /^https?$/ })
const isTrue = z.literal(true)

const IntentMeans = z.object({
  service: z.string().trim().toLowerCase().regex(SERVICE_ID),
  surface: z.enum(MEANS_SURFACES),
  goal: z.enum(MEANS_GOALS),
  client: z.unknown().optional(),
  reason: optional(line(MEANS_REASON_MAX)),
})

/** How to serve an ask that needs one of the user's services. */
interface IntentMeans {
  service: string
  surface: (typeof MEANS_SURFACES)[number]
  goal: (typeof MEANS_GOALS)[number]
  client?: 'claude-code'
  reason?: string
}

/** The ask needs no service. */
const NO_MEANS: Readonly<IntentMeans> = { service: 'none', surface: 'none', goal: 'none' }

function parseIntentMeans(raw: unknown): IntentMeans | undefined {
  const part = IntentMeans.safeParse(raw).data
  if (!part) return undefined
  const { client, ...means } = part
  if ([means.service, means.surface, means.goal].includes('none')) return { ...NO_MEANS }
  if (means.surface !== 'mcp') return means
  // Whichever program has the server, it is reached through this one.
  const known = client === undefined || client === null || MEANS_CLIENTS.some((name) => name === client)
  return known ? { ...means, client: 'claude-code' } : undefined
}

const IntentLookup = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('stock'),
    symbol: z.string().trim().toUpperCase().regex(SYMBOL_RE),
    company: optional(line(COMPANY_MAX)),
  }),
  z.object({
    kind: z.literal('fact'),
    query: z
      .string()
      .transform((text) => oneLine(text))
      .pipe(z.string().min(3).max(LOOKUP_QUERY_MAX)),
  }),
])
/** Something that can be looked up without a model. */
type IntentLookup = z.output<typeof IntentLookup>

const parseIntentLookup = (raw: unknown): IntentLookup | undefined => IntentLookup.safeParse(raw).data

const menuItem = z
  .string()
  .transform((text) => oneLine(text))
  .pipe(z.string().min(1).max(MENU_ITEM_MAX))
const FirstAction = z.discriminatedUnion('type', [
  z.object({ type: z.literal('none') }),
  z.object({ type: z.literal('open_app'), app: line(APP_NAME_MAX) }),
  z.object({ type: z.literal('open_url'), url: webAddress }),
  z.object({ type: z.literal('menu'), path: z.array(menuItem).min(2).max(MENU_PATH_MAX) }),
  z.object({ type: z.literal('key'), keys: z.string().trim().toLowerCase().regex(KEY_COMBO) }),
  z.object({ type: z.literal('screenshot') }),
  z.object({ type: z.literal('settings'), pane: z.string() }),
])
/** An action that can be performed at once. */
type FirstAction = z.output<typeof FirstAction>

/** Whether a name is one of a pane of the system's settings. */
export type IsSettingsPane = (name: string) => boolean

function parseFirstAction(raw: unknown, isSettingsPane: IsSettingsPane): FirstAction | undefined {
  const action = FirstAction.safeParse(raw).data
  return action?.type === 'settings' && !isSettingsPane(action.pane) ? undefined : action
}

const AskRead = z.object({
  kind: z.enum(ASK_KINDS),
  completes: optional(isTrue),
  source: optional(z.object({ url: webAddress, name: optional(line(ASK_NAME_MAX)) })),
  target: optional(z.object({ app: optional(line(APP_NAME_MAX)), name: optional(line(ASK_NAME_MAX)) })),
  first: z.unknown().optional(),
})

/** What kind of ask it is. */
interface AskRead {
  kind: (typeof ASK_KINDS)[number]
  /** With its first action the ask is done. */
  completes?: true
  /** Where the answer is found. */
  source?: { url: string; name?: string }
  /** What the ask is about. */
  target?: { app?: string; name?: string }
  first?: FirstAction
}

export function parseAskRead(raw: unknown, isSettingsPane: IsSettingsPane): AskRead | null {
  const part = AskRead.safeParse(raw).data
  if (!part) return null
  const { kind, completes, source, target } = part
  const first =
    kind === 'answer' || kind === 'converse' ? undefined : parseFirstAction(part.first, isSettingsPane)
  return {
    kind,
    ...(completes && kind === 'open' && { completes }),
    ...(source && (kind === 'look' || kind === 'answer') && { source }),
    ...((target?.app || target?.name) && { target }),
    ...(first && { first }),
  }
}

const RouteGuide = z.object({
  mode: z.enum(GUIDE_MODES),
  task: optional(line(GUIDE_TASK_MAX)),
  continueSession: optional(isTrue),
})
/** How to guide the user through the ask. */
type RouteGuide = z.output<typeof RouteGuide>

const parseRouteGuide = (raw: unknown): RouteGuide | undefined => RouteGuide.safeParse(raw).data

const MemoryIntent = z.object({
  goal: z.enum(MEMORY_GOALS),
  fact: line(MEMORY_FACT_MAX).catch(''),
  value: z.enum(MEMORY_VALUES).exclude(['none']).catch('ask'),
  profile: optional(z.literal('home-city')),
})

/** What to do with what Jarn remembers. */
type MemoryIntent =
  | { op: 'read' | 'change' | 'forget'; fact: string }
  | { op: 'save'; fact: string; value: 'ask' | 'screen' | 'answer'; profile?: 'home-city' }

function parseMemoryIntent(raw: unknown): MemoryIntent | undefined {
  const part = MemoryIntent.safeParse(raw).data
  if (!part) return undefined
  const { goal, fact, ...saving } = part
  if (goal !== 'save') return { op: goal === 'look' ? 'read' : goal, fact }
  return fact ? { op: goal, fact, ...saving } : undefined
}

const agent = cleanText.pipe(z.string().regex(/^[a-z0-9][a-z0-9.-]{0,39}$/))
const RouteHost = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('terminal'), agent }),
  z.object({
    kind: z.literal('app'),
    agent,
    app: cleanText.pipe(z.string().min(1).max(APP_NAME_MAX)),
    mode: optional(cleanText.pipe(z.string().min(1).max(ROUTE_HOST_MODE_MAX))),
  }),
])
/** Where a coding agent is to run. */
type RouteHost = z.output<typeof RouteHost>

const parseRouteHost = (raw: unknown): RouteHost | undefined => RouteHost.safeParse(raw).data

const RouteAgent = z
  .object({
    name: z.enum(['claude-code', 'codex']),
    mode: z.enum(['open', 'build', 'message']),
    project: cleanText.pipe(z.string().max(80)).nullish(),
    newProject: z.boolean().nullish(),
  })
  .transform(({ project, newProject, ...rest }) => ({
    ...rest,
    ...(project && { project }),
    ...(newProject && { newProject }),
  }))
/** The coding agent that the ask is for. */
type RouteAgent = z.output<typeof RouteAgent>

const parseRouteAgent = (raw: unknown): RouteAgent | undefined => RouteAgent.safeParse(raw).data

const RouteDelegate = z.union([
  isTrue.transform((): { goal: string; needsProject?: boolean } => ({ goal: '' })),
  z.object({
    goal: z
      .string()
      .nullish()
      .transform((goal) => oneLine(goal ?? '', DELEGATE_GOAL_MAX)),
    /** Whether the work belongs in one of the user's projects. */
    needsProject: optional(z.boolean()),
  }),
])
/** The ask goes to the background; `goal` is empty when it is the ask itself. */
type RouteDelegate = z.output<typeof RouteDelegate>

const parseRouteDelegate = (raw: unknown): RouteDelegate | undefined => RouteDelegate.safeParse(raw).data

/** What an ask is and how to serve it. */
export interface Route {
  means?: IntentMeans
  lookup?: IntentLookup
  read?: AskRead
  guide?: RouteGuide
  memory?: MemoryIntent
  host?: RouteHost
  agent?: RouteAgent
  delegate?: RouteDelegate
}

export function parseRoute(reply: Record<string, unknown>, isSettingsPane: IsSettingsPane): Route {
  return {
    means: parseIntentMeans(reply.means),
    lookup: parseIntentLookup(reply.lookup),
    read: parseAskRead(reply.read, isSettingsPane) ?? undefined,
    guide: parseRouteGuide(reply.guide),
    memory: parseMemoryIntent(reply.memory),
    host: parseRouteHost(reply.host),
    agent: parseRouteAgent(reply.agent),
    delegate: parseRouteDelegate(reply.delegate),
  }
}
