/*
 * Gives tools for Wise's exchange rates, balances and transfers. Balances and transfers belong to
 * a profile, so both begin with `choose`, which returns at least one profile or throws. Balances
 * may cover several profiles and read them side by side; transfers cover one and move through its
 * list by offset. The exchange rate needs no profile.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { definedFields, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { DAY_MS, DAYS_PROP, daysOf, LIMIT_PROP, limitOf, pick, queryOf, textOf } from './arguments.ts'
import { COUNT_PAGE_SIZE, countedRows, readPages } from './counted-pages.ts'
import {
  type FinanceApi,
  FinanceKeySession,
  type FinanceSessionDeps,
  type FinanceTool,
} from './finance-session.ts'

/**
 * Bounds the balance requests when no profile is named, as each profile costs one.
 */
const MAX_PROFILES = 3
const TRANSFER_KEYS =
  'id status sourceValue sourceCurrency targetValue targetCurrency reference created'.split(' ')
const PROFILE_PROP = textProperty('"business" or "personal", or the id of a profile.')

/**
 * A profile as `choose` returns it: the id consists of digits only, which matters because
 * `balances` writes it straight into a path, and the type is in lower case.
 */
interface Profile {
  id: string
  type: string
  name?: string
}

/**
 * Looks for a whole name first, on the profile and then in its details, and only then joins a
 * first and last name, with the details again before the profile. A lone first name 'Ann' gives
 * 'Ann' without a trailing space. With no name anywhere the result is empty.
 */
function nameOf(profile: JsonObject): string {
  const details = asObject(profile.details) ?? {}
  const person = ({ firstName, lastName }: JsonObject) =>
    [textOf(firstName), textOf(lastName)].filter(Boolean)
  const names = [profile.fullName, profile.businessName, details.name].map((name) => textOf(name))
  return (
    names.find(Boolean) ?? [person(details), person(profile)].find(({ length }) => length)?.join(' ') ?? ''
  )
}

/** Chooses the profile that an ask names, or those that it most likely means. */
async function choose(
  { get }: FinanceApi,
  which: string,
  all: boolean,
  signal: AbortSignal | undefined,
): Promise<Profile[]> {
  // A profile without an id gets the text 'undefined' here, which the digits check at the end of
  // the chain drops.
  const profiles = objectsOf(await get('/v2/profiles', signal))
    .map((profile) => ({
      id: String(profile.id),
      type: textOr(profile.type, '').toLowerCase(),
      ...presentFields({ name: nameOf(profile) }),
    }))
    .filter(({ id }) => /^\d+$/.test(id)) as Profile[]
  const [first] = profiles
  if (!first) throw new ToolFailure('This Wise key sees no profiles.')
  if (which) {
    // Type and id are compared in one step, so 'Business' and an id both work. When several
    // profiles share the type, the first one is taken.
    const found = profiles.find(({ id, type }) => [id, type].includes(which.toLowerCase()))
    if (!found) throw new ToolFailure(`This Wise key has no ${which} profile.`)
    return [found]
  }
  // With no profile named, `all` decides: the first three in Wise's order, or a single one, with a
  // business profile preferred to whichever comes first.
  return all ? profiles.slice(0, MAX_PROFILES) : [profiles.find(({ type }) => type === 'business') ?? first]
}

const exchangeRate: FinanceTool = {
  listed: readTool('exchange_rate', {
    title: 'Wise exchange rate',
    description: "Wise's exchange rate between two currencies right now.",
    properties: {
      source: textProperty('The three-letter code of the currency to change, like USD.'),
      target: textProperty('The three-letter code of the currency to get, like EUR.'),
    },
    required: ['source', 'target'],
  }),
  async run({ get }, args, signal) {
    // Upper case comes before the check, so 'usd' is accepted as USD while 'US' or 'dollar' is
    // refused without a request.
    const [source, target] = [args.source, args.target].map((code) => textOf(code, 10).toUpperCase())
    if (![source, target].every((code) => /^[A-Z]{3}$/.test(code!)))
      throw new ToolFailure('Give two three-letter currency codes, like USD and EUR.')
    const rates = objectsOf(await get(`/v1/rates${queryOf({ source, target })}`, signal))
    return { rates: rates.map((rate) => pick(rate, ['source', 'target', 'rate', 'time'])) }
  },
}

/**
 * A reserved amount of 0 becomes undefined and is left out. A balance of 0 is kept, since it does
 * not pass through the `||`.
 */
function balanceOf({ currency, amount, reservedAmount }: JsonObject) {
  const reserved = asObject(reservedAmount)?.value
  return definedFields({ currency, amount: asObject(amount)?.value, reserved: reserved || undefined })
}

const balances: FinanceTool = {
  listed: readTool('balances', {
    title: 'Wise balances',
    description: 'How much money is in Wise, in each currency. Use for "what is my Wise balance".',
    properties: { profile: PROFILE_PROP },
  }),
  async run(api, args, signal) {
    const profiles = await choose(api, textOf(args.profile, 40), true, signal)
    // The `map` starts the requests for all chosen profiles at once. The results keep the order of
    // the profiles, and one failed request fails the whole tool.
    const read = profiles.map(async ({ id, type, name }) => {
      const rows = objectsOf(await api.get(`/v4/profiles/${id}/balances?types=STANDARD`, signal))
      return { profile: type, ...(name && { name }), balances: rows.map(balanceOf) }
    })
    return { profiles: await Promise.all(read) }
  },
}

const transfers: FinanceTool = {
  listed: readTool('transfers', {
    title: 'Wise transfers',
    description:
      'Wise transfers, newest first: amounts, currencies, status, reference and date. With `days` it also counts them.',
    properties: { profile: PROFILE_PROP, days: DAYS_PROP, limit: LIMIT_PROP },
  }),
  async run(api, args, signal) {
    // The `false` asks for a single profile, and `choose` throws rather than return none, which is
    // what the `profile!` below relies on.
    const [profile] = await choose(api, textOf(args.profile, 40), false, signal)
    const [days, limit] = [daysOf(args), limitOf(args)]
    // A count needs large pages to cover the period; a plain listing asks for no more rows than it
    // will show.
    const size = days ? COUNT_PAGE_SIZE : limit
    const createdDateStart = days ? new Date(api.now() - days * DAY_MS).toISOString() : undefined
    const { rows, isCut } = await readPages(0, days !== undefined, async (offset) => {
      const query = queryOf({ profile: profile!.id, limit: size, offset, createdDateStart })
      const page = objectsOf(await api.get(`/v1/transfers${query}`, signal))
      // A full page may have more behind it, and a shorter one is the last. With a size of 10, ten
      // rows at offset 0 lead to offset 10, and nine rows end the list.
      const next = page.length >= size ? offset + size : undefined
      return { rows: page.map((transfer) => pick(transfer, TRANSFER_KEYS)), next }
    })
    const read = { what: 'transfers', rows, read: rows.length, isCut, limit }
    // The type is returned because the profile may have been chosen without the user naming one.
    return { profile: profile!.type, ...countedRows({ ...read, counted: days ? { days } : undefined }) }
  },
}

export const WISE_TOOLS = [exchangeRate, balances, transfers]

export class WiseSession extends FinanceKeySession {
  constructor(deps: FinanceSessionDeps) {
    super(deps, { name: 'Wise', tools: WISE_TOOLS })
  }
}
