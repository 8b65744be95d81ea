/*
 * Words a timeline entry as a short sentence that ends in a chip: a prefix saying what was done
 * and a label for what was touched. detectTargetChip finds the tool first, since its name can
 * become part of the label, and chipText then tries ways to split the title, from the most exact
 * to a plain cut near the end. verbPhrase puts the first word into the form that suits the
 * category and status. Titles it has no verb for still get a wording.
 */
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import type { TimelineEntry } from './entries.ts'
import { detectTool, type TimelineTool } from './tools.ts'

/**
 * A row holds the base, past and gerund forms in that order, split by spaces, and semicolons part
 * the rows. A row with a form missing would put undefined into sentences, which the assertions
 * below hide from the type check.
 */
const VERBS = new Map(
  `add added adding; audit audited auditing; build built building; check checked checking;
  choose chose choosing; clean cleaned cleaning; connect connected connecting; create created creating;
  define defined defining; deploy deployed deploying; design designed designing; document documented documenting;
  draft drafted drafting; enable enabled enabling; explore explored exploring; finish finished finishing;
  fix fixed fixing; implement implemented implementing; improve improved improving; install installed installing;
  keep kept keeping; lock locked locking; make made making; merge merged merging; migrate migrated migrating;
  move moved moving; plan planned planning; prepare prepared preparing; publish published publishing;
  refactor refactored refactoring; remove removed removing; rename renamed renaming; replace replaced replacing;
  research researched researching; review reviewed reviewing; rewrite rewrote rewriting; run ran running;
  send sent sending; set set setting; ship shipped shipping; split split splitting; store stored storing;
  summarize summarized summarizing; switch switched switching; test tested testing; tighten tightened tightening;
  update updated updating; upgrade upgraded upgrading; use used using; validate validated validating;
  verify verified verifying; write wrote writing`
    .split(';')
    .map((row) => {
      const [base, past, gerund] = row.trim().split(/\s+/)
      return [base!, { past: past!, gerund: gerund! }] as const
    }),
)
const PAST_VERBS = new Set([...VERBS.values()].map(({ past }) => past))

/** Words that begin a title with a capital without being a name. */
const PLAIN_FIRST_WORDS = ['Architecture', 'Baseline', 'Initial', 'Project', 'Release', 'Roadmap', 'Security']
PLAIN_FIRST_WORDS.push('Schema', 'Test')

const isVerb = (word: string) => VERBS.has(word.toLowerCase()) || PAST_VERBS.has(word.toLowerCase())

/** What the actor did: "added the login page", "decided to use Postgres" */
export function verbPhrase({ category, status }: TimelineEntry, clause: string): string {
  // An empty clause splits into one empty word, which withRest filters out again.
  const [first = '', ...others] = clause.split(' ')
  const verb = first.toLowerCase()
  const forms = VERBS.get(verb)
  const withRest = (...words: string[]) => [...words, ...others].filter(Boolean).join(' ')

  if (category !== 'cto') {
    if (!clause) return 'completed'
    // Comes before the lookup by base form, so a title already in the past keeps its verb: "Added
    // a cart" becomes "added a cart".
    if (PAST_VERBS.has(verb)) return withRest(verb)
    if (forms) return withRest(forms.past)
    // An unknown first word may be a name and keeps its capital, as in "completed Postgres
    // upgrade". The listed plain words are lowered: "completed security review of the API".
    return withRest('completed', PLAIN_FIRST_WORDS.includes(first) ? verb : first)
  }
  if (status === 'open') return forms ? withRest('suggested', forms.gerund) : withRest('suggested', first)
  if (forms) return withRest('decided to', verb)
  return PAST_VERBS.has(verb) ? withRest('decided:', verb) : withRest('decided on', first)
}

const PREPOSITIONS = 'in|on|with|for|to|from|via|into|using'
/**
 * The head is greedy, so the last preposition that fits wins: "Move data from A to B" gives the
 * tail "B". The tail is one to four words without commas or brackets.
 */
const WITH_TARGET = new RegExp(
  String.raw`^(?<head>.+) (?<preposition>${PREPOSITIONS}) (?<tail>[\w./#@:-]+(?: [\w./#@:-]+){0,3})$`,
)
/**
 * Finds a reference with a hash, a file name or a word with an underscore. File names are tried
 * before underscores, so "habits_v2.sql" is taken whole.
 */
const TOKEN = /#[\w-]{2,}|[\w/-]+\.(?:sql|tsx?|swift|json|md)\b|\b[a-z]+_[a-z]\w*/i
const LABEL_MAX = 36
const TAIL_MAX = 32

export interface TargetChip {
  tool: TimelineTool
  /** What the actor did, up to the chip. */
  prefix: string
  /** What was touched. */
  label: string
}

/**
 * Turns "/r/speed_audit-2.md" into "speed audit 2". An empty path gives an empty string, which
 * lets the caller fall back.
 */
const fileTitle = (path: string) =>
  (path.split(/[/\\]/).at(-1) ?? '').replace(/\.(?:md|txt|json)$/i, '').replace(/[-_]+/g, ' ')

function reportChip(title: string, words: string[], { reportPath = '' }: TimelineEntry, name?: string) {
  // A short title fits in the chip itself. A longer one moves into the prefix, and the label comes
  // from the file name, then the tool, then the last three words.
  if (words.length <= 5 && title.length <= 36)
    return { prefix: 'saved audit report', label: title || 'Audit report' }
  const label = fileTitle(reportPath) || (name ? `${name} audit` : words.slice(-3).join(' '))
  return { prefix: `saved report ${title} in`, label: label || 'Audit report' }
}

function chipText(entry: TimelineEntry, name: string | undefined): Omit<TargetChip, 'tool'> {
  // The tail pattern accepts dots, so a full stop at the end would otherwise land in the label.
  const title = entry.title.replace(/\.+$/, '').trim()
  const words = title.split(' ').filter(Boolean)
  if (entry.category === 'report') return reportChip(title, words, entry, name)

  const { head, preposition, tail } = WITH_TARGET.exec(title)?.groups ?? {}
  if (tail && tail.length <= TAIL_MAX)
    return { prefix: `${verbPhrase(entry, head!)} ${preposition}`, label: tail }

  // "Fix login" splits into "fixed" and "login". Without a leading verb the whole title is the
  // label, as in "completed" and "Roadmap assessed".
  if (words.length <= 4 && title.length <= TAIL_MAX)
    return words.length >= 2 && isVerb(words[0]!)
      ? { prefix: verbPhrase(entry, words[0]!), label: words.slice(1).join(' ') }
      : { prefix: verbPhrase(entry, ''), label: title || name || 'Project' }

  const token = TOKEN.exec(`${title} ${entry.tryAsk ?? ''}`)?.[0]
  if (name || token) {
    // Without a tool name this compares with an empty string, which any token contains, so the
    // token stands alone. With one, a token that already includes the name is not doubled, and
    // others are joined, as in "Supabase · habits_v2.sql".
    const isNamed = token?.toLowerCase().includes(name?.toLowerCase() ?? '')
    return {
      prefix: `${verbPhrase(entry, title)} in`,
      label: isNamed ? token! : [name, token].filter(Boolean).join(' · '),
    }
  }
  // Nothing better was found, so the last words become the label: three from a title of six words
  // or more, otherwise two.
  const tailLength = words.length >= 6 ? 3 : 2
  return {
    prefix: verbPhrase(entry, words.slice(0, -tailLength).join(' ')),
    label: words.slice(-tailLength).join(' '),
  }
}

/** Splits an entry's title into what was done and what it was done to. */
export function detectTargetChip(entry: TimelineEntry): TargetChip {
  const tool = detectTool(entry)
  const { prefix, label } = chipText(entry, tool.name)
  return { tool, prefix, label: ellipsize(label, LABEL_MAX) }
}
