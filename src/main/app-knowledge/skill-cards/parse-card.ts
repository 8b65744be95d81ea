/*
 * Turns raw data into skill cards, or into an error text that starts with the place of the fault.
 * readCard checks the card and passes each verb to parseVerb, which passes each rung to parseRung.
 * They throw through check at the first fault, and parseCard turns the throw into a result, so one
 * card reports one error. Results are put together from the fields read here, so a field that no
 * reader knows does not reach the card.
 */
import { EFFECTS, isOneOf, LOOP_TOOL_NAMES } from '../../../shared/loop/plan/vocabulary.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { SKILL_STATUSES, type SkillCard, type SkillRung, type SkillVerb, verbRef } from './skill-card.ts'

/**
 * One to 40 characters. With no "/" allowed, the id and the verb in a verbRef can't run into each
 * other.
 */
const ID_RE = /^[a-z\d][a-z\d-]{0,39}$/
/**
 * No doubled or trailing "_", so splitting a name at "_" in searchCards gives no empty words.
 * Lower case only, because the ledger lowers its keys and would merge names that differ in case.
 */
const VERB_RE = /^[a-z][a-z\d]*(?:_[a-z\d]+)*$/
const SCHEME_RE = /^[a-z][a-z\d+.-]*$/
/** A link with one of these could open any page or file. */
const SHARED_SCHEMES = ['http', 'https', 'file']
const URL_SCHEME = /^([a-z][a-z\d+.-]*):/i

/** Reads an action list of the computer tool, and says why it is refused. */
export type ParseActions = (raw: unknown) => { ok: true } | { ok: false; error: string }

const isText = (value: unknown): value is string => typeof value === 'string'
const isMissing = (value: unknown): value is undefined => value === undefined
const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)

/**
 * The assertion type narrows the checked value for the lines after the call. TypeScript accepts
 * this only from a function whose type is declared, so an untyped arrow function would not do.
 */
function check(isValid: boolean, error: string): asserts isValid {
  if (!isValid) throw new Error(error)
}

function optionalList(value: unknown, error: string): string[] | undefined {
  check(isMissing(value) || isTextList(value), error)
  return value
}

function optionalText(value: unknown, error: string): string | undefined {
  check(isMissing(value) || isText(value), error)
  return value
}

function parseRung(raw: unknown, where: string, parseActions: ParseActions): SkillRung {
  const rung = asObject(raw)
  check(rung !== null, `${where}: not an object`)
  const { channel, url, tool, action, target, text } = rung
  const expect = asObject(rung.expect) ?? undefined
  // The raw value is checked, not the one read above: a text or number would have become undefined
  // there and would pass as missing. The wrapping list makes it an action that parseActions can
  // judge.
  check(isMissing(rung.expect) || parseActions([{ expect: rung.expect }]).ok, `${where}: bad expect`)
  switch (channel) {
    case 'link':
      check(isText(url) && URL_SCHEME.test(url), `${where}: link needs a url`)
      return definedFields({ channel, url, expect })
    case 'keys': {
      const parsed = parseActions(rung.do)
      // The message is built before check runs, also on success, where it is thrown away.
      // `parsed.ok ||` is there so that the compiler allows reading the error.
      check(parsed.ok, `${where}: ${parsed.ok || parsed.error}`)
      return definedFields({ channel, do: rung.do as JsonObject[], expect })
    }
    case 'tool':
      check(isOneOf(LOOP_TOOL_NAMES, tool), `${where}: unknown tool`)
      return definedFields({
        channel,
        tool,
        action: optionalText(action, `${where}: bad action`),
        target: optionalText(target, `${where}: bad target`),
        text: optionalText(text, `${where}: bad text`),
      })
    default:
      throw new Error(`${where}: unknown channel`)
  }
}

function parseVerb(raw: unknown, where: string, schemes: readonly string[], parseActions: ParseActions) {
  const verb = asObject(raw)
  check(verb !== null, `${where}: bad verb`)
  const { does, effect, status, composes, rungs } = verb
  check(isText(does) && does.trim() !== '', `${where}: no does`)
  check(isOneOf(EFFECTS, effect), `${where}: bad effect`)
  check(isOneOf(SKILL_STATUSES, status), `${where}: bad status`)
  const never = optionalList(verb.never, `${where}: bad never`)
  const requires = optionalText(verb.requires, `${where}: bad requires`)
  check(isMissing(composes) || typeof composes === 'boolean', `${where}: bad composes`)
  check(Array.isArray(rungs) && rungs.length > 0, `${where}: no rungs`)
  const parsed = rungs.map((rung, at) => {
    const place = `${where}#${at}`
    const read = parseRung(rung, place, parseActions)
    // The exclamation marks hold because parseRung has tested a link with the same pattern. Other
    // channels give false, which passes the check below. "http" can't pass, since readCard refuses
    // it as a declared scheme.
    const scheme = read.channel === 'link' && URL_SCHEME.exec(read.url)![1]!.toLowerCase()
    check(
      !scheme || scheme === 'https' || schemes.includes(scheme),
      `${place}: undeclared scheme ${scheme || ''}`,
    )
    return read
  })
  const read: SkillVerb = { does, effect, status, rungs: parsed }
  // A `composes` of false ends up like a missing one, as the type knows only true.
  return definedFields({ ...read, never, requires, composes: composes ? (true as const) : undefined })
}

function readCard(raw: unknown, parseActions: ParseActions): SkillCard {
  const card = asObject(raw)
  check(card !== null, 'card: not an object')
  const { id, app, params } = card
  check(isText(id) && ID_RE.test(id), 'card: bad id')
  check(isText(app) && app.trim() !== '', `${id}: no app`)
  const list = (field: string) => optionalList(card[field], `${id}: bad ${field}`)
  const lists = {
    apps: list('apps'),
    bundles: list('bundles'),
    link_schemes: list('link_schemes'),
    hazards: list('hazards'),
    notes: list('notes'),
  }
  const schemes = lists.link_schemes ?? []
  check(
    schemes.every((scheme) => SCHEME_RE.test(scheme) && !SHARED_SCHEMES.includes(scheme)),
    `${id}: bad link scheme`,
  )
  const described = asObject(params) ?? undefined
  // Null or a list of numbers counts as bad, not as missing. The comparison with true turns an
  // undefined `described` into a plain false.
  check(
    isMissing(params) || (described && Object.values(described).every(isText)) === true,
    `${id}: bad params`,
  )
  // Verbs that are missing or not an object become an empty list and are reported as "no verbs".
  const verbs = Object.entries(asObject(card.verbs) ?? {})
  check(verbs.length > 0, `${id}: no verbs`)
  return definedFields({
    id,
    app: app.trim(),
    ...lists,
    params: described as Record<string, string> | undefined,
    verbs: Object.fromEntries(
      verbs.map(([name, verb]) => {
        const where = verbRef(id, name)
        // The name is tested before the body, so a bad name is what gets reported when both are
        // wrong.
        check(VERB_RE.test(name), `${where}: bad verb`)
        return [name, parseVerb(verb, where, schemes, parseActions)]
      }),
    ),
  })
}

export function parseCard(
  raw: unknown,
  parseActions: ParseActions,
): { ok: true; card: SkillCard } | { ok: false; error: string } {
  try {
    return { ok: true, card: readCard(raw, parseActions) }
  } catch (error) {
    // This also catches what parseActions itself may throw, so one card can't stop loadCards.
    return { ok: false, error: (error as Error).message }
  }
}

/** Reads the cards. A bad one is left out, and so is the second of one id. */
export function loadCards(
  raws: readonly unknown[],
  parseActions: ParseActions,
): { cards: SkillCard[]; errors: string[] } {
  // Keeps the order of the input. A card that failed does not take up its id, so a later valid
  // card with the same id still gets in.
  const cards = new Map<string, SkillCard>()
  const errors: string[] = []
  for (const raw of raws) {
    const parsed = parseCard(raw, parseActions)
    if (!parsed.ok) errors.push(parsed.error)
    else if (cards.has(parsed.card.id)) errors.push(`${parsed.card.id}: duplicate`)
    else cards.set(parsed.card.id, parsed.card)
  }
  return { cards: [...cards.values()], errors }
}
