/** What the page "Connections" offers for a service: its first question, and a new issue in Linear. */
import { unfenced } from '../../../src/main/connectors/paging/fenced-text.ts'
import { connectorGuide } from '../../../src/shared/connectors/guide/connector-guide.ts'
import type { Situation } from '../../../src/shared/loop/situation.ts'
import type { StepResult } from '../../../src/shared/loop/steps.ts'
import { asObject, type JsonObject, parseJson } from '../../../src/shared/util/json.ts'
import { objectsOf } from '../../../src/shared/util/present.ts'
import { listWords } from '../../../src/shared/util/words.ts'
import type { ModelReply } from '../replies.ts'
import { unquoted } from './forms.ts'

/**
 * Describes one question to a service: the tool, its input and the wording of its reply. Without
 * `input` the tool is called with an empty object.
 */
interface ServiceAsk {
  tool: string
  /** `refusal` is what the service said when it refused the call before. */
  input?(refusal: string): JsonObject
  changes?: true
  /**
   * `reply` is the parsed output, or an empty object when that is no JSON object; `text` is the
   * same output unparsed, for services that answer in prose.
   */
  answer(reply: JsonObject, text: string): string
}

export interface ServiceCall extends Pick<ServiceAsk, 'tool' | 'changes'> {
  input: JsonObject
}

/**
 * `amount` is in whole units, so callers divide cents first: 1234.5 with "USD" gives "$1,234.50".
 * The currency must be a well-formed three-letter code, or `toLocaleString` throws a RangeError.
 */
const money = (amount: unknown, currency: unknown) =>
  Number(amount).toLocaleString('en', { style: 'currency', currency: String(currency) })

/**
 * Only the number 1 takes the singular: "1 sale", but "0 sales".
 */
const counted = (count: unknown, thing: string) => `${count} ${thing}${count === 1 ? '' : 's'}`

/**
 * `Number` makes amounts that arrive as strings add up instead of being joined as text. No rows
 * give 0.
 */
const sum = (rows: JsonObject[], amountOf: (row: JsonObject) => unknown) =>
  rows.reduce((total, row) => total + Number(amountOf(row)), 0)

const listed = (rows: JsonObject[], wordingOf: (row: JsonObject) => string) => rows.map(wordingOf).join('; ')

/**
 * Compares calendar days in the local time zone, not the last 24 hours. A missing or unreadable
 * time counts as not today.
 */
const isToday = (time: unknown) => new Date(String(time)).toDateString() === new Date().toDateString()

/** By the service's id. Amounts in cents become whole ones. */
const ASKS: Record<string, ServiceAsk> = {
  notes: {
    tool: 'notes_search',
    input: () => ({ query: 'trip Lisbon' }),
    // An empty list joins to an empty string, which is why `||` and not `??` brings in the
    // fallback.
    answer: ({ notes }) => listed(objectsOf(notes), ({ title }) => `"${title}"`) || 'I found no such note.',
  },
  messages: {
    tool: 'messages_recent',
    input: () => ({ person: 'Anna' }),
    answer({ messages }) {
      const today = objectsOf(messages).filter(({ at }) => isToday(at))
      return listed(today, ({ text }) => `"${text}"`) || 'Anna has written nothing today.'
    },
  },
  mail: {
    tool: 'mail_search',
    input: () => ({ from: 'bank' }),
    answer({ mails }) {
      // The first row is taken as the latest, which relies on the order the service returns.
      const [latest] = objectsOf(mails)
      return latest ? `The latest is "${latest.subject}" from ${latest.from}.` : 'The bank has not written.'
    },
  },
  music: {
    tool: 'music_play',
    input: () => ({ query: 'running', kind: 'playlist' }),
    answer: ({ playing }) => `Playing ${playing}.`,
  },
  maps: {
    tool: 'maps_search',
    input: () => ({ query: 'pharmacy', near: 'Quay Road' }),
    answer: ({ places }) => listed(objectsOf(places), ({ name, address }) => `${name}, ${address}`),
  },
  linear: {
    tool: 'linear_list_issues',
    answer({ issues }) {
      const open = objectsOf(issues).filter(({ status }) => status === 'open')
      const [latest] = open
      return `You have ${counted(open.length, 'open issue')}.${latest ? ` The latest is ${latest.id}, ${latest.title}.` : ''}`
    },
  },
  square: {
    tool: 'square_make_api_request',
    input: () => ({ service: 'payments', method: 'list' }),
    answer({ payments }) {
      const today = objectsOf(payments).filter(({ created_at }) => isToday(created_at))
      const amounts = today.map(({ amount_money }) => asObject(amount_money) ?? {})
      // Payments of 1250 and 750 add up to 2000 cents, shown as "$20.00". The first payment's
      // currency stands for the whole total, and a day without payments falls back to USD, since
      // `money` needs some code.
      const total = money(sum(amounts, ({ amount }) => amount) / 100, amounts[0]?.currency ?? 'USD')
      return `The shop sold for ${total} today, in ${counted(today.length, 'payment')}.`
    },
  },
  chargebee: {
    tool: 'chargebee_list_invoices',
    answer({ list }) {
      const due = objectsOf(list).filter(({ status }) => status === 'payment_due')
      const wordingOf = ({ id, customer, total, currency_code }: JsonObject) =>
        `${id} of ${customer}, ${money(Number(total) / 100, currency_code)}`
      return due.length > 0 ? `Overdue: ${listed(due, wordingOf)}.` : 'No invoice is overdue.'
    },
  },
  google: {
    tool: 'google_read_doc',
    input: () => ({ document: 'launch plan' }),
    answer: (_reply, text) => text,
  },
  microsoft: {
    tool: 'microsoft_outlook_search_mail',
    input: () => ({ query: 'auditors' }),
    answer({ messages, note }) {
      const today = objectsOf(messages).filter(({ received }) => isToday(received))
      const mails = listed(today, ({ from, subject }) => `"${subject}" from ${from}`)
      // An empty result may come with a note from the service, which is then shown instead of the
      // fixed sentence.
      return mails ? `You got ${mails}.` : String(note ?? 'No such mail came today.')
    },
  },
  quickbooks: {
    tool: 'quickbooks_report',
    input: () => ({ report: 'ProfitAndLoss', date_macro: 'Last Calendar Quarter' }),
    answer(_reply, text) {
      // The report is plain text, so its lines are matched. "ProfitAndLoss, Q2, USD" gives the
      // period "Q2" and the currency "USD", and "Net Income | 1200.00" gives the profit, worded as
      // "$1,200.00". Without a net income line the whole report is returned.
      const [, period = '', currency] = /^\w+, (.+), ([A-Z]{3})$/m.exec(text) ?? []
      const profit = /^\s*Net Income \| (\S+)$/m.exec(text)?.[1]
      return profit ? `From ${period} the profit was ${money(profit, currency)}.` : text
    },
  },
  lemonsqueezy: {
    tool: 'lemonsqueezy_stores',
    answer: ({ stores }) =>
      listed(objectsOf(stores), ({ name, currency, thirty_day_revenue, thirty_day_sales }) => {
        const revenue = money(Number(thirty_day_revenue) / 100, currency)
        return `${name} made ${revenue} in the last 30 days, with ${counted(thirty_day_sales, 'sale')}.`
      }),
  },
  gumroad: {
    tool: 'gumroad_sales',
    input: () => ({ days: 7 }),
    answer: ({ count, days }) => `You had ${counted(count, 'sale')} in the last ${days} days.`,
  },
  wise: {
    tool: 'wise_balances',
    answer({ profiles }) {
      // Each profile has its own balances; they are put into one list so that dollars are summed
      // across profiles.
      const balances = objectsOf(profiles).flatMap(({ balances: rows }) => objectsOf(rows))
      const dollars = balances.filter(({ currency }) => currency === 'USD')
      const others = listWords(balances.map(({ amount, currency }) => money(amount, currency)))
      return dollars.length > 0
        ? `You have ${money(
            sum(dollars, ({ amount }) => amount),
            'USD',
          )}.`
        : `You have no dollars there, but ${others}.`
    },
  },
  vercel: {
    tool: 'vercel_web_analytics',
    // Its refusal names the sites.
    input: (refusal) => ({
      project: /Projects this key can read: ([\w-]+)/.exec(refusal)?.[1] ?? 'my site',
      days: 7,
    }),
    answer: ({ summary }) => String(summary),
  },
  appstoreconnect: {
    tool: 'appstoreconnect_sales_report',
    answer({ date, byTitle }) {
      const apps = listed(objectsOf(byTitle), ({ title, units }) => `${title} ${units}`)
      return apps ? `Downloads on ${date}: ${apps}.` : `There were no downloads on ${date}.`
    },
  },
}

function newIssue(ask: string): ServiceAsk | undefined {
  // The guide's second suggestion names no title, so it gets a fixed one. Otherwise the title
  // comes from the ask, without its closing full stop: "Create an issue in Linear called Slow
  // search." gives "Slow search".
  const isOffered = connectorGuide('linear')?.tryAsks[1] === ask.trim()
  const title = isOffered
    ? 'Broken login'
    : /^create an issue in linear called (.+?)\.?$/i.exec(ask.trim())?.[1]
  if (!title) return undefined
  return {
    tool: 'linear_save_issue',
    input: () => ({ title: unquoted(title) }),
    changes: true,
    answer: (issue) => `I created ${issue.id}, ${issue.title}.`,
  }
}

/** What follows the first sentence tells a model what to do next. */
const refusalOf = (text: string) => text.replace(/^The user/, 'You').replace(/(?<=\.) .*/s, '')

/** The ids of the services that are asked for a new issue, or whose first question this is. */
export const servicesAsked = (ask: string): string[] =>
  newIssue(ask) ? ['linear'] : Object.keys(ASKS).filter((id) => connectorGuide(id)?.tryAsks[0] === ask.trim())

/** Returns the next call for a question of a connected service, or the answer; undefined for another ask. */
export function answerOfService(
  ask: string,
  { services = [] }: Partial<Situation>,
  results: StepResult[],
): ServiceCall | { text: string; failed: boolean } | undefined {
  // Each turn starts over from the ask and the results so far, and the latest result decides what
  // comes next.
  const asked = servicesAsked(ask)
  const connected = services.find(({ id }) => asked.includes(id))
  // A new issue is tried first, because `ASKS` holds only the question that reads issues.
  const known = connected && (newIssue(ask) ?? ASKS[connected.id])
  if (!known) return undefined
  const { tool, input = () => ({}), changes, answer } = known
  // Checked before the first call, so a service without write access is not asked to change
  // anything.
  if (changes && !connected.write)
    return { text: `Changes to ${connected.name} are off. Turn them on in Connections.`, failed: true }
  const last = results.at(-1)
  if (!last) return { tool, input: input(''), changes }
  const text = unfenced(last.out ?? '').trim()
  if (last.error === 'service_declined') return { text: refusalOf(text), failed: true }
  // A reply that is no JSON object still reaches `answer` through its text.
  if (last.state === 'verified') return { text: answer(asObject(parseJson(text)) ?? {}, text), failed: false }
  const again = input(text)
  // A failed call is repeated once at most, and only if the refusal led to another input, such as
  // a project's name in place of "my site". The inputs are compared as JSON because each call of
  // `input` builds a new object.
  const isNew = results.length === 1 && JSON.stringify(again) !== JSON.stringify(input(''))
  return isNew ? { tool, input: again } : { text, failed: true }
}

/** A worker's turn for a new issue. It reads the issue back, as the application wants a change to be checked. */
export function newIssueTurn(goal: string, done: readonly { output: string }[]): ModelReply | undefined {
  // The goal wraps the user's words in a sentence, so they are taken from between its quotation
  // marks. Any other goal falls through as undefined.
  const asked = newIssue(/^The user asked .*?: "(.+)"$/.exec(goal)?.[1] ?? '')
  if (!asked) return undefined
  // The number of outputs marks the stage: none means save, one means read back, and more mean
  // report.
  const [saved] = done
  if (!saved) return { calls: [{ name: asked.tool, input: asked.input!('') }] }
  const issue = asObject(parseJson(saved.output))
  // An output that is no JSON object is taken for a refusal and ends the turn with its first
  // sentence.
  if (!issue) return { text: refusalOf(saved.output) }
  // The report is worded from the saved issue; the read-back only has to have taken place.
  return done.length === 1
    ? { calls: [{ name: 'linear_get_issue', input: { id: issue.id } }] }
    : { text: asked.answer(issue, saved.output) }
}
