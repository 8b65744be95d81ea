import { JUDGE_IMAGES_HEADER } from '../../../../shared/backend/protocol/judge.ts'
import { BUILD } from '../../../config/build-variables.ts'
import { isLoopback, type JudgeTransport, readJudgeReply } from './transport.ts'

const HOSTED_ENDPOINT = BUILD.MAIN_VITE_JUDGE_ENDPOINT ?? ''

/** Calls the outside judge with a developer's key. Throws for an endpoint that may not receive the key. */
export function createJudgeTransport(
  getCredential: () => string | undefined,
  endpoint = HOSTED_ENDPOINT,
  fetchImpl?: typeof fetch,
): JudgeTransport {
  const url = URL.parse(endpoint)
  if (url?.protocol !== 'https:' || (endpoint !== HOSTED_ENDPOINT && !isLoopback(url)))
    throw new Error('endpoint-not-allowed')

  return async (request, signal) => {
    const key = getCredential()
    if (!key || signal.aborted) throw new Error('credential-unavailable')
    const response = await (fetchImpl ?? fetch)(endpoint, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${key}`,
        'Content-Type': 'application/json',
        ...(request.assets && { [JUDGE_IMAGES_HEADER]: 'true' }),
      },
      body: JSON.stringify(request),
      // A redirect would take the key and the state to another host.
      redirect: 'error',
      signal,
    })
    return readJudgeReply(response)
  }
}
