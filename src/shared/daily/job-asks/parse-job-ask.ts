import { wantsExplanation } from '../../asks/ask-shapes.ts'
import { imperativeOf } from '../../asks/imperative.ts'
import { stripLeadFiller, stripRequestWords } from '../../asks/lead-ins.ts'
import { splitWhen } from '../../asks/times/when.ts'
import { hasVerbHead } from '../../asks/verbs.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { presentFields } from '../../util/present.ts'
import { capitalised } from '../../util/words.ts'
import type { FolderTrigger, JobSchedule, JobTrigger } from '../job-wording.ts'
import type { JobCommand, JobRefKind } from '../scheduled-job.ts'
import { parseCron } from '../schedules/cron.ts'
import {
  parseOnceClockAt,
  parseOnceDelayMs,
  parseSchedule,
  withColonTimes,
} from '../schedules/schedule-phrases.ts'
import { extensionsOf } from './file-kinds.ts'

const MAX_ASK_CHARS = 2000
/** No schedule is longer: "every monday, wednesday and friday at half past nine in the morning". */
const MAX_SCHEDULE_WORDS = 14

const JOB = phrase`(?:(?:scheduled|recurring|repeating|automatic) )?(?:jobs?|routines?|automations?)|scheduled tasks?`
const ONE_JOB = phrase`(?:(?:scheduled|recurring) )?(?:job|routine|automation)|scheduled task`
const NAMES_JOB_RE = phrase`\b(?:${JOB})\b`

/** Whether the words name a job as such. "Pause it" may be about anything. */
export const namesJob = (text: string): boolean => NAMES_JOB_RE.test(text)

const LIST = [
  phrase`^(?:(?:what|which) (?:are|is)|what's|list|show(?: me)?|see|check|read(?: me)?)(?: all)?(?: of)? my ${JOB}$`,
  phrase`^(?:list|show(?: me)?) (?:all )?(?:the |my )?(?:scheduled|recurring) (?:jobs|tasks)$`,
  phrase`^(?:what|which|how many|any) ${JOB} (?:do I have|have I (?:got|set up)|are (?:scheduled|set up|on))(?: now| right now)?$`,
  phrase`^(?:do I have|have I got) any ${JOB}$`,
  phrase`^(?:what have I|what did I|what do I have) scheduled(?: with you)?$`,
]

const VERBS: Record<string, JobRefKind> = {
  pause: 'pause',
  stop: 'pause',
  suspend: 'pause',
  'turn off': 'pause',
  'switch off': 'pause',
  disable: 'pause',
  resume: 'resume',
  unpause: 'resume',
  restart: 'resume',
  'turn on': 'resume',
  'turn back on': 'resume',
  'switch on': 'resume',
  're-enable': 'resume',
  reenable: 'resume',
  enable: 'resume',
  keep: 'confirm',
  run: 'run',
  delete: 'delete',
  remove: 'delete',
  cancel: 'delete',
  drop: 'delete',
  scrap: 'delete',
  'get rid of': 'delete',
}

const verbKind = (verb: string): JobRefKind => VERBS[verb.toLowerCase()] ?? 'delete'

const VERB = phrase`(?<verb>${Object.keys(VERBS)})`
const NOW = phrase`(?: (?:now|right now|again|for now|once|please))*`
/** A verb alone is not enough: "run the tests" is no command to a job that runs the tests every night. */
const ABOUT_JOB = [
  phrase`^${VERB} (?:(?:doing|running) )?(?<ref>it|this|that|this one|that one)${NOW}$`,
  phrase`^${VERB} (?<ref>(?!all\b|both\b|every\b).{0,100}?\b${ONE_JOB})${NOW}$`,
  phrase`^${VERB} (?<ref>(?:the|my|that) ${ONE_JOB} (?:that|which|for|about|called|named) .{2,100})$`,
]
/** "Turn the mail job back on" */
const PARTED = phrase`^(?<verb>turn|switch) (?<ref>it|that|.{0,100}?\b${ONE_JOB})(?<way> off| on| back on)${NOW}$`
const APPLY = phrase`^(?:(?:yes|yeah|yep|sure|go ahead(?: and)?)[, ]*)?do (?:the|that) (?:rename|move)(?: (?:for|of) (?<ref>.{2,100}))?${NOW}$`
const AGREED = phrase`^(?:yes|yeah|yep|sure|great|good|perfect|nice|looks good)[,.! ]+(?:please )?(?=keep )`

const SCHEDULE_HEAD = phrase`
  ^(?:every|each|daily|nightly|hourly|weekdays|weekends|weekly|from|mon|tue|wed|thu|fri|sat|sun|on|in|at|today|tomorrow|tonight|this|next|cron|noon|midnight|\d)`
const CRON_LEAD = phrase`^(?:on )?(?:the )?(?:schedule|cron)(?: schedule| expression)? `

/** Verbs of standing orders that are too rare in other asks, or are nouns there. */
const ORDER = phrase`
  ^(?:let me know|brief|notify|alert|warn|ping|monitor|report|prepare|triage|process|collect|count|water|dim|wake|
  track|back up|email|text|message|draft|log|look|see if|make sure)\b`
/** A reminder that repeats is a job; a single one is a timer or an item of the system's Reminders. */
const REMINDER = phrase`^(?:remind me|(?:tell|ping) me(?= to\b)|(?:set|create|add|make)(?: me)? an? (?:(?:recurring|repeating|daily|weekly) )?reminder(?: for me)?)\b`
const ABOUT_WHAT = phrase`\b(?:to|that|about)\b`
/** Timers, single reminders, alarms and appointments have their own places. */
const REMINDS = phrase`
  ^(?:(?:ping|alert|tell|notify) me (?:to|that|about)\b|(?:remind|wake) me\b|call with\b|
  (?:set|add|create|make|schedule|book|put|start|plan|arrange|reserve)\b.*\b(?:timers?|alarms?|reminders?|meetings?|events?|appointments?|
  calls?|calendar|tables?|flights?|tickets?|rooms?|lunch|dinner|party|block|slot|stand-?up|sync|countdown)\b)`
/** What follows a time in a remark or a question: "every morning I forget my keys", "tomorrow at 9, am I free?" */
const NO_ORDER = phrase`
  ^(?:I|I'm|I've|I'll|my|our|the|a|an|it|it's|its|there|there's|he|she|we|we're|you|you're|they|this|that|these|those|is|are|am|was|
  were|do (?:I|we|you|they)|does|did|has|have|had|should|will|would|can|what|what's|when|where|who|who's|why|how|how's|
  which|and|but|or|of|until|till|to|for|from|is)\b`
const ASKS_OF_HABITS = phrase`\b(?:how|what|when|where|which|who|why|whether)\b`
/** "Play a song for each day", "show my spending every month": the period belongs to the question. */
const TRAILING_ORDER = phrase`
  ^(?:check|summari[sz]e|brief|scan|triage|clean|tidy|back up|organi[sz]e|sort|monitor|watch|update|sync|run|email|send|
  read me|give me|tell me|let me know|review|prepare|draft|count|look|collect|empty|archive|rename|move|report|open|play)\b`

/** "Check my mail, and every evening plan my day" would need a second job. */
const SECOND_SCHEDULE = phrase`\b(?:and|then) (?:every|each) (?:other )?(?:day|morning|afternoon|evening|night|hour|week|month|year|(?:mon|tues|wednes|thurs|fri|satur|sun)day)`
/** "Open the daily", "email the team that lunch is every friday": the schedule belongs to the words before it. */
const UNFINISHED = phrase`^\S+$|\b(?:a|an|the|my|your|our|and|or|with|that|is|are|was|of|to|for|from|at|like|called)$`
const SAYS_SOMETHING = phrase`^(?:email|send|message|text|tell|let)\b.* (?:that|saying)\b`
/** "Check flights Monday to Friday" asks about these days. */
const ONLY_RANGE = phrase`^(?:from )?[a-z]+(?: to | through | ?- ?)[a-z]+$`

const JOB_LEAD = phrase`
  ^(?:set up|create|make|add|schedule|start|give me|I want|I need)(?: me)? an? (?:new )?(?:daily |weekly |hourly |nightly )?${ONE_JOB}
  (?: (?:to|that|which|for|where you)|[:,])? `

/** "A routine that summarises my mail" is to summarise it. */
const inBaseForm = (order: string, said: string): string =>
  order === said
    ? said
    : order.replace(/^(\w+?)s\b/, (word, verb: string) => (hasVerbHead(`${verb} it`) ? verb : word))

const tidyTask = (text: string): string =>
  stripRequestWords(stripLeadFiller(text.replace(/^[\s,:;.–—-]+|^then\b/gi, '')))

interface Reading {
  /** The text can only be about a job, so that a rare verb is no reason for doubt. */
  isExplicit?: boolean
  mayRemind?: boolean
}

function isOrder(task: string, { isExplicit, mayRemind }: Reading): boolean {
  if (task.length < 3 || SECOND_SCHEDULE.test(task)) return false
  if (REMINDER.test(task)) return mayRemind === true
  const command = imperativeOf(task)
  if (REMINDS.test(task) || NO_ORDER.test(command)) return false
  return isExplicit || hasVerbHead(command) || ORDER.test(command)
}

function scheduleOf(said: string, now: number): JobSchedule | null {
  const text = withColonTimes(said.toLowerCase().replace(/[\s,:;–—-]+$/, ''))
  const recurring = parseSchedule(text)
  if (recurring) return recurring
  const expr = text.replace(CRON_LEAD, '')
  if (expr !== text) return parseCron(expr) && { kind: 'cron', expr }
  const [, delay] = /^in (.+)$/.exec(text) ?? []
  const delayMs = delay ? parseOnceDelayMs(delay) : null
  const when = delay ? null : splitWhen(text.replace(',', ''))
  const at = delayMs === null ? when && parseOnceClockAt(when, now) : now + delayMs
  return at === null ? null : { kind: 'once', at: new Date(at).toISOString() }
}

const create = (ask: string, trigger: JobTrigger): JobCommand => ({ kind: 'create', draft: { ask, trigger } })

/** "Every weekday at nine, summarise my mail", with or without the comma. */
function scheduleFirst(
  said: string,
  now: number,
  { isExplicit = false, mayRemind }: Reading,
): JobCommand | null {
  if (!SCHEDULE_HEAD.test(said)) return null
  const words = said.split(' ')
  for (let at = Math.min(words.length - 1, MAX_SCHEDULE_WORDS); at > 0; at--) {
    const schedule = scheduleOf(words.slice(0, at).join(' '), now)
    if (!schedule) continue
    const task = tidyTask(words.slice(at).join(' '))
    const isApart = /[,:;–—-]$/.test(words[at - 1]!)
    const isSingle = schedule.kind === 'once'
    return isOrder(task, { isExplicit: isExplicit && isApart, mayRemind: mayRemind && !isSingle })
      ? create(task, { kind: 'clock', schedule })
      : null
  }
  return null
}

/** "Summarise my mail every weekday at nine". A single run is no job here: "book a table at 8" is about the table. */
function scheduleLast(said: string, reading: Reading): JobCommand | null {
  const words = said.split(' ')
  for (let at = Math.max(1, words.length - MAX_SCHEDULE_WORDS); at < words.length; at++) {
    const when = words.slice(at).join(' ')
    const schedule = parseSchedule(when)
    if (!schedule) continue
    const task = tidyTask(words.slice(0, at).join(' ').replace(/,$/, ''))
    if (UNFINISHED.test(task)) return null
    const { isExplicit, mayRemind } = reading
    const command = imperativeOf(task)
    const isPlain = !ASKS_OF_HABITS.test(task) && !SAYS_SOMETHING.test(command) && !ONLY_RANGE.test(when)
    const isMeant = isExplicit || mayRemind || (TRAILING_ORDER.test(command) && isPlain)
    return isMeant && isOrder(task, reading) ? create(task, { kind: 'clock', schedule }) : null
  }
  return null
}

/** "Remind me each Monday to send my timesheet", with the schedule in any place. */
function reminder(said: string, now: number): JobCommand | null {
  const text = said.replace(REMINDER, 'remind me')
  if (!text.startsWith('remind me ')) {
    const order = scheduleFirst(said, now, { mayRemind: true })
    if (order?.kind !== 'create' || !REMINDER.test(order.draft.ask)) return null
    const { ask, trigger } = order.draft
    return create(ask.replace(REMINDER, 'remind me'), trigger)
  }
  const words = text.split(' ')
  const about = words.findIndex((word) => ABOUT_WHAT.test(word))
  const schedule = about > 2 ? parseSchedule(words.slice(2, about).join(' ')) : null
  if (schedule) return create(`remind me ${words.slice(about).join(' ')}`, { kind: 'clock', schedule })
  return about === 2 ? scheduleLast(text, { mayRemind: true }) : null
}

const LANDS = phrase`
  (?:lands?|arrives?|appears?|shows? up|comes? in|turns? up|drops?|downloads?|finish(?:es)? downloading|
  (?:is|are|gets?|get) (?:downloaded|saved|added|put|dropped|moved|placed|created))`
const NEW_FILE = phrase`
  (?:something(?: new)?|anything|(?:(?:an?|any|some|the|every|each|another) )?(?:new )?(?:(?<label>\.?\w+(?: \w+)?) )??(?:files?|downloads?)|
  (?:an?|any|some|every|each|another) (?:new )?(?<kind>\.?\w+(?: \w+)?)|(?:new )?(?<kinds>\.?\w+s))`
const PLACE = phrase`(?:in|into|to|on|inside) (?:my |the )?`
const KNOWN_FOLDER = phrase`downloads|desktop|documents|pictures|movies|music`
const WHOLE_KNOWN_FOLDER = phrase`^${KNOWN_FOLDER}$`
const FOLDER = phrase`(?<folder>"[^"]{1,300}"|${KNOWN_FOLDER}(?![\w/\\])|(?:~|[a-z]:\\|/|${KNOWN_FOLDER}[/\\])[^\s,]*|[^,]{1,100}?(?= folder\b|,|$))(?: folder\b)?`
const WHEN_FILE = phrase`^(?:when(?:ever)?|each time|every time|any time|as soon as|once|if) ${NEW_FILE} ${LANDS} ${PLACE}${FOLDER}`
/** Tells a file in a folder from an email in an inbox and a message on the screen. */
const IN_FOLDER = phrase`\b(?:files?|folder)\b|["~/\\]|\b(?:${KNOWN_FOLDER})$`
/** The path may have spaces. */
const PATH_BEFORE_COMMA = phrase`(?<= )(?:~|[a-z]:\\|/)[^",]*(?=,)`
const FILE_LAST = phrase`^(?<task>.{3,}?),? (?=(?:when(?:ever)?|each time|every time|as soon as) )`

/** Returns null for what is no file. */
function folderTrigger({ 0: matched, groups = {} }: RegExpExecArray): FolderTrigger | null {
  const kind = groups.label ?? groups.kind ?? groups.kinds?.replace(/s$/, '')
  const extensions = kind ? extensionsOf(kind) : []
  const isExtension = kind !== undefined && extensions.includes(kind.toLowerCase())
  if (!isExtension && !IN_FOLDER.test(matched)) return null
  const label = isExtension ? kind.toUpperCase() : kind
  const folder = groups.folder!.replace(/^"|"$/g, '').trim()
  return {
    kind: 'folder',
    folder: WHOLE_KNOWN_FOLDER.test(folder) ? capitalised(folder.toLowerCase()) : folder,
    ...presentFields({ label, extensions }),
  }
}

const isTask = (text: string): boolean => hasVerbHead(imperativeOf(text)) || ORDER.test(text)

/** "When a PDF lands in Downloads, rename it by its title", in either order. */
function fileJob(said: string): JobCommand | null {
  const first = WHEN_FILE.exec(said)
  if (first) {
    const rest = said.slice(first[0].length)
    const task = tidyTask(rest)
    const isMeant = isTask(task) || (rest.startsWith(',') && task && !NO_ORDER.test(task))
    const quoted = said.replace(PATH_BEFORE_COMMA, '"$&"')
    if (!isMeant && quoted !== said) return fileJob(quoted)
    const trigger = isMeant && folderTrigger(first)
    return trigger ? create(task, trigger) : null
  }
  const [lead, task = ''] = FILE_LAST.exec(said) ?? []
  const last = lead === undefined ? null : WHEN_FILE.exec(said.slice(lead.length))
  if (!last || lead!.length + last[0].length < said.length) return null
  const trigger = isTask(task) && folderTrigger(last)
  return trigger ? create(tidyTask(task), trigger) : null
}

function steering(said: string): JobCommand | null {
  if (LIST.some((pattern) => pattern.test(said))) return { kind: 'list' }
  const apply = APPLY.exec(said)
  if (apply) return { kind: 'apply', ref: apply.groups!.ref ?? '' }
  const text = said.replace(AGREED, '')
  const parted = PARTED.exec(text)?.groups
  if (parted) return { kind: verbKind(`${parted.verb}${parted.way}`), ref: parted.ref! }
  for (const pattern of ABOUT_JOB) {
    const groups = pattern.exec(text)?.groups
    if (groups) return { kind: verbKind(groups.verb!), ref: groups.ref! }
  }
  return null
}

interface ParseOptions {
  now?: number
  /** The planner wrote the text to make a job. */
  isPlanned?: boolean
}

/** Reads an ask that makes, lists or steers jobs. Returns null for any other, and for a schedule that is not kept. */
export function parseJobAsk(
  ask: string,
  { now = Date.now(), isPlanned = false }: ParseOptions = {},
): JobCommand | null {
  if (ask.length > MAX_ASK_CHARS || wantsExplanation(ask)) return null
  const said = stripRequestWords(stripLeadFiller(ask))
  const steered = steering(said)
  if (steered) return steered
  const order = inBaseForm(said.replace(JOB_LEAD, ''), said)
  const isExplicit = isPlanned || order !== said
  return (
    reminder(said, now) ??
    fileJob(order) ??
    scheduleFirst(order, now, { isExplicit }) ??
    scheduleLast(order, { isExplicit: order !== said })
  )
}
