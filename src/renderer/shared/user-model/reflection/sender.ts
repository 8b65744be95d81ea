import type { ReflectionRequest } from '../../../../shared/backend/protocol/reflection.ts'
import type { ReflectionBinding } from '../../../../shared/ipc/memory.ts'
import type { UserModel } from '../../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../../shared/user-model/ops.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { UserModelDeps } from '../page-user-model.ts'
import { reflectionOps } from './request.ts'

const REFLECT_ABSENT_BACKOFF_MS = 6 * 3_600_000
const REFLECT_RATE_BACKOFF_MS = 3_600_000

interface ReflectionResult {
  status: 'ok' | 'absent' | 'skipped' | 'failed'
  ops: UserModelOp[]
}

/** Returns the call that sends a reflection. It stays quiet for a while after the backend has refused one. */
export function createReflectionSender(reflect: UserModelDeps['bridge']['userModelReflect']) {
  let absentUntil = 0
  const refusedUntil = new Map<string, number>()

  return async function reflectUserModel(
    request: ReflectionRequest,
    model: UserModel,
    binding: ReflectionBinding,
  ): Promise<ReflectionResult> {
    const ended = (status: ReflectionResult['status'], line = '', ops: UserModelOp[] = []) => {
      if (line) console.log(`[jarn-user-model] reflect${line}`)
      return { status, ops }
    }
    const { reason, thread, outcomes } = request
    if (Date.now() < Math.max(absentUntil, refusedUntil.get(binding.account) ?? 0)) return ended('absent')
    try {
      const reply = await reflect(request, binding)
      if (reply.status !== 'sent') return ended('skipped')
      const { httpStatus, body } = reply
      if (httpStatus === 404) {
        absentUntil = Date.now() + REFLECT_ABSENT_BACKOFF_MS
        return ended('absent', ' fn not deployed (404); quiet for a while')
      }
      if ([401, 402, 403, 429].includes(httpStatus)) {
        const waitMs = httpStatus === 429 ? REFLECT_RATE_BACKOFF_MS : REFLECT_ABSENT_BACKOFF_MS
        refusedUntil.set(binding.account, Date.now() + waitMs)
        return ended('absent', ` ${reason} refused (status ${httpStatus}); quiet for a while`)
      }
      if (httpStatus < 200 || httpStatus > 299)
        return ended('failed', ` ${reason} failed: status ${httpStatus}`)
      const ops = reflectionOps(body, model)
      const modelUsed = textOr(asObject(body)?.model_used, '')
      const counts = `${thread.length} turns, ${outcomes.length} outcomes -> ${countOf(ops.length, 'op')}`
      return ended('ok', ` ${reason}: ${counts}${modelUsed && ` (${modelUsed})`}`, ops)
    } catch (error) {
      return ended('failed', ` ${reason} failed: ${messageOf(error)}`)
    }
  }
}
