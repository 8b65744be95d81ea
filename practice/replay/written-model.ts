/** A model whose replies are files. A request without one is saved for somebody to answer. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { QueuedReply } from '../model/replies.ts'
import { type SeenRequest, startScriptedModel } from '../model/server.ts'
import { requestText } from './request-text.ts'

/** The planner is a larger model than the calls that race it. */
const PLANNER_LAG_MS = 700
/** Nobody waits for these, and the script answers them. */
const BACKGROUND_KINDS = ['warm', 'learn', 'reflect', 'session_name']

export async function startWrittenModel(folder: string, sharedFolder: string) {
  const calls: { name: string; request: SeenRequest; answered: boolean }[] = []
  let askNumber = 1
  let lastRequestAt = 0

  async function replyTo(request: SeenRequest): Promise<QueuedReply> {
    if (BACKGROUND_KINDS.includes(request.kind)) return {}
    lastRequestAt = Date.now()
    const prefix = `${askNumber}-${request.kind}-`
    const name = `${prefix}${calls.filter((call) => call.name.startsWith(prefix)).length + 1}`
    const replyFile = join(folder, `${name}.reply.json`)
    const answered = existsSync(replyFile)
    calls.push({ name, request, answered })
    writeFileSync(join(folder, `${name}.request.txt`), requestText(request, sharedFolder))
    if (!answered) return new Promise(() => {})
    if (request.kind === 'plan') await sleep(PLANNER_LAG_MS)
    return JSON.parse(readFileSync(replyFile, 'utf8'))
  }

  const { settings, close } = await startScriptedModel(replyTo)
  return {
    settings,
    close,
    beginAsk(number: number) {
      askNumber = number
    },
    lastRequestAt: () => lastRequestAt,
    /** The requests that Jarn still waits for. */
    unanswered: () =>
      calls.filter(({ answered, request }) => !answered && !request.abandoned).map(({ name }) => name),
    /** Every request so far. A dropped one lost a race, so nobody waited for it. */
    calls: () => calls.map(({ name, request }) => (request.abandoned ? `${name} (dropped)` : name)),
  }
}

export type WrittenModel = Awaited<ReturnType<typeof startWrittenModel>>
