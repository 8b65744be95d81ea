/*
 * Matches skill cards against running applications and against a goal in words, and writes cards
 * out as text. skillIndex asks cardCovers about the running applications and puts open cards
 * first, searchCards ranks cards by points, and cardText gives one card in full. The index and the
 * full text both describe verbs through verbLine, so a verb looks the same in either. No state is
 * kept between calls, and the given cards are not changed.
 */
import type { SkillRow } from '../../../shared/loop/situation.ts'
import { normName } from '../../../shared/ranking/letter-bag.ts'
import { wordsOf } from '../../../shared/ranking/words.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { plainAppName } from '../for-ask/tools/front-tool.ts'
import { parameterNames } from './fill.ts'
import { type SkillCard, type SkillVerb, verbRef } from './skill-card.ts'

const WORD_MIN = 3
const PART_MIN = 4
/**
 * A word that names the application outweighs two words that merely occur in verb names. At three
 * such words the scores tie, and the order of the cards decides.
 */
const NAME_POINTS = 3

interface RunningApp {
  name: string
  bundle?: string
}

/** "draw_line(from, to), change", and "suspect" when it kept failing. */
function verbLine(name: string, { effect, status, rungs }: SkillVerb): string {
  // Taken from the texts of all rungs, not from the card's params, and named once each in order of
  // first appearance.
  const params = parameterNames(rungs)
  const call = params.length > 0 ? `${name}(${params.join(', ')})` : name
  return `${call}, ${effect}${status === 'suspect' ? ', suspect: it failed lately' : ''}`
}

/** A version may follow the id, as in "com.autodesk.AutoCAD2027". Further letters make it another application's. */
const isBundle = (running: string, id: string): boolean =>
  running.startsWith(id) && !/^[a-z]/.test(running.slice(id.length))

/** "Adobe Photoshop 2026" is Photoshop. A bundle id is the same in every language. */
export function cardCovers(
  { app, apps = [], bundles = [] }: SkillCard,
  { name, bundle = '' }: RunningApp,
): boolean {
  // Without a bundle the name alone decides. Bundles are lowered on both sides because isBundle
  // looks for a-z only: after the id "com.adobe.photoshop", "other" is refused while "2027" or
  // ".beta" passes.
  const running = plainAppName(name)
  return (
    [app, ...apps].some((each) => plainAppName(each) === running) ||
    bundles.some((each) => isBundle(bundle.toLowerCase(), each.toLowerCase()))
  )
}

export function isCardNamed({ id, app, apps = [] }: SkillCard, text: string): boolean {
  // The spaces at both ends let a name match whole words only, also at the start or end of the
  // text.
  const words = ` ${normText(text)} `
  return [id, app, ...apps].some((name) => words.includes(` ${normText(name)} `))
}

/** One row for each card, those of running applications first. */
export function skillIndex(cards: readonly SkillCard[], runningApps: readonly RunningApp[]): SkillRow[] {
  const rows = cards.map((card) => ({
    id: card.id,
    app: card.app,
    open: runningApps.some((running) => cardCovers(card, running)),
    verbs: Object.entries(card.verbs).map(([name, verb]) => verbLine(name, verb)),
  }))
  // The sort is stable, so within the open and the closed cards the given order stays.
  return rows.toSorted((one, other) => Number(other.open) - Number(one.open))
}

/**
 * The length is that of the contained text, so a three-letter word must equal a name to count.
 */
const isPartOf = (one: string, other: string): boolean => one.length >= PART_MIN && other.includes(one)

/** The cards that fit a goal, best first: by the application's name, else by a word of a verb. */
export function searchCards(cards: readonly SkillCard[], query: string): SkillCard[] {
  const words = wordsOf(query)
    .map(normName)
    .filter((word) => word.length >= WORD_MIN)
  const scored = cards.map((card) => {
    const names = [card.id, card.app, ...(card.apps ?? [])].map(normName)
    // "draw_line" gives "draw" and "line"; a query word must equal one of them.
    const verbWords = new Set(Object.keys(card.verbs).flatMap((name) => name.split('_')))
    const pointsOf = (word: string) =>
      names.some((name) => name === word || isPartOf(word, name) || isPartOf(name, word))
        ? NAME_POINTS
        : Number(verbWords.has(word))
    return { card, score: words.reduce((sum, word) => sum + pointsOf(word), 0) }
  })
  return scored
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .map(({ card }) => card)
}

const quoted = (label: string, text?: string): string => (text ? ` ${label} "${text}"` : '')

/** The card as a text for the planner. */
export function cardText(card: SkillCard): string {
  const { id, app, apps = [], params = {}, hazards = [], notes = [] } = card
  const described = Object.entries(params).map(([name, description]) => `${name} = ${description}`)
  // Only tool rungs get a line of their own. Parameters of link and keys rungs still show, because
  // verbLine collects them from every rung.
  const verbs = Object.entries(card.verbs).flatMap(([name, verb]) => [
    `- ${verbLine(name, verb)}: ${verb.does}${verb.requires ? ` (requires: ${verb.requires})` : ''}${
      verb.never?.length ? ` (never: ${verb.never.join(', ')})` : ''
    }`,
    ...verb.rungs.flatMap((rung) =>
      rung.channel === 'tool'
        ? [
            `    ${rung.tool}${rung.action ? ` ${rung.action}` : ''}${rung.target ? ` target ${rung.target}` : ''}${quoted('text', rung.text)}`,
          ]
        : [],
    ),
  ])
  return [
    `skill card ${id} (${[app, ...apps].join(', ')}): use a verb as a computer step with input {"skill":"${verbRef(id, '<verb>')}","params":{...}}`,
    ...(described.length > 0 ? [`params: ${described.join('; ')}`] : []),
    ...verbs,
    ...hazards.map((hazard) => `hazard: ${hazard}`),
    ...notes.map((note) => `note: ${note}`),
  ].join('\n')
}
