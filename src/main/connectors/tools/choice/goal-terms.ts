import { wordSet } from '../../../../shared/util/words.ts'
import type { ConnectorTool } from '../../contract/tool.ts'

const GOAL_STOP = wordSet(
  `the a an and or of to in on for with from by is are was be it its my me our your i we you what whats which who when
  where how can could would please tell give show about any all this that do does did have has there jarn user asked
  assistant voice their`,
)
const MAX_DESCRIPTION_TERMS = 40
/** Holds that many terms, also in a text with many stop words. */
const DESCRIPTION_CHARS = 600

function stem(word: string): string {
  if (word.length > 5 && word.endsWith('ing')) return word.slice(0, -3)
  return word.length > 3 && word.endsWith('s') && !word.endsWith('ss') ? word.slice(0, -1) : word
}

/** The words of a text that can tell one tool from another. */
export const termsOf = (text: string): string[] =>
  (text.toLowerCase().match(/[a-z\d]{2,}/g) ?? []).filter((word) => !GOAL_STOP.has(word)).map(stem)

/** Words that many tools share. They tell less than the word for a thing. */
const COMMON_TERMS = new Set(
  termsOf(`search find lookup look query list get read fetch open check see create add new make put save update edit
    change modify move set delete remove cancel use latest recent newest last next today tomorrow week month day time
    user team id name`),
)

/** People rarely use the words of the tools. Each line holds words that stand for one another in an ask. */
const RELATED = `
  mail email inbox mailbox message thread newsletter unread
  mail email reply respond answer draft compose send write forward
  calendar event meeting meetings appointment schedule agenda availability free busy call standup lunch dinner
  issue ticket bug task todo item story
  document doc page note notes wiki article spec
  spreadsheet sheet table row record base
  file folder attachment pdf drive photo picture image document
  file contract lease agreement receipt scan deck slides presentation
  order sale purchase checkout
  payment charge transaction payout invoice revenue money paid earned income balance bill cash
  customer client contact person people company lead account phone
  project board sprint cycle roadmap milestone
  repository repo code branch
  pull merge request pr mr
  deploy deployment release build pipeline
  error crash exception alert incident outage issue
  chat conversation dm channel message
  visitor traffic visit pageview signup metric insight analytics stats
  transcript recording summary note meeting
  search find lookup look query
  create add new make book schedule remind file log put save
  update edit change modify rename move reschedule assign complete finish done close mark set save
  delete remove cancel trash archive clear
  latest recent newest last today
  team member user colleague`
  .trim()
  .split('\n')
  .map((line) => new Set(termsOf(line)))

export interface ScoredTool {
  name: string
  score: number
  write: boolean
}

type RankedFields = Pick<ConnectorTool, 'name' | 'service' | 'description' | 'write'>

/**
 * Ranks tools by the words that they share with a goal, and leaves out those that share none. A word of the same
 * meaning counts half.
 */
export function scoreToolsForGoal<Tool extends RankedFields>(
  goal: string,
  tools: readonly Tool[],
  bonusOf: (tool: Tool) => number = () => 0,
): ScoredTool[] {
  const terms = [...new Set(termsOf(goal))].map((term) => ({
    term,
    weight: COMMON_TERMS.has(term) ? 0.5 : 1,
    related: new Set(RELATED.filter((group) => group.has(term)).flatMap((group) => [...group])),
  }))
  return tools
    .map((tool) => {
      const { name, service, description, write } = tool
      const own = termsOf(name.startsWith(`${service}_`) ? name.slice(service.length + 1) : name)
      const described = termsOf(description.slice(0, DESCRIPTION_CHARS)).slice(0, MAX_DESCRIPTION_TERMS)
      const scores = terms.map(({ term, weight, related }) => {
        const isRelated = (word: string) => related.has(word)
        if (own.includes(term)) return 2 * weight
        if (described.includes(term) || own.some(isRelated)) return weight
        return described.some(isRelated) ? weight / 2 : 0
      })
      const score = scores.reduce((sum, each) => sum + each, 0)
      return { name, write, score: score + bonusOf(tool) }
    })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || Number(a.write) - Number(b.write))
}
