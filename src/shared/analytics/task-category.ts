/** The task categories, each with its family. */
const TASK_CATEGORY_FAMILY = {
  email: 'communicate',
  messaging: 'communicate',
  meetings: 'communicate',
  calendar: 'organize',
  notes_tasks: 'organize',
  files: 'organize',
  window_layout: 'organize',
  documents: 'create',
  spreadsheets: 'create',
  design: 'create',
  writing: 'create',
  code: 'create',
  finance: 'business',
  analytics: 'business',
  teach: 'learn',
  explain: 'learn',
  research: 'learn',
  quick_answer: 'learn',
  browse: 'computer',
  apps: 'computer',
  settings: 'computer',
  shopping: 'everyday',
  media: 'everyday',
  smalltalk: 'everyday',
  other: 'other',
} as const
/**
 * Derived from the table, so a new row there extends this type and, through its value, the
 * families.
 */
type TaskCategory = keyof typeof TASK_CATEGORY_FAMILY
type Family = (typeof TASK_CATEGORY_FAMILY)[TaskCategory]

/**
 * The values that taskCategoryFields accepts as a source. Their order here is not the precedence:
 * resolveTaskCategory tries keywords before the app.
 */
const CATEGORY_SOURCES = ['router', 'route', 'app', 'keywords', 'none'] as const
type CategorySource = (typeof CATEGORY_SOURCES)[number]

/** A type alias, since analytics properties are plain records. */
export type TaskCategoryFields = {
  task_category: TaskCategory
  task_family: Family
  task_category_source: CategorySource
}

export interface FrontApp {
  bundle?: string
  name?: string
}

/** Inverts a table of categories and their words into a table by word. */
const byWord = (table: Partial<Record<TaskCategory, string>>): ReadonlyMap<string, TaskCategory> =>
  new Map(
    Object.entries(table).flatMap(([category, words]) =>
      words.split(' ').map((word) => [word, category as TaskCategory] as const),
    ),
  )

/** By the connected service's id. */
const SERVICE_CATEGORY = byWord({
  email: 'mail gmail outlook',
  messaging: 'slack messages discord contacts',
  meetings: 'granola zoom',
  calendar: 'calendar',
  documents: 'notion google microsoft',
  notes_tasks: 'obsidian notes todoist linear atlassian',
  code: 'github vercel appstoreconnect googleplay supabase',
  finance: 'stripe brex mercury quickbooks xero wave freshbooks ramp wise square paddle polar',
  shopping: 'shopify',
  media: 'music spotify',
  research: 'maps',
  analytics: 'posthog mixpanel',
})

/**
 * Keys are compared with the whole trimmed, lowercase route, so they must be lowercase, and
 * 'git-read' needs its own entry beside 'git'. A word listed under two categories would get the
 * later one.
 */
const ROUTE_CATEGORY = byWord({
  calendar: 'calendar plan-day timer',
  files: 'file-find local-transfer',
  window_layout: 'workspace',
  teach: 'teach coach tour',
  explain: 'explain',
  smalltalk: 'smalltalk',
  quick_answer: 'chat quick-answer memory-answer memory judgment personal-data',
  analytics: 'data-answer',
  research: 'web-search',
  browse: 'page-read',
  code: 'git git-read gh-read repo debug offer-real-fix',
  notes_tasks: 'save set-goal',
  apps: 'local-open local-close open surface',
})

/**
 * The order of the pairs matters, because firstMatch stops at the first pattern that fits.
 */
type Patterns = readonly (readonly [TaskCategory, RegExp])[]

/** Categories by reason, for routes that don't imply one. */
const REASON_CATEGORY: Patterns = [
  ['quick_answer', /^(?:arithmetic|clock)$/],
  ['media', /^(?:play-music|media-transport)$/],
  ['window_layout', /^window-tile$/],
  ['settings', /^keyboard$/],
  ['code', /^(?:dev-server|open-localhost|agent-delegation|debug-|direct-supabase)/],
  ['research', /^web-search/],
  ['analytics', /analytics/],
]

/** The first match wins: an ask to open the notes is about notes, not about apps. */
const KEYWORDS: Patterns = [
  ['window_layout', /\b(?:tile|side by side|split screen|arrange (?:my )?windows|full ?screen|workspace)\b/],
  ['explain', /\b(?:explain|what(?:'s| is) (?:an?|the difference)|how does .+ work)\b/],
  ['teach', /\b(?:teach me|walk me through|step by step|show me how)\b/],
  ['email', /\b(?:e-?mails?|inbox|gmail|outlook|reply to (?:.+ )?mail)\b/],
  ['messaging', /\b(?:slack|imessage|text message|whatsapp|telegram|discord|dm|send (?:a )?message)\b/],
  ['meetings', /\b(?:zoom|google meet|teams call|meeting notes|join (?:(?:the|my) )?(?:call|meeting))\b/],
  ['calendar', /\b(?:calendar|schedule|meeting|appointment|remind me|reminder|free time|free slot|busy)\b/],
  ['spreadsheets', /\b(?:spreadsheet|excel|google sheets?|numbers app|csv|pivot)\b/],
  ['notes_tasks', /\b(?:to-?do|task list|notes?|notion|obsidian|linear|jira|ticket)\b/],
  ['documents', /\b(?:google docs?|word doc|document|pdf|keynote|slides?|powerpoint|presentation)\b/],
  ['finance', /\b(?:invoice|stripe|revenue|payout|bank|expense|budget|quickbooks|payment)\b/],
  ['analytics', /\b(?:analytics|signups?|posthog|mixpanel|dashboard|metrics|conversion|traffic)\b/],
  ['shopping', /\b(?:buy|order|add to cart|amazon|checkout|price of|cheapest|shop for)\b/],
  ['media', /\b(?:play|pause|skip|song|music|spotify|playlist|youtube|podcast|volume)\b/],
  ['research', /\b(?:search for|search the web|look up|google it|find out|news|weather|research)\b/],
  ['browse', /\b(?:website|web ?page|tab|browser|url|go to .*\w\.(?:com|org|io|dev|ai))\b/],
  ['files', /\b(?:files?|folders?|finder|downloads|rename|zip|unzip)\b/],
  [
    'settings',
    /\b(?:settings|preferences|wi-?fi|bluetooth|dark mode|brightness|display|battery|notifications)\b/,
  ],
  [
    'code',
    /\b(?:code|repo|git|github|commit|deploy|build|bug|terminal|npm|xcode|vs ?code|cursor|codex|function|api)\b/,
  ],
  ['design', /\b(?:figma|design|logo|mock-?ups?|wireframes?|canva|photoshop|sketch)\b/],
  ['writing', /\b(?:write|draft|rewrite|proofread|essay|blog post|caption|tweet)\b/],
  ['smalltalk', /^(?:hi|hey|hello|thanks|thank you|good morning|good night|how are you)\b/],
  ['apps', /\b(?:open|launch|quit|close) (?:the )?\p{L}+(?: app)?$/u],
]

/**
 * Tested against the lowercase bundle id, mostly as plain substrings. Short words need bounds:
 * \btv$ accepts 'com.apple.tv', and \bword\b keeps '1password' out of documents.
 */
const BUNDLE_CATEGORY: Patterns = [
  ['email', /mail|outlook|spark|superhuman/],
  ['messaging', /slack|mobilesms|whatsapp|telegram|discord|signal|wechat/],
  ['meetings', /zoom|facetime|teams|webex/],
  ['calendar', /ical|calendar|fantastical/],
  ['spreadsheets', /excel|numbers/],
  ['notes_tasks', /notes|obsidian|reminders|todoist|linear|evernote|things/],
  ['design', /figma|sketch|photoshop|illustrator|canva/],
  ['code', /xcode|vscode|todesktop|jetbrains|terminal|iterm|github|sublime/],
  ['documents', /\bword\b|pages|keynote|powerpoint|preview|acrobat|notion/],
  ['media', /music|spotify|podcasts|quicktime|vlc|photos|\btv$/],
  ['settings', /systempreferences|systemsettings/],
  ['files', /finder|explorer/],
  ['browse', /safari|chrome|firefox|edgemac|msedge|brave|thebrowser|\bopera/],
]

/**
 * Used when the bundle id gives no category. Display names differ from ids, so Messages is found
 * here as 'messages' but above as 'mobilesms'. The bounds around 'arc' keep it from matching
 * inside 'search'.
 */
const NAME_CATEGORY: Patterns = [
  ['email', /mail|outlook|spark|superhuman/],
  ['messaging', /slack|messages|whatsapp|telegram|discord|signal/],
  ['meetings', /zoom|facetime|teams|webex/],
  ['calendar', /calendar/],
  ['spreadsheets', /excel|numbers|sheets/],
  ['notes_tasks', /notes|obsidian|reminders|todoist|linear|evernote/],
  ['design', /figma|sketch|photoshop|illustrator|canva/],
  ['code', /xcode|visual studio|cursor|terminal|iterm|github/],
  ['documents', /\bword\b|pages|keynote|powerpoint|preview|acrobat|notion/],
  ['media', /music|spotify|podcasts|quicktime|vlc|photos/],
  ['settings', /settings|preferences/],
  ['files', /finder|explorer/],
  ['browse', /safari|chrome|firefox|edge|brave|\barc\b|\bopera/],
]

/** Only the start of a longer ask is classified. */
const ASK_MAX = 1000

/**
 * The earliest pair wins, not the earliest word in the text: 'tile my mail' gives window_layout
 * because that pair precedes email. The patterns must not have the g flag, since test() would then
 * remember its position between calls.
 */
const firstMatch = (patterns: Patterns, text: string) =>
  patterns.find(([, pattern]) => pattern.test(text))?.[0]

/**
 * Takes unknown because both the router's answer and a stored record may hold anything. 'Notes
 * tasks' and 'notes-tasks' both become 'notes_tasks'.
 */
function normalizeTaskCategory(category: unknown): TaskCategory | undefined {
  if (typeof category !== 'string') return undefined
  const name = category
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
  // An own-key check, so that inherited names such as 'constructor' do not pass as categories.
  return Object.hasOwn(TASK_CATEGORY_FAMILY, name) ? (name as TaskCategory) : undefined
}

/**
 * Returns undefined when the route says nothing definite, which lets resolveTaskCategory go on to
 * the ask's words.
 */
function categoryFromRoute(route = '', reason = ''): TaskCategory | undefined {
  const way = route.trim().toLowerCase()
  const why = reason.trim().toLowerCase()
  // The service id is the part of the reason before the first hyphen: 'gmail-search' gives
  // 'gmail', hence email. The '-analytics' ending is tested first, so 'stripe-analytics' counts as
  // analytics rather than finance. An unknown service ends the lookup here with undefined.
  if (way === 'connector')
    return why.endsWith('-analytics') ? 'analytics' : SERVICE_CATEGORY.get(why.split('-', 1)[0]!)
  if (way.startsWith('recipe:')) return 'code'
  // Reasons count for these two routes only. 'local-open' with 'clock' gives quick_answer, while
  // with 'safari' no reason fits and the route table gives apps. 'engine2' has no entry in that
  // table, so without a fitting reason it yields undefined.
  const byReason = way === 'local-open' || way === 'engine2' ? firstMatch(REASON_CATEGORY, why) : undefined
  return byReason ?? ROUTE_CATEGORY.get(way)
}

function categoryFromKeywords(ask = ''): TaskCategory | undefined {
  // The patterns are written in lowercase with straight apostrophes and single spaces, so the ask
  // is brought to that form. Without this, 'What’s the difference' would miss the explain pattern.
  const words = ask.slice(0, ASK_MAX).toLowerCase().replaceAll('’', "'").replace(/\s+/g, ' ')
  // Punctuation at the edges would defeat the anchored patterns. 'Please quit the Clock app.'
  // matches the apps pattern, which must reach the end, only once its full stop is gone.
  return firstMatch(KEYWORDS, words.replace(/^[\s\p{P}]+|[\s\p{P}]+$/gu, ''))
}

/**
 * The bundle id is tried against its whole table before the name is looked at. An app with the id
 * 'com.example.x' and the name 'Numbers' is therefore classified by its name.
 */
function categoryFromApp({ bundle = '', name = '' }: FrontApp = {}): TaskCategory | undefined {
  return (
    firstMatch(BUNDLE_CATEGORY, bundle.trim().toLowerCase()) ??
    firstMatch(NAME_CATEGORY, name.trim().toLowerCase())
  )
}

/**
 * Looks the family up from the category, so the two cannot disagree in a result.
 */
const fieldsOf = (category: TaskCategory, source: CategorySource): TaskCategoryFields => ({
  task_category: category,
  task_family: TASK_CATEGORY_FAMILY[category],
  task_category_source: source,
})

/**
 * Any fact may be missing; with none at all the result is 'other' from source 'none'.
 */
export interface TaskFacts {
  /** The category that the router gave. */
  router?: unknown
  route?: string
  reason?: string
  ask?: string
  app?: FrontApp
}

/** Classifies an ask. Its words take precedence over the app in front. */
export function resolveTaskCategory({ router, route, reason, ask, app }: TaskFacts): TaskCategoryFields {
  // The key order is the precedence, since Object.entries keeps it. Each key is also reported as
  // the source, so it must be one of CATEGORY_SOURCES; the cast below would hide a mismatch.
  const sources = {
    router: () => normalizeTaskCategory(router),
    route: () => categoryFromRoute(route, reason),
    keywords: () => categoryFromKeywords(ask),
    app: () => categoryFromApp(app),
  }
  for (const [source, resolve] of Object.entries(sources)) {
    // Called one at a time, so later sources are not evaluated once one has answered. The router
    // value 'gardening' is no category, so the route 'connector' with 'gmail-search' decides:
    // email, by 'route'.
    const category = resolve()
    if (category) return fieldsOf(category, source as CategorySource)
  }
  return fieldsOf('other', 'none')
}

/** The category fields of a record that may have none. */
export function taskCategoryFields(
  record: { task_category?: unknown; task_category_source?: unknown } = {},
): TaskCategoryFields | Record<string, never> {
  // An unusable category gives an empty record, so spreading the result in askEndProps adds no
  // fields.
  const category = normalizeTaskCategory(record.task_category)
  if (!category) return {}
  // Any family in the record is ignored and derived again.
  return fieldsOf(
    category,
    CATEGORY_SOURCES.find((source) => source === record.task_category_source) ?? 'none',
  )
}
