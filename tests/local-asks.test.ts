import { readFileSync } from 'node:fs'
import { beforeAll, expect, it } from 'vitest'
import { SECRET_ASK_LINE } from '../src/renderer/character/local-asks/secret-ask.ts'
import { answerWith, filesUnder } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

/** Runs an ask through the planner to its end, so that whatever came before it has been sent and logged. */
async function askThePlanner(said: string): Promise<void> {
  jarn.model.queue(answerWith('It is Lima.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
}

it('answers arithmetic without the planner', async () => {
  await jarn.ask('15 percent of 80')
  await soon(jarn.island).toContain('15% of 80 = 12')
  await askThePlanner('What is the capital of Peru?')
  expect(jarn.model.requests('plan').map(({ ask }) => ask)).toEqual(['What is the capital of Peru?'])
})

it('refuses a pasted key, and neither stores it nor sends it, not even with the next ask', async () => {
  const key = `sk-${'a1B2c3D4'.repeat(4)}`
  await jarn.ask(`use this key: ${key}`)
  await soon(jarn.island).toContain(SECRET_ASK_LINE)
  await soon(jarn.log).toContain('key-shaped ask from typed')
  await askThePlanner('Which city is the largest in Peru?')

  const stored = ['.log', '.json', '.jsonl'].flatMap((ending) => filesUnder(jarn.userData, ending))
  const everything = JSON.stringify([
    jarn.log(),
    await jarn.service.requests(),
    jarn.model.requests(),
    stored.map((file) => readFileSync(file, 'utf8')),
  ])
  expect(everything).toContain('Which city is the largest in Peru?')
  // The words around the key would show that the ask went on with the key masked.
  expect([key, 'use this key'].filter((text) => everything.includes(text))).toEqual([])
})
