/*
 * Puts a plan brief into words, once for the ear and once for the screen. planDaySpoken picks a
 * single short line, and planDayCard then builds the text, sections and chips around it. The card
 * takes that line as input, so it must be made first; the card uses it to leave out what was
 * already said. Nothing here changes the brief.
 */
import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import type { PlanCard } from '../../../shared/daily/plan/plan-card.ts'
import { looksSecret } from '../../../shared/redaction/redact.ts'
import { wordCount, wordsOf } from '../../../shared/speech/word-count.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listWords } from '../../../shared/util/words.ts'
import { timeText } from '../../connectors/local/answers/time-words.ts'
import type { BriefProject, PlanBrief } from './brief.ts'
import type { PlanItem } from './items.ts'

/** A longer line is hard to follow by ear. */
const SPOKEN_WORDS = 24
const CHIPS_MAX = 4
/** A longer chip would be cut, and is submitted as it reads. */
const CHIP_MAX_CHARS = 80
const GOALS_MAX = 6
const OPEN_MAX = 4

/**
 * Goes by the machine's local hour: 4 to 11 is morning, 12 to 17 afternoon, and the rest, such as
 * 18:00 or 03:30, gets the neutral word.
 */
const greeting = (now: number): string => {
  const hour = new Date(now).getHours()
  if (hour >= 4 && hour < 12) return 'Morning.'
  return hour >= 12 && hour < 18 ? 'Afternoon.' : 'Okay.'
}

const plain = (text: string): string => stripEmDashes(oneLine(text))

/** An item's text as the end of a sentence. */
const endingOf = ({ text }: PlanItem): string =>
  text.replace(/^(?!I\b)\p{Lu}(?=\p{Ll}|\s)/u, (letter) => letter.toLowerCase())

const whereOf = ({ projectName }: PlanItem): string => (projectName ? ` in ${projectName}` : '')

/**
 * Starts with a space so that it can be appended directly: 0 gives nothing, 1 gives " One more
 * below." and 3 gives " 3 more below."
 */
const moreOf = (count: number, where: string): string =>
  count === 0 ? '' : ` ${count === 1 ? 'One' : count} more ${where}.`

const offerOf = ({ byJarn }: PlanItem): string => (byJarn ? 'Want me to take it?' : '')

/** What Jarn says of the plan. */
export function planDaySpoken({ items, onlyStale, thin, focusNote }: PlanBrief, now: number): string {
  const hi = greeting(now)
  const [top, ...others] = items
  // Tested before thin, so a brief with only stale items gets this line even if it is thin too.
  if (onlyStale)
    return `${hi} Nothing pressing today. The older open items are on the card, if you want to clear any.`
  if (thin || !top)
    return `${hi} I don't have much to go on yet. What's the one thing you most want to get done today?`
  // "Ship the form" in the project shop becomes "First up in shop: ship the form".
  const first = `First up${whereOf(top)}: ${endingOf(top)}`
  const short = `First up: ${endingOf(top)}`
  const tail = moreOf(others.length, 'on the card')
  // Ordered from the fullest line to the barest, since the first one that fits is spoken. If they
  // have 31, 26 and 19 words, the third wins. A new candidate must therefore stand before the
  // shorter ones.
  const candidates = [
    ...(focusNote ? [`${hi} ${focusNote} ${first}${tail}`, `${hi} ${focusNote} ${short}`] : []),
    // People nearby may hear a key or a password.
    ...(looksSecret(top.why) ? [] : [`${hi} ${first} ${top.why}${tail}`]),
    `${hi} ${first}${tail}`,
    `${hi} ${short}${tail}`,
    `${hi} ${short}`,
  ].map(plain)
  // When even the barest line is too long, its first 24 words are spoken. That last candidate is
  // there in every case, so at(-1) finds one.
  return (
    candidates.find((line) => wordCount(line) <= SPOKEN_WORDS) ??
    wordsOf(candidates.at(-1)!).slice(0, SPOKEN_WORDS).join(' ')
  )
}

/** Begins with what is said, so that the page does not say the card's opening as well. */
function openingOf({ items: [top, ...others] }: PlanBrief, spoken: string): string {
  // The item's text goes through plain here because the spoken line did too; otherwise a dash or
  // line break could hide the match. The stale line names no item, so the top one is added below
  // it as "New #1".
  if (!top || spoken.includes(plain(endingOf(top)))) return spoken
  const first = `New #1${whereOf(top)}: ${endingOf(top)} ${top.why}${moreOf(others.length, 'below')}`
  return `${spoken}\n\n${plain(first)}`
}

/**
 * Only the row values go through plain; the title and labels are used as given.
 */
const specOf = (title: string, rows: [label: string, value: string][]): PlanCard['sections'][number] => ({
  text: '',
  visual: { kind: 'spec', title, rows: rows.map(([label, value]) => ({ label, value: plain(value) })) },
})

/**
 * The index counts from 0 and is shown from 1, matching the numbered list in the card's text.
 */
function projectSection({ projectName, standing, open, goal, next }: BriefProject, index: number) {
  const guess = goal?.inferred ? ' (my guess, tell me if that is wrong)' : ''
  return specOf(`${index + 1}. ${projectName}`, [
    ['Where it stands', standing],
    ["What's open", open.slice(0, OPEN_MAX).join('; ') || 'Nothing open'],
    ['Next goal', goal ? `${goal.text}${guess}` : 'No goal saved yet. What are you going for here?'],
    ['Next step', next ? `${next.text} ${next.why} ${offerOf(next)}` : 'Nothing open.'],
  ])
}

/**
 * The calendar is named only if there is one, so the card does not claim to have looked in it.
 * Each gap gets its own line.
 */
function thinText({ gaps, hasCalendar }: PlanBrief, spoken: string): string {
  const places = ['recent projects on this Mac', 'open tasks', 'saved goals']
  if (hasCalendar) places.push('your calendar')
  return [
    ...[spoken, ''],
    `I looked for ${listWords(places)}, and found nothing recent enough to plan from.`,
    ...gaps,
    'Tell me what you are working on, or open the project folder, and I will build the plan from that.',
  ].join('\n')
}

/** The plan as the island shows it. */
export function planDayCard(brief: PlanBrief, spoken: string): PlanCard {
  const { items, projects, thin, focusNote, savedGoals, events, gaps } = brief
  // A thin plan ends here, without sections or chips, even if the brief holds goals or events.
  if (thin) return { text: thinText(brief, spoken), sections: [], chips: [] }
  const [top] = items
  // The top item's ask comes first, so it survives the cut to four chips. It may also be a
  // project's next step, which the Set below reduces to one chip; missing asks become empty
  // strings and are filtered out there.
  const asks = [top, ...projects.map(({ next }) => next)].map((item) => item?.ask ?? '')
  // The top item stands in the text, and those of the projects in their sections.
  const others = items.slice(1).filter(({ projectId }) => !projectId)
  // The empty strings become blank lines between paragraphs, and the final trim removes any left
  // at the end. A top item without a project gets its own line, as no numbered entry would show
  // it.
  const lines = [
    ...[openingOf(brief, spoken), ''],
    ...(focusNote && !spoken.includes(focusNote) ? [focusNote, ''] : []),
    ...gaps.flatMap((gap) => [gap, '']),
    ...(top && !top.projectId && projects.length > 0
      ? [`Before anything else: ${top.text} ${offerOf(top)}`.trim(), '']
      : []),
    ...projects.map(
      ({ projectName, next }, index) => `${index + 1}. ${projectName}: ${next?.text ?? 'nothing open'}`,
    ),
  ]
  return {
    text: stripEmDashes(lines.join('\n').trim()),
    sections: [
      ...projects.map(projectSection),
      ...(others.length > 0
        ? [
            specOf(
              'Also open',
              others.map(({ text, why }, index) => [`${index + 1}`, `${text} ${why}`]),
            ),
          ]
        : []),
      ...(savedGoals.length > 0
        ? [
            specOf(
              'Your saved goals',
              savedGoals.slice(0, GOALS_MAX).map((goal, index) => [`Goal ${index + 1}`, goal]),
            ),
          ]
        : []),
      ...(events.length > 0
        ? [
            specOf(
              'Today on your calendar',
              events.map(({ allDay, start, title }) => [allDay ? 'All day' : timeText(start), title]),
            ),
          ]
        : []),
    ],
    chips: [...new Set(asks)].filter((ask) => ask && ask.length <= CHIP_MAX_CHARS).slice(0, CHIPS_MAX),
  }
}
