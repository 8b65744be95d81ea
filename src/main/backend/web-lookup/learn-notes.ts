/*
 * Looks up web notes for a task in an application and reports the outcome as a value. The handler
 * builds a query, runs the lookup under a deadline, and logs the result with its duration.
 * Failures come back as a reason, so callers check ok instead of catching.
 */
import type { LearnLookupReply, LearnLookupRequest } from '../../../shared/ipc/app-learning.ts'
import { LEARN_WEB_MAX_CHARS } from '../../../shared/learning/web-notes.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { type WebLookup, WebLookupError } from './lookup.ts'

const TIMEOUT_MS = 15_000
const APP_MAX = 80
const TASK_MAX = 160

function learnLookupQuery({ app, task }: LearnLookupRequest): string {
  const [name, work] = [oneLine(app, APP_MAX), oneLine(task, TASK_MAX)]
  // Gives an empty string when either part is empty, which search answers with bad-request.
  return name && work && `How to ${work} in ${name}`
}

/** Searches the web for notes on a task in an application. The function never rejects. */
export function createLearnBackgroundHandler(lookup: WebLookup) {
  async function search(request: LearnLookupRequest): Promise<LearnLookupReply> {
    const query = learnLookupQuery(request)
    if (!query) return { ok: false, reason: 'bad-request' }
    const deadline = AbortSignal.timeout(TIMEOUT_MS)
    try {
      const text = cutCharsSafe((await lookup(query, deadline)).trim(), LEARN_WEB_MAX_CHARS)
      return text ? { ok: true, text } : { ok: false, reason: 'empty' }
    } catch (error) {
      // The deadline is checked before the error's type, because an aborted lookup may reject with
      // an error of another kind.
      if (deadline.aborted) return { ok: false, reason: 'timeout' }
      return { ok: false, reason: error instanceof WebLookupError ? error.reason : 'failed' }
    }
  }

  return async (request: LearnLookupRequest): Promise<LearnLookupReply> => {
    const began = performance.now()
    const reply = await search(request)
    const result = reply.ok ? `ok ${reply.text.length} chars` : reply.reason
    console.log(`[jarn-learn] web lookup → ${result} in ${Math.round(performance.now() - began)}ms`)
    return reply
  }
}
