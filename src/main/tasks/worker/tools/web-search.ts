import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { WebLookup } from '../../../backend/web-lookup/lookup.ts'

/** Searches the web for a worker. The function throws with a sentence that tells the worker what to do instead. */
export const createWorkerSearch =
  (lookup: WebLookup) =>
  async (input: JsonObject, signal: AbortSignal): Promise<string> => {
    const query = trimmedText(input.query)
    if (!query) throw new Error('web_search needs {"query": "…"}.')
    return wrapUntrusted('web_search', await lookup(query, signal))
  }
