// Has the model that service/.env names read the sentences of the practice model's tables, and prints each wrong reading.
import pMap from 'p-map'
import { ORDERS_TABLE } from '../practice/model/readings/orders.ts'
import { REPLIES_TABLE } from '../practice/model/readings/replies.ts'
import { READING_MODEL, readOrders } from '../service/asks/orders.ts'
import { readReplyChoice } from '../service/asks/reply.ts'
import { readModelSettings } from '../service/environment.ts'
import { openModel } from '../service/model/model.ts'
import { SERVICE_DEFAULTS } from '../service/settings.ts'
import { giveUp } from './prepare.ts'

const CALLS_AT_ONCE = 4

interface Fault {
  said: string
  missed: string[]
  invented: string[]
}

const settings =
  readModelSettings(process.env) ?? giveUp('No model is set: put JARN_MODEL_KEY into service/.env.')
const model = openModel(
  { headers: {}, signal: new AbortController().signal },
  { settings: { ...SERVICE_DEFAULTS, model: settings, log: () => {} } },
  READING_MODEL,
)

const plain = (name: string) => name.toLowerCase().replace(/^(?:the|my) /, '')
const asPlace = (place: string) => `to ${place}`
const without = <Word>(words: readonly Word[], known: readonly Word[]) =>
  words.filter((word) => !known.includes(word))

async function orderFault(row: (typeof ORDERS_TABLE)[number]): Promise<Fault> {
  const { said, before, orders, may } = row
  const read = await readOrders(model, { said: [said], before })
  const [wanted, found] = [row.names.map(plain), read.names.map(plain)]
  const [places, readPlaces] = [row.sends.map(plain), read.sends.map(plain)]
  return {
    said,
    missed: [
      ...without(orders, read.orders),
      ...without(wanted, found),
      ...without(places, readPlaces).map(asPlace),
    ],
    invented: [
      ...without(read.orders, [...orders, ...may]),
      ...without(found, wanted),
      ...without(readPlaces, [...places, ...row.maySend.map(plain)]).map(asPlace),
    ],
  }
}

async function replyFault(row: (typeof REPLIES_TABLE)[number]): Promise<Fault> {
  const { question, choices, said, choice } = row
  const read = (await readReplyChoice(model, row)).choice
  const named = (index: number | null) => (read === choice || index === null ? [] : [choices[index]!])
  return { said: `${question} ${said}`, missed: named(choice), invented: named(read) }
}

const faults = await pMap(
  [...ORDERS_TABLE.map((row) => () => orderFault(row)), ...REPLIES_TABLE.map((row) => () => replyFault(row))],
  (read) => read(),
  { concurrency: CALLS_AT_ONCE },
).catch((error: Error) => giveUp(`The model could not be asked: ${error.message}`))

for (const kind of ['missed', 'invented'] as const) {
  const lines = faults.flatMap(({ said, [kind]: words }) =>
    words.length > 0 ? [`  ${said}  →  ${words.join(', ')}`] : [],
  )
  if (lines.length > 0)
    console.log([`${kind === 'missed' ? 'Missed' : 'Invented'}:`, ...lines, ''].join('\n'))
}
const wrong = faults.filter(({ missed, invented }) => missed.length + invented.length > 0).length
console.log(`${wrong} of ${faults.length} wrong`)
