/*
 * Holds the read rules for shops, payment and billing services. Each entry gives readRule the
 * nouns found in that service, and where needed its own word or namings, which are joined into one
 * pattern of alternatives. Names that are also everyday words get tighter namings in place of the
 * usual ones. That joined pattern has no flags, so an ask must be in lower case before it is
 * tested.
 */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ADDED_TO, anyOf, NOUN, PLACE, readRule, SEARCH_IN } from './rules.ts'

// Several of these services are named by everyday words. The words below show that the everyday meaning is meant.

const NOT_WISE = anyOf(
  `man, men, woman, women, old, owl+, word+, choice+, move+, thing+, one+, guy+, decision+, investment+, advice,
  person, people, mind+, counsel, saying+, quote+, elder+, guidance`,
)
/**
 * Checked only after a place such as "in polar", where the closing word boundary makes these whole
 * words: "in polar regions" is turned down, "in polar" at the end is not.
 */
const NOT_POLAR = anyOf(
  `bear+, region+, ice, vortex, cap+, circle+, night, express, coordinate+, opposite+, molecule+, bond+, orbit+,
  plot+, fleece, jacket+, flow, watch, watches, heart rate, sleep, h10, vantage, ignite, grit, pacer, beat, run+,
  training, workout+, steps`,
)
/**
 * Used without a closing word boundary, so each entry also blocks longer words that start with it:
 * "foot" is what stops "in my square footage".
 */
const NOT_SQUARE = anyOf(
  'feet, foot, meter, metre, mile, inch, yard, kilometer, km, unit, root, one, bracket, dance, peg, meal, deal',
)
/**
 * Also matched as beginnings of words, and only after "in paddle" and the like. "In my paddle
 * board order" is blocked, while "paddle mrr" passes by its noun.
 */
const NOT_PADDLE = anyOf('board, ball, tennis, steamer, wheel, shifter')

/**
 * The special namings trade reach for certainty. Wise allows up to two words after "my" or "our",
 * so "our two newest wise payments" matches, but three words in between would not. Mercury wants
 * "my" or "our" after a preposition, or a noun right behind the name. Square without "my" or "our"
 * must end the ask or come before a time word: "refunds through square yesterday" matches and "on
 * square one" does not. Loosening any of these lets everyday phrases in.
 */
export const COMMERCE_READ = [
  readRule('lemonsqueezy', 'Lemon Squeezy', {
    word: 'lemon squeezy, lemonsqueezy',
    nouns: `order+, sales, revenue, subscription+, subscriber+, customer+, product+, store+, license key+, discount+,
      payout+, account, mrr, checkout+`,
  }),
  readRule('gumroad', 'Gumroad', {
    nouns: `sales, revenue, product+, subscriber+, member+, membership+, customer+, payout+, account, offer code+,
      licence+, license+`,
  }),
  readRule('wise', 'Wise', {
    nouns: 'balance+, transfer+, account+, recipient+, payment+, card+, jar+, exchange rate+, rate+',
    namings: [
      () => phrase`\b(?:in|on|from|inside|at) (?:my |our )?wise\b(?! ${NOT_WISE}\b)`,
      (_, nouns) => phrase`\b(?:my|our)(?: [a-z]+){0,2} wise (?:business |personal )?${nouns}\b`,
      SEARCH_IN,
      ADDED_TO,
    ],
  }),
  readRule('polar', 'Polar', {
    word: String.raw`polar(?:\.sh)?`,
    nouns: `order+, sales, revenue, mrr, subscription+, subscriber+, customer+, product+, checkout+, checkout link+,
      license key+, benefit+, discount+, refund+, payment+, metrics, meter+, events, webhook+, payout+`,
    namings: [(word, nouns) => phrase`${PLACE(word, nouns)}(?! ${NOT_POLAR}\b)`, NOUN, SEARCH_IN, ADDED_TO],
  }),
  readRule('mercury', 'Mercury', {
    nouns: `balance+, account+, transaction+, statement+, card+, card spend, spend, spending, recipient+, treasury,
      cash, deposit+, burn, runway`,
    namings: [
      () => /\b(?:in|on|from|inside|across|at) (?:my|our) mercury\b/,
      NOUN,
      () => /^search (?:my|our) mercury (?:for|about)\b/,
    ],
  }),
  readRule('brex', 'Brex', {
    nouns: `expense+, card+, card spend, spend, spending, receipt+, vendor+, budget+, limit+, spend limit+, cash,
      balance, account+, transaction+, trip+, booking+`,
  }),
  readRule('shopify', 'Shopify', {
    nouns: `store, shop, order+, sales, product+, inventory, stock, customer+, revenue, collection+, discount+,
      analytics, payout+, fulfillment+, abandoned checkout+`,
  }),
  readRule('square', 'Square', {
    nouns: `sales, payment+, transaction+, order+, invoice+, customer+, payout+, deposit+, catalog, item+, inventory,
      stock, booking+, appointment+, location+, team member+, gift card+, loyalty, refund+, dispute+, revenue`,
    namings: [
      () => phrase`\b(?:in|on|from|through) (?:my|our) square\b(?! ${NOT_SQUARE})`,
      () =>
        /\b(?:in|on|from|through) square(?:$| (?:today|yesterday|tonight|this|last|so far|since|over|for the)\b)/,
      NOUN,
      SEARCH_IN,
    ],
  }),
  readRule('paddle', 'Paddle', {
    nouns: `revenue, mrr, arr, subscription+, subscriber+, transaction+, customer+, payout+, invoice+, refund+,
      chargeback+, metrics, churn, checkout conversion, conversion`,
    namings: [() => phrase`\b(?:in|on|from|through) (?:my |our )?paddle\b(?! ${NOT_PADDLE})`, NOUN],
  }),
  readRule('revenuecat', 'RevenueCat', {
    word: 'revenue cat, revenuecat',
    nouns: `mrr, revenue, metrics, overview, subscription+, subscriber+, customer+, trial+, churn, chart+, experiment+,
      paywall+, offering+, entitlement+, product+, ltv, conversion+, purchase+`,
    namings: [PLACE, NOUN, SEARCH_IN],
  }),
  readRule('chargebee', 'Chargebee', {
    nouns: `subscription+, subscriber+, customer+, invoice+, payment+, transaction+, plan+, addon+, coupon+,
      credit note+, mrr, revenue, quote+`,
    namings: [PLACE, NOUN, SEARCH_IN],
  }),
]
