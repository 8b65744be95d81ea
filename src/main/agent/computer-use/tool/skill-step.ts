import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { fill, fillDeep, parameterNames, type SkillParams } from '../../../app-knowledge/skill-cards/fill.ts'
import {
  type SkillCard,
  type SkillRung,
  type SkillVerb,
  verbRef,
} from '../../../app-knowledge/skill-cards/skill-card.ts'
import type { SkillReceipt } from '../../../app-knowledge/skill-cards/skill-ledger.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'

const PARAMETER_MAX = 4000
/** Such a value cannot turn the command that it is typed into into another one. */

export interface SkillDeps {
  cards(): readonly SkillCard[]
  /** The parameters of a card that Jarn knows by itself. */
  knownParams(cardId: string, given: { team?: string }): SkillParams
  record(ref: string, receipt: SkillReceipt): void
}

/** The actions of one verb of a skill card, with their parameters filled in. */
export interface SkillActions {
  /** Under this name the ledger counts it. */
  ref: string
  card: SkillCard
  verb: SkillVerb
  actions: unknown
}

const refused = (why: string): ToolReceipt => ({
  ok: false,
  error: 'bad_input',
  out: `${why}; nothing was pressed`,
})

/** The parameters that a step gives to a skill or an app's command. */
export function givenParams(raw: unknown): Record<string, string> {
  const entries = Object.entries(asObject(raw) ?? {}).map(([name, value]) => [
    name,
    trimmedText(typeof value === 'number' ? String(value) : value, PARAMETER_MAX),
  ])
  return Object.fromEntries(entries.filter(([, value]) => value))
}

/** A way that leads through another tool is left to the planner, so that it passes that tool's own checks. */
function otherStep(rung: Exclude<SkillRung, { channel: 'keys' }>, params: SkillParams): string | null {
  if (rung.channel === 'link') {
    const url = fill(rung.url, params, 'url')
    return url && `open target "${url}"`
  }
  const { tool, action, target, text } = rung
  const parts = [target, text].map((each) => (each === undefined ? '' : fill(each, params, 'text')))
  if (parts.includes(null)) return null
  const labelled = parts.map((part, at) => part && ` ${['target', 'text'][at]} "${part}"`)
  return `${tool}${action ? ` action ${action}` : ''}${labelled.join('')}`
}

/** Returns what a step with a skill presses and types, or the receipt when it presses nothing. */
export function skillActions({ step }: ToolRunContext, skills: SkillDeps): SkillActions | ToolReceipt {
  // The verb may come with its parameters, as the Situation lists it.
  const [, cardId = '', verbName = ''] =
    /^([^/]*)\/?(\w*)/.exec(trimmedText(step.input.skill).toLowerCase()) ?? []
  const card = skills.cards().find(({ id }) => id === cardId)
  const verb = card && Object.entries(card.verbs).find(([name]) => name === verbName)?.[1]
  if (!card || !verb) return refused(`no skill is called "${verbRef(cardId, verbName)}"`)
  const given = givenParams(step.input.params)
  const params = { ...skills.knownParams(card.id, given), ...given }
  for (const rung of verb.rungs) {
    if (rung.channel === 'keys') {
      const template = [...rung.do, ...(rung.expect ? [{ expect: rung.expect }] : [])]
      const actions = fillDeep(template, params)
      if (actions) return { ref: verbRef(cardId, verbName), card, verb, actions }
      continue
    }
    const other = otherStep(rung, params)
    if (other)
      return { ok: false, error: 'other_tool', out: `nothing was pressed; plan this step instead: ${other}` }
  }
  return refused(`this skill needs the params ${parameterNames(verb.rungs).join(', ')}`)
}
