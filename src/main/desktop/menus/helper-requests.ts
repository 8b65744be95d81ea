import type { HelperInputs } from '../../../shared/desktop/helper/commands.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { type AxRunOptions, HelperRunError, type RunHelper } from '../helper/run-result.ts'

const MAX_REPLY_BYTES = 4 * 1024 * 1024

/** Null: the helper gave no usable answer. */
export type HelperAnswer = JsonObject | 'timeout' | 'helper-missing' | 'aborted' | null

/** The helper's log output comes before its reply. */
const replyIn = (stdout: string) => asObject(parseJson(stdout.trim().split('\n').at(-1)!))

/** Asks the helper for a command that takes a request on its input. Never rejects. */
export async function requestHelper<Word extends 'menu' | 'uimap'>(
  runHelperOnce: RunHelper,
  word: Word,
  request: HelperInputs[Word],
  options: Pick<AxRunOptions, 'timeout' | 'signal' | 'allowed'>,
): Promise<HelperAnswer> {
  try {
    const input = JSON.stringify(request)
    return replyIn((await runHelperOnce([word], { ...options, maxBuffer: MAX_REPLY_BYTES, input })).stdout)
  } catch (error) {
    if (!(error instanceof HelperRunError)) return null
    const reply = replyIn(error.stdout)
    if (reply) return reply
    if (error.killed) return 'timeout'
    if (error.code === 'ABORT_ERR') return 'aborted'
    return error.code === 'ENOENT' ? 'helper-missing' : null
  }
}
