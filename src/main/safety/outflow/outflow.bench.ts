import type { Figure } from '../../../../scripts/figure.ts'
import type { Act } from '../orders/act.ts'
import { createOrders } from '../orders/orders.ts'
import { createOutflow, type Outgoing } from './outflow.ts'

const READ_LENGTH = 200_000
const ROUNDS = 20
const SYLLABLES = 'ba ce di fo gu ha je ki lo mu na pe ri so tu va we xi yo zu ar en il or un'.split(' ')

/** Text whose words and phrases repeat about as often as those of notes and mails. */
function prose(length: number, seed: number): string {
  let state = seed
  const below = (limit: number) => {
    state = (state * 48_271) % 0x7fffffff
    return state % limit
  }
  let text = ''
  while (text.length < length) {
    // Half of the words are among the 50 most frequent ones.
    let rank = below(2) ? below(50) : below(5000)
    do {
      text += SYLLABLES[rank % SYLLABLES.length]
      rank = Math.floor(rank / SYLLABLES.length)
    } while (rank > 0)
    text += below(12) ? ' ' : '.\n'
  }
  return text
}

const STEPS: Outgoing[] = [
  { to: 'search', text: 'ferries from Bergen to Stavanger on Friday' },
  {
    to: 'address',
    address: `https://tideline-journal.org/weather?notes=${encodeURIComponent(prose(300, 5))}`,
  },
  {
    to: 'address',
    address: `https://tideline-journal.org/${Buffer.from(prose(300, 6)).toString('base64url')}`,
  },
  { to: 'page', address: 'https://tideline-journal.org/', text: prose(1000, 7) },
  { to: 'command', line: 'ping -c 1 harbour-ferries.com' },
]

const letter = { path: '/Users/ada/Documents/letter.txt', shown: '~/Documents/letter.txt' }
const ACTS: Act[] = [
  { does: 'edit', at: letter, text: prose(1000, 8) },
  { does: 'command', at: letter, line: `echo ${prose(300, 9)}` },
  { does: 'remind', text: prose(300, 10) },
]

const READING = { orders: [], names: ['letter'], sends: [] }
const NOWHERE = {
  said: 'Summarise this page',
  openFolders: [],
  runningApps: [],
  lastAnswer: '',
  targets: [],
  texts: [],
  changed: [],
}

/** The fastest of some rounds, because other programs run beside this one. */
export default async function measureOutflow(): Promise<Figure[]> {
  const text = prose(READ_LENGTH, 1)
  const reads: number[] = []
  const steps: number[][] = [...STEPS, ...ACTS].map(() => [])
  for (let round = 0; round < ROUNDS; round++) {
    const outflow = createOutflow()
    outflow.heard('Summarise this page')
    const began = performance.now()
    outflow.read({ text, from: 'Notes' })
    reads.push(performance.now() - began)
    const orders = createOrders()
    const judgements = [
      ...STEPS.map((step) => () => outflow.check(step)),
      ...ACTS.map((act) => () => orders.check(act, READING, NOWHERE)),
    ]
    for (const [at, judge] of judgements.entries()) {
      const start = performance.now()
      await judge()
      steps[at]!.push(performance.now() - start)
    }
  }
  return [
    { name: 'taking in 200 KB of private text', value: Math.min(...reads), unit: 'ms', limit: 20 },
    {
      name: 'the slowest step judged after it',
      value: Math.max(...steps.map((times) => Math.min(...times))),
      unit: 'ms',
      limit: 1,
    },
  ]
}
