/*
 * Recognises short asks for an exchange rate, a price or the weather and turns them into a fixed
 * search query. The text is first normalised, which gives an empty string for anything unsuitable,
 * and no pattern accepts that. The three kinds are then tried in turn, and the first query wins.
 * The patterns are anchored to the whole ask, so extra words usually mean no result, which is
 * null. asksLocalWeather shares the normalising and the weather pattern.
 */
import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

const SAID_MAX = 120
const CURRENCIES = new Set(
  'usd eur gbp jpy chf cad aud nzd cny hkd sgd inr krw mxn brl sek nok dkk pln czk huf try zar aed ils thb'.split(
    ' ',
  ),
)
/**
 * Maps what people say to the name used in the query. These names need no word such as "stock" to
 * count as priced.
 */
const MARKET_ASSETS = new Map(
  Object.entries({
    bitcoin: 'Bitcoin',
    btc: 'Bitcoin',
    ethereum: 'Ethereum',
    eth: 'Ethereum',
    solana: 'Solana',
    dogecoin: 'Dogecoin',
    gold: 'gold',
    silver: 'silver',
    oil: 'crude oil',
    'crude oil': 'crude oil',
    's&p 500': 'S&P 500',
    nasdaq: 'Nasdaq',
    dow: 'Dow Jones',
  }),
)

/** The ask is about something of the user's, something on the screen, another time, or it goes on. */
const DISQUALIFIER = phrase`\b(?:my|our|this|that|these|those|here|there|and|then|if|when|open|buy|sell|tomorrow|tonight|
  yesterday|weekend|next|last|(?:mon|tues|wednes|thurs|fri|satur|sun)day|market share|in (?:january|february|march|
  april|may|june|july|august|september|october|november|december|spring|summer|autumn|winter)|
  (?:out of|in|chicken|beef|vegetable|fish|live|rolling|common|preferred|penny|growth|restricted|good|best|which) stock|
  the stock(?! price)|(?:bed|bath)?room|house|garage|kitchen|office|oven|fridge|freezer)\b`
/**
 * Each part is optional, so "hey jarn, can you tell me what's the weather" leaves "what's the
 * weather".
 */
const LEAD =
  /^(?:(?:hey|hi|ok|okay|yo|please),?\s+)*(?:jarn,?\s+)?(?:(?:can|could|would) you\s+)?(?:(?:tell me|check)\s+)?/
const WHATS = /(?:what's|whats|what is) /
const NOW = /right now|now|today/
const EXCHANGE_RATE = phrase`^${WHATS}?(?:the )?(?:current |live )?(?:exchange rate (?:for|from|of) )?
  ([a-z]{3}) (?:to|in) ([a-z]{3})(?: (?:rate|exchange rate|${NOW}))?$`
const PRICE_TAIL = phrase` (?:${NOW}|currently|live|at the moment)$`
const PRICE_OF = phrase`^${WHATS}?(?:the )?(?:current |live |latest )?price (?:of|for) (.+)$`
const NAMED_PRICE = phrase`^${WHATS}?(?:the )?(?:current |live |latest )?(.+) (?:price|quote)$`
/**
 * The second group is set by "worth", "at", "trading at" or "going for", which show that a price
 * is meant.
 */
const HOW_MUCH = phrase`^(?:how much is |${WHATS})(?:one |a )?(.+?)(?: (worth|(?:trading )?at|going for)| costing)?$`
const WEATHER = phrase`^(?:${WHATS}?(?:the )?(?:current )?(?:weather|temperature)(?: like)?|
  is it (?:raining|going to rain|snowing))(?: (?:outside|${NOW}))?(?: in (.+?)(?: ${NOW})?)?$`

/** "In Rome at 5" and "in an hour" ask for a forecast. */
const OTHER_TIME = phrase`\b(?:at|in(?! (?:celsius|fahrenheit)\b)|an?|later|soon|usually|normally|hours?|minutes?|morning|afternoon|evening)\b`

function normalised(said: string): string {
  const text = said.trim()
  if (text.length > SAID_MAX || text.includes('\n') || DISQUALIFIER.test(text)) return ''
  // The typographic apostrophe must become a plain one before the patterns look for "what's".
  const plain = trimEndChars(text.normalize('NFKC').replace(/[‘’]/g, "'"), '?!., ').toLowerCase()
  return plain.replace(LEAD, '').replace(/,?\s+please$/, '')
}

function exchangeRateQuery(text: string): string | undefined {
  const [, from = '', to = ''] = EXCHANGE_RATE.exec(text) ?? []
  // Without a match both codes are empty and therefore equal. The same test rejects "usd to usd".
  if (from === to || !CURRENCIES.has(from) || !CURRENCIES.has(to)) return undefined
  return `current ${from.toUpperCase()} to ${to.toUpperCase()} exchange rate`
}

function pricedAsset(text: string): string | undefined {
  // Whether this removed anything matters below: a "what" question about a market asset counts as
  // a price only if it ended in words such as "right now".
  const core = text.replace(PRICE_TAIL, '')
  const named = (PRICE_OF.exec(core) ?? NAMED_PRICE.exec(core))?.[1]
  if (named) return named
  const [, asset, worth] = HOW_MUCH.exec(core) ?? []
  // Lets a bare "nvda stock" through, which has neither "price" nor "how much".
  if (!asset) return core.endsWith(' stock') ? core : undefined
  // "What is gold?" asks for an explanation, "what is gold right now?" for the price.
  const isMarketPrice = MARKET_ASSETS.has(asset) && !(core === text && text.startsWith('what'))
  return worth || /\b(?:stock|shares?)\b/.test(asset) || isMarketPrice ? asset : undefined
}

function priceQuery(text: string): string | undefined {
  const asset = pricedAsset(text) ?? ''
  // "Gold in eur" splits into "gold" and "eur" and gives "current gold price EUR". If the three
  // letters are no known currency, they stay part of the name and the price is asked in USD.
  const [, rest = '', code = ''] = /^(.+) in ([a-z]{3})$/.exec(asset) ?? []
  const [priced, currency] = CURRENCIES.has(code) ? [rest, code.toUpperCase()] : [asset, 'USD']
  const [, name = '', stock] = /^(?:(?:the|an?|one) )?(.+?)( stock| shares?)?$/.exec(priced) ?? []
  if (MARKET_ASSETS.has(name)) return `current ${MARKET_ASSETS.get(name)} price ${currency}`
  // Anything outside the market assets must be called a stock or share, so "how much is a sofa
  // worth" ends here. The name may have up to three words and 32 characters.
  if (!stock || !/^[a-z\d.& -]{1,32}$/.test(name) || name.split(' ').length > 3) return undefined
  // One word of up to five letters is written like a ticker symbol: "nvda stock" becomes "current
  // NVDA stock price USD".
  return `current ${/^[a-z]{1,5}$/.test(name) ? name.toUpperCase() : name} stock price ${currency}`
}

function weatherQuery(text: string, { city, region }: CoarseLocation): string | undefined {
  // The first item is the whole match, which tells an ask without a place apart from no match at
  // all.
  const [asked, place] = WEATHER.exec(text) ?? []
  if (!asked) return undefined
  // Falls back to the user's rough location. Without a city there is no query.
  if (!place) return city && `current weather in ${city}${region ? `, ${region}` : ''}`
  // "Weather in celsius" names a unit, and "weather in an hour" is caught by the word "an". A
  // place has at most four words.
  const isPlace =
    /^(?!(?:celsius|fahrenheit)$)[\p{L}\d., -]+$/u.test(place) &&
    place.split(' ').length <= 4 &&
    !OTHER_TIME.test(place)
  return isPlace ? `current weather in ${place}` : undefined
}

/** Whether the ask is for the weather and names no place. */
export function asksLocalWeather(said: string): boolean {
  const [asked, place] = WEATHER.exec(normalised(said)) ?? []
  return !!asked && !place
}

/** The search query of an ask for an exchange rate, a price or the weather. */
export function parseInstantWebFact(said: string, location?: CoarseLocation | null): string | null {
  const text = normalised(said)
  return exchangeRateQuery(text) ?? priceQuery(text) ?? weatherQuery(text, location ?? {}) ?? null
}
