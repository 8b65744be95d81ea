import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { JudgeSettings } from '../../service/settings.ts'
import { JudgeRequest } from '../../src/shared/backend/protocol/judge.ts'

const KEY = 'practice-judge-key'
const SURE = 0.99

/** By question head: the probability of yes, or a pattern for the key or the description of the option to choose. */
type Script = Record<string, number | RegExp>

/** The raw answer that chooses one option, and spreads the rest of the probability over the others. */
export function choosing(choice: string, keys: string[], confidence = SURE) {
  const rest = (1 - confidence) / (keys.length - 1)
  const probabilities = Object.fromEntries(keys.map((key) => [key, key === choice ? confidence : rest]))
  return { type: 'choice', choice, confidence, probabilities }
}

/** Leaves out the questions that the script does not cover. */
export function scriptedAnswers({ questions }: JudgeRequest, script: Script): Record<string, object> {
  const answers: Record<string, object> = {}
  for (const [id, { criteria }] of Object.entries(questions)) {
    const wanted = script[id.split(':')[0]!]
    if (typeof wanted === 'number') answers[id] = { type: 'noul', noul: wanted }
    if (!(wanted instanceof RegExp)) continue
    const options = Object.entries(criteria ?? {})
    const [choice] = options.find(([key, text]) => wanted.test(key) || wanted.test(String(text))) ?? []
    if (choice) answers[id] = choosing(choice, Object.keys(criteria ?? {}))
  }
  return answers
}

export type ScriptedJudge = Awaited<ReturnType<typeof startScriptedJudge>>

/** Plays the outside verdict provider. */
export async function startScriptedJudge() {
  const requests: JudgeRequest[] = []
  let next: Script | number = {}

  const server = createServer({ keepAliveTimeout: 600_000 }, async (incoming, response) => {
    const request = JudgeRequest.safeParse(await json(incoming).catch(() => null)).data
    if (incoming.headers.authorization !== `Bearer ${KEY}`) return response.writeHead(401).end()
    if (!request) return response.writeHead(400).end()
    requests.push(request)
    if (typeof next === 'number') return response.writeHead(next).end()
    const reply = { model: request.model, answers: scriptedAnswers(request, next) }
    return response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(reply))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo

  return {
    settings: { key: KEY, url: `http://127.0.0.1:${port}/` } satisfies JudgeSettings,
    requests,
    /** From now on answers by this script, or fails with this HTTP status. */
    answerWith(script: Script | number): void {
      next = script
    },
    async close(): Promise<void> {
      server.closeAllConnections()
      await once(server.close(), 'close')
    },
  }
}
